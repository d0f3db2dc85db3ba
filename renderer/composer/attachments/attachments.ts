import { randomId } from '../../../shared/basics/random-id'
import { type Attachment, attachmentUrl } from '../../../shared/chat/conversation'
import { Slots } from '../../../shared/pacing/slots'
import { translate } from '../../../shared/texts/translate'
import {
  attachmentKindOf,
  becomesJpeg,
  cleanIpcError,
  composerFilesBus,
  dropAttachments,
  getStoreState,
  processFile,
  showToast,
} from '../../state'
import { allDrafts, changeDraft, draftKeyOf, draftOf } from '../drafts'
import { renumberMentions } from '../typed/mentions'

/** A file that goes along with the next message: a chip above the text. */
export type PendingAttachment = {
  id: string
  name: string
  size: number
  kind: Attachment['kind']
  /** Address of a picture or video to be shown. One that begins with "blob:" belongs to the chip alone. */
  preview?: string
  /** Taken out, and fading away. */
  leaving?: true
} & ({ status: 'loading' } | { status: 'ready'; att: Attachment })

/** So long the stylesheet lets a chip fade. */
const leaveMs = 190

/** Lets the user choose files. */
export function pickFiles(): void {
  const input = document.createElement('input')
  input.type = 'file'
  input.multiple = true
  input.addEventListener('change', () => composerFilesBus.emit([...(input.files ?? [])]))
  input.click()
}

/** Adds the user's files to the message being written, and reads them. */
export function addFiles(files: File[]): void {
  const key = draftKeyOf(getStoreState())
  const added = files.map(file => ({ file, chip: chipFromFile(file) }))
  changeDraft(key, ({ chips }) => ({ chips: [...chips, ...added.map(({ chip }) => chip)] }))
  for (const { file, chip } of added) void readFile(key, chip, file)
}

/** In bytes. A larger picture shows when it has become smaller: to draw dozens of photos as they are takes seconds. */
const shownAsIs = 1_000_000

function chipFromFile(file: File): PendingAttachment {
  const kind = attachmentKindOf(file)
  // An iPhone's photo, or a scan, shows when it has become a JPEG.
  const isShown = kind === 'video' || (kind === 'image' && file.size < shownAsIs && !becomesJpeg(file))
  return {
    id: randomId(8),
    name: file.name || translate('粘贴的图片.png'),
    size: file.size,
    kind,
    ...(isShown && { preview: URL.createObjectURL(file) }),
    status: 'loading',
  }
}

/** A year's receipts, dropped all at once, would freeze the window. */
const reading = new Slots(3)

async function readFile(key: string, chip: PendingAttachment, file: File): Promise<void> {
  const isWanted = () => draftOf(key).chips.some(({ id, leaving }) => id === chip.id && !leaving)
  try {
    const att = await reading.use(async () => (isWanted() ? processFile(file) : null))
    if (!att) return
    if (isWanted())
      replaceChip(key, chip.id, [{ ...chipFromAttachment(att), ...chip, size: att.size, status: 'ready', att }])
    else dropAttachments([att], key)
  } catch (error) {
    if (!isWanted()) return
    showToast(translate('{0}：{1}', chip.name, cleanIpcError(error) || translate('读取失败')), 'error')
    dropChip(key, chip)
  }
}

/** A chip for a file that is stored already. */
export function chipFromAttachment(att: Attachment): PendingAttachment {
  const { id, name, size, kind, file } = att
  const visible = file && (kind === 'image' || kind === 'video')
  return { id, name, size, kind, ...(visible && { preview: attachmentUrl(file) }), status: 'ready', att }
}

/** Adds stored attachments, in place of a chip when one is named. */
export function attach(atts: Attachment[], replace?: string): void {
  const key = draftKeyOf(getStoreState())
  // The same picture can be referred to twice.
  const chips = atts.map(att => ({ ...chipFromAttachment(att), id: randomId(8) }))
  const replaced = draftOf(key).chips.find(({ id }) => id === replace)
  if (!replaced) {
    changeDraft(key, draft => ({ chips: [...draft.chips, ...chips] }))
    return
  }
  replaceChip(key, replaced.id, chips)
  release(key, replaced)
}

/** Lets a chip fade, and deletes its file when nothing else needs it. `isNamed`: the text can speak of it. */
export function removeAttachment(id: string, isNamed: boolean): void {
  const key = draftKeyOf(getStoreState())
  const chip = draftOf(key).chips.find(entry => entry.id === id)
  if (!chip || chip.leaving) return
  if (isNamed) {
    changeDraft(key, ({ text, chips }) => ({
      text: renumberMentions(
        text,
        chips,
        chips.filter(one => one !== chip),
      ),
    }))
  }
  replaceChip(key, id, [{ ...chip, leaving: true }])
  setTimeout(() => dropChip(key, chip), leaveMs)
}

function dropChip(key: string, chip: PendingAttachment): void {
  replaceChip(key, chip.id, [])
  release(key, chip)
}

function release(key: string, chip: PendingAttachment): void {
  revokePreview(chip)
  dropAttachments(storedIn([chip]), key)
}

/** Drafts last as long as the page, and so do the files that nobody has sent. */
export function dropDraftFiles(): void {
  for (const [key, { chips }] of allDrafts()) {
    changeDraft(key, () => ({ chips: [] }))
    dropAttachments(storedIn(chips), key)
  }
}

export function storedIn(chips: PendingAttachment[]): Attachment[] {
  return chips.flatMap(chip => (chip.status === 'ready' ? [chip.att] : []))
}

export function revokePreview({ preview }: PendingAttachment): void {
  if (preview?.startsWith('blob:')) URL.revokeObjectURL(preview)
}

function replaceChip(key: string, id: string, by: PendingAttachment[]): void {
  changeDraft(key, ({ chips }) => ({ chips: chips.flatMap(chip => (chip.id === id ? by : [chip])) }))
}
