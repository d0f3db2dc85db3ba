import { memo } from 'react'
import { attachmentUrl, type ToolPart, toolMeta } from '../../../shared/conversation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { FileToolMeta } from '../../../shared/tool-cards'
import { formatBytes } from '../../content/file-kinds'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { NewFileIcon } from '../../kit/icons'
import { FileTile } from '../AttachmentTile'
import { FigurePreview } from '../figures/FigurePreview'
import { ResultStep } from '../results/ResultStep'

const making = { done: '制作文件', doing: '正在制作文件' }
/** Before it changes a file, the model may look at its text. */
const reading = { ...making, done: '读取文件' }

/** A letter, table, photo or other file that the model made for the user. */
export const MadeFileCard = memo(function MadeFileCard({ part }: { part: ToolPart }) {
  const { id, name, src, bytes, pages } = toolMeta<FileToolMeta>(part, 'file') ?? {}
  return (
    <ResultStep
      part={part}
      className="made-file"
      icon={<NewFileIcon />}
      words={part.status === 'done' && !src ? reading : making}
      id={id}
      detail={!src && (name ?? textArg(parseToolArgsLoose(part.args), 'name'))}
    >
      {src && <MadeFile id={part.id} src={src} name={name ?? ''} size={bytes ?? 0} pages={pages} />}
    </ResultStep>
  )
})

interface MadeFileProps {
  id: string
  src: string
  name: string
  size: number
  pages: number | undefined
}

function MadeFile({ id, src, name, size, pages }: MadeFileProps) {
  if (mediaKindOf(name) === 'image') {
    return <FigurePreview src={src} usualRatio={4 / 3} name={name} facts={[name, formatBytes(size)]} />
  }
  const file = src.slice(attachmentUrl('').length)
  return <FileTile a={{ id, kind: 'file', name, mime: '', size, file, text: '', ...(pages && { pages }) }} src={src} />
}
