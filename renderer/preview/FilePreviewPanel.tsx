/*
 * Frames a file preview with a head that names the file and offers actions on it. The target is
 * either a file on disk, with a path, or an attachment of a message, and the facts and buttons
 * follow from which one it is. The head also holds an empty place for tools, whose element is
 * handed down to the preview through `ToolSlot`.
 */
import { useState } from 'react'
import { fileExt } from '../../shared/basics/file-types'
import type { Attachment } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import { fileTint, formatBytes } from '../content/files/file-kinds'
import { FileActions } from '../content/media/FileActions'
import { showInFolder } from '../content/media/open-file'
import { PanelHead } from '../content/panel/PanelHead'
import { IconButton } from '../kit/IconButton'
import { FileIcon, FolderIcon } from '../kit/icons'
import type { PreviewTarget } from '../state'
import { FilePreview } from './FilePreview'
import { ToolSlot } from './PreviewTools'
import { previewFileUrl, previewName } from './target'
import './FilePreviewPanel.css'

/** A file beside the chat, with what it is and what can be done with it. */
export function FilePreviewPanel({ src }: { src: PreviewTarget }) {
  // State instead of a ref: the element exists after the first render, and setting it renders
  // again so that the preview gets it.
  const [slot, setSlot] = useState<HTMLElement | null>(null)
  // The address is also the key of `FilePreview`, so another file starts with fresh state, such as
  // whether it plays; the name stands in when there is no address.
  const address = previewFileUrl(src)
  const name = previewName(src)
  return (
    <>
      <PanelHead title={<FileTitle src={src} name={name} />} tools={<div ref={setSlot} className="pv-tools" />}>
        {'path' in src && (
          <IconButton tip={translate('在文件夹中显示')} size="sm" onClick={() => showInFolder(src.path)}>
            <FolderIcon />
          </IconButton>
        )}
        {address && <FileActions src={address} name={name} />}
      </PanelHead>
      <div className={`panel-body pv-body pv-type-${name.includes('.') ? fileExt(name) : 'none'}`}>
        <ToolSlot value={slot}>
          <FilePreview key={address || name} src={src} name={name} />
        </ToolSlot>
      </div>
    </>
  )
}

function FileTitle({ src, name }: { src: PreviewTarget; name: string }) {
  const facts = factsOf(src, name).join(' · ')
  return (
    <>
      <span className="file-icon" style={{ '--c': 'att' in src ? fileTint(src.att) : '#6D5BD0' }}>
        <FileIcon />
      </span>
      <span className="file-text">
        <b className="ell title">{name}</b>
        <small className="ell num" data-tip={'path' in src ? src.path : undefined}>
          {facts}
        </small>
      </span>
    </>
  )
}

function factsOf(src: PreviewTarget, name: string): string[] {
  // `notes.md` gives "MD", a name without a dot the general word.
  const kind = name.includes('.') ? fileExt(name).toUpperCase() : translate('文件')
  return 'path' in src ? [kind, src.path] : [kind, ...attachmentFacts(src.att)]
}

/**
 * Page count and size are left out when missing or 0, so the joined line has no empty parts
 * between its dots.
 */
function attachmentFacts({ pages, size }: Attachment): string[] {
  return [...(pages ? [translate('{0} 页', pages)] : []), ...(size ? [formatBytes(size)] : [])]
}
