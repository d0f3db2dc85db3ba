/*
 * Shows one attachment of a sent message in the form that suits it. AttachmentTile chooses by kind
 * and by whether the page can play the file, and falls back to a tile with the name, which opens
 * the preview. PictureTile uses the same fallback once its image fails to load, so an attachment
 * is still named when it can't be drawn.
 */
import { useState } from 'react'
import { type Attachment, attachmentUrl } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { FileLabel } from '../../content/files/FileLabel'
import { isPlayableInPage } from '../../content/media/addresses'
import { editMarks } from '../../content/media/edit-marks'
import { FileActions } from '../../content/media/FileActions'
import { showNoLarger } from '../../content/media/Picture'
import { classNames } from '../../kit/class-names'
import { AudioIcon } from '../../kit/icons'
import { byOnePress } from '../../kit/one-press'
import { ipcClient, openImageViewer, togglePreview, useStore } from '../../state'
import './AttachmentTile.css'

/** A file of a sent message: a picture, a player, or a tile with the file's name. */
export function AttachmentTile({ a }: { a: Attachment }) {
  // Without a stored file there is no address, and every branch for media below is passed over.
  const src = a.file && attachmentUrl(a.file)
  if (src && a.kind === 'image') return <PictureTile a={a} src={src} />
  if (src && a.kind === 'video' && isPlayableInPage(a.name)) {
    return <video className="att-video" src={ipcClient.loadable(src)} controls preload="metadata" />
  }
  if (src && a.kind === 'audio' && isPlayableInPage(a.name)) {
    return (
      <div className="att-audio">
        <span className="ell">
          <AudioIcon />
          {a.name}
        </span>
        <audio src={ipcClient.loadable(src)} controls preload="metadata" />
      </div>
    )
  }
  // Reached by ordinary files, by media the page can't play, and by attachments without a file.
  return <FileTile a={a} src={src} />
}

function PictureTile({ a, src }: { a: Attachment; src: string }) {
  // Nothing sets this back, so a picture that failed once stays a file tile until the component is
  // mounted again.
  const [lost, setLost] = useState(false)
  // Undefined for a picture without an edit; then the tip and the badge are both left out.
  const mark = a.edit && editMarks[a.edit]
  if (lost) return <FileTile a={a} src={src} />
  return (
    <button
      type="button"
      className={classNames('att-image', a.edit && `edit-${a.edit}`)}
      data-tip={mark && translate(mark.tip)}
      aria-label={a.name}
      onClick={() => openImageViewer(src)}
    >
      <img
        src={ipcClient.loadable(src)}
        alt={a.name}
        decoding="async"
        draggable={false}
        onLoad={showNoLarger}
        onError={() => setLost(true)}
      />
      {mark && <span className="att-badge">{translate(mark.badge)}</span>}
    </button>
  )
}

/** Opens in the preview. */
export function FileTile({ a, src }: { a: Attachment; src?: string }) {
  // The preview may hold something other than an attachment, hence the `in` check before its id is
  // read. The selector yields a boolean, not the preview itself.
  const active = useStore(({ preview }) => preview !== null && 'att' in preview && preview.att.id === a.id)
  // The file actions stand beside the opening button and not in it, so a press on them doesn't
  // bubble to it and toggle the preview. They need an address and are left out without one.
  return (
    <div className={classNames('att-file openable', active && 'active')}>
      <button
        type="button"
        className="att-open"
        data-tip={translate('{0} · 点击预览', a.name)}
        onClick={byOnePress(() => togglePreview({ att: a }))}
      >
        <FileLabel att={a} />
      </button>
      {src && (
        <span className="att-actions">
          <FileActions src={src} name={a.name} />
        </span>
      )}
    </div>
  )
}
