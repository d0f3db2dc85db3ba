/*
 * Draws the inside of a file's tile, for an attachment or for a file of which just the name is
 * known so far. Both labels return a fragment with the same two parts, icon and text, so one can
 * take the other's place in the surrounding element.
 */
import type { Attachment } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { AudioIcon, FileIcon, TextFileIcon, VideoIcon } from '../../kit/icons'
import { fileKindLabel, fileTint, formatBytes } from './file-kinds'
import './FileLabel.css'

/** What a tile says of a file: its kind by icon and colour, its name, its size. */
export function FileLabel({ att }: { att: Attachment }) {
  const Icon = fileIcon(att)
  return (
    <>
      <span className="file-icon" style={{ '--c': fileTint(att) }}>
        <Icon />
      </span>
      <span className="file-text">
        <b className="ell title">{att.name}</b>
        <small className="ell num">{fileFacts(att)}</small>
      </span>
    </>
  )
}

/** The label of a file that is still being read. */
export function LoadingFileLabel({ name }: { name: string }) {
  return (
    <>
      <span className="file-icon">
        <i className="spin" />
      </span>
      <span className="file-text">
        <b className="ell title">{name}</b>
        <small className="ell">{translate('正在读取…')}</small>
      </span>
    </>
  )
}

/**
 * For kinds other than video and audio, the content decides. An empty text still counts as text,
 * because the test is for undefined.
 */
function fileIcon({ kind, file, text }: Attachment) {
  if (kind === 'video') return VideoIcon
  if (kind === 'audio') return AudioIcon
  return file && text === undefined ? FileIcon : TextFileIcon
}

function fileFacts(att: Attachment): string {
  // A page count takes the place of the size in bytes; with 0 pages or none, the bytes are shown.
  const size = att.pages ? translate(' · {0} 页', att.pages) : ` · ${formatBytes(att.size)}`
  return fileKindLabel(att) + size + (att.truncated ? translate(' · 已截断') : '')
}
