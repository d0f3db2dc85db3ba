import { memo } from 'react'
import { attachmentUrl, type ToolPart, toolMeta } from '../../../shared/conversation'
import type { FileToolMeta } from '../../../shared/tool-cards'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { NewFileIcon } from '../../kit/icons'
import { FileTile } from '../AttachmentTile'
import { ResultStep } from '../results/ResultStep'

const making = { done: '制作文件', doing: '正在制作文件' }
/** Before it changes a file, the model may look at its text. */
const reading = { ...making, done: '读取文件' }

/** A letter, table or other file that the model made for the user. */
export const MadeFileCard = memo(function MadeFileCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<FileToolMeta>(part, 'file')
  const { id, name = textArg(parseToolArgsLoose(part.args), 'name'), src, bytes: size = 0, pages } = meta ?? {}
  const file = src?.slice(attachmentUrl('').length)
  const tile = { id: part.id, kind: 'file', name, mime: '', size, text: '', ...(pages && { pages }) } as const
  return (
    <ResultStep
      part={part}
      className="made-file"
      icon={<NewFileIcon />}
      words={part.status === 'done' && !src ? reading : making}
      id={id}
      detail={file ? '' : name}
    >
      {file && <FileTile a={{ ...tile, file }} src={src} />}
    </ResultStep>
  )
})
