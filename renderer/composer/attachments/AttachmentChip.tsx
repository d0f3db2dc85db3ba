/*
 * Draws one pending attachment, as a picture for images and videos and as a tile with a file label
 * for the rest. Both forms read the chip's status: what needs the stored attachment, such as its
 * edit mark, the image editor or the file preview, waits for "ready". Both end in the same pair of
 * buttons, which hand the number and the removal to the parent through callbacks.
 */
import type { MouseEvent, ReactNode } from 'react'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { FileLabel, LoadingFileLabel } from '../../content/files/FileLabel'
import { editMarks } from '../../content/media/edit-marks'
import { showNoLarger } from '../../content/media/Picture'
import { classNames } from '../../kit/class-names'
import { CloseIcon, EditIcon, PlayIcon } from '../../kit/icons'
import { byOnePress } from '../../kit/one-press'
import { composerTextBus, ipcClient, openImageEditor, togglePreview } from '../../state'
import type { PendingAttachment } from './attachments'
import './AttachmentChip.css'

interface AttachmentChipProps {
  chip: PendingAttachment
  /** The name by which the text can speak of it. */
  label?: string
  onRemove(): void
  /** Puts that name into the text. */
  onRefer(): void
}

/** A file that will be sent: a small picture, or a tile with its name. */
export function AttachmentChip(props: AttachmentChipProps) {
  const { kind } = props.chip
  return kind === 'image' || kind === 'video' ? <PictureChip {...props} /> : <FileChip {...props} />
}

function PictureChip({ chip, label, onRemove, onRefer }: AttachmentChipProps) {
  // A chip that is still loading has no att, so it shows neither an edit mark nor its badge.
  const edit = chip.status === 'ready' ? chip.att.edit : undefined
  const mark = edit && editMarks[edit]
  // A label comes before an edit mark in the tip, because a press on the number is something the
  // user can do. The file name is left for a chip with neither.
  const tip = label ? translate('{0} · 点一下引用到描述里', label) : mark ? translate(mark.tip) : chip.name
  return (
    <div
      className={classNames('chip chip-img', chip.status, edit && `edit-${edit}`, label && 'numbered', leaving(chip))}
      data-tip={tip}
    >
      <Preview chip={chip} />
      {mark && <span className="chip-badge">{translate(mark.badge)}</span>}
      {chip.status === 'loading' && <i className="spin" />}
      {!label && !edit && <MarkButton chip={chip} />}
      <ChipButtons name={chip.name} label={label} onRemove={onRemove} onRefer={onRefer} />
    </div>
  )
}

function Preview({ chip: { kind, name, preview, status } }: { chip: PendingAttachment }): ReactNode {
  // Undefined for a chip without a preview, such as a large photo that is still being read. The
  // element then stands there without a source.
  const src = preview && ipcClient.loadable(preview)
  if (kind === 'image') {
    // A phone's photo can't be shown before it is converted. Without words, the browser draws no broken picture for it.
    const alt = status === 'loading' ? '' : name
    return <img src={src} alt={alt} decoding="async" draggable={false} onLoad={showNoLarger} />
  }
  return (
    <>
      <video src={src} preload="metadata" muted />
      {status === 'ready' && <PlayIcon className="chip-play" weight="fill" />}
    </>
  )
}

function MarkButton({ chip }: { chip: PendingAttachment }) {
  // The editor opens the stored file by its address, so a picture that is still loading, or has no
  // file, gets no button. Videos can't be marked.
  if (chip.kind !== 'image' || chip.status !== 'ready' || !chip.att.file) return null
  const { id, att } = chip
  const tip = translate('标记要修改的区域')
  return (
    <button
      type="button"
      className="chip-mark"
      aria-label={tip}
      data-tip={tip}
      onClick={() => att.file && openImageEditor(attachmentUrl(att.file), id)}
    >
      <EditIcon />
    </button>
  )
}

function FileChip({ chip, label, onRemove, onRefer }: AttachmentChipProps) {
  // Undefined until the file is read. Until then the tile shows the bare name and its button is
  // disabled.
  const att = chip.status === 'ready' ? chip.att : undefined
  const tip = label
    ? translate('{0} · 点一下编号引用到描述里', label)
    : att
      ? translate('{0} · 点击预览', chip.name)
      : chip.name
  return (
    <div
      className={classNames('chip chip-file', chip.status, att && 'previewable', label && 'numbered', leaving(chip))}
      data-tip={tip}
    >
      <button
        type="button"
        className="chip-open"
        disabled={!att}
        onClick={byOnePress(() => att && togglePreview({ att }))}
      >
        {att ? <FileLabel att={att} /> : <LoadingFileLabel name={chip.name} />}
      </button>
      <ChipButtons name={chip.name} label={label} onRemove={onRemove} onRefer={onRefer} />
    </div>
  )
}

/**
 * The number is keyed by its label, so when a removal renumbers the files, a new button is mounted
 * instead of the old one changing its text. Both buttons cancel the mouse press but still get
 * their click.
 */
function ChipButtons({ name, label, onRemove, onRefer }: Omit<AttachmentChipProps, 'chip'> & { name: string }) {
  return (
    <>
      {label && (
        <button key={label} type="button" className="chip-num" onMouseDown={keepFocus} onClick={onRefer}>
          {label}
        </button>
      )}
      <button
        type="button"
        className="chip-remove"
        aria-label={translate('{0}：{1}', translate('移除'), name)}
        onMouseDown={keepFocus}
        onClick={event => {
          onRemove()
          // A mouse click has a detail of 1 or more and needs nothing here, since keepFocus left
          // the focus where it was.
          if (event.detail === 0) composerTextBus.emit() // pressed by key: the button had the focus, and goes away
        }}
      >
        <CloseIcon weight="bold" />
      </button>
    </>
  )
}

/** The press must not end the writing. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

/**
 * Undefined for a chip that stays, so no class is added.
 */
const leaving = (chip: PendingAttachment) => chip.leaving && 'leaving'
