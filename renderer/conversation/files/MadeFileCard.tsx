import { memo } from 'react'
import { attachmentUrl, type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { FileToolMeta } from '../../../shared/tools/tool-cards'
import { formatBytes } from '../../content/files/file-kinds'
import { parseToolArgsLoose, textArg } from '../../content/steps/tool-args'
import { NewFileIcon } from '../../kit/icons'
import { FigurePreview } from '../figures/FigurePreview'
import { ResultStep } from '../results/ResultStep'
import { FileTile } from '../sent/AttachmentTile'

const making = { done: '制作文件', doing: '正在制作文件' }
/** Before it changes a file, the model may look at its text. */
const reading = { ...making, done: '读取文件' }

/** A letter, table, photo or other file that the model made for the user. `isOlder`: the answer has a newer state of it. */
export const MadeFileCard = memo(function MadeFileCard({ part, isOlder }: { part: ToolPart; isOlder: boolean }) {
  const meta = toolMeta<FileToolMeta>(part, 'file')
  return (
    <ResultStep
      part={part}
      className="made-file"
      icon={<NewFileIcon />}
      words={part.status === 'done' && !meta?.src ? reading : making}
      id={meta?.id}
      detail={(isOlder || !meta?.src) && (meta?.name ?? textArg(parseToolArgsLoose(part.args), 'name'))}
      folded={isOlder}
    >
      {meta?.src && <MadeFile src={meta.src} meta={meta} />}
    </ResultStep>
  )
})

function MadeFile({ src, meta }: { src: string; meta: FileToolMeta }) {
  const { name = '', bytes = 0, pages } = meta
  if (mediaKindOf(name) === 'image') {
    return <FigurePreview src={src} usualRatio={4 / 3} name={name} facts={[name, formatBytes(bytes)]} />
  }
  const stored = { size: bytes, file: src.slice(attachmentUrl('').length), ...(pages && { pages }) }
  return <FileTile a={{ id: src, kind: 'file', name, mime: '', text: '', ...stored }} src={src} />
}
