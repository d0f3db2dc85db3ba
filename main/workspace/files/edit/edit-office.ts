import { officeKind } from '../../../../shared/basics/file-types'
import { wordsIn } from '../../../../shared/basics/word-count'
import { isTurned } from '../../../../shared/media/jpeg-exif'
import { translate } from '../../../../shared/texts/translate'
import type { WriteApproval } from '../../../../shared/tools/tool'
import { sniffMediaExtension } from '../../../shell'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { largestText, readGuarded } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import { SlidesText } from '../../office/edit/edit-slides'
import { WordText } from '../../office/edit/edit-word'
import { Revisions } from '../../office/edit/revisions'
import type { ReadPicture } from '../../office/new-word/word-picture'
import { WorkbookText } from '../../sheets/edit-workbook'
import { workOnWorkbook } from '../../sheets/work-on-workbook'
import { existingToolPath } from '../../tool-path'
import type { FileToolContext } from '../file-tool'
import { fitPicture, pictureLimits } from '../make/fit-picture'
import type { Edit, NewContent } from './new-content'
import { workOut } from './work-out'

export interface EditedFile extends NewContent {
  words?: number | undefined
  /** What a Word file was rid of. */
  cleaned?: string
  /** What the model should know besides. */
  note?: string
  /** How it will look. */
  page?: WriteApproval['page']
}

/** The user's own Office file, of which only words, slides or cells change. Null for a file of another kind. */
export async function editOffice(
  edit: Edit,
  file: Buffer,
  isTracked: boolean,
  context: FileToolContext,
): Promise<EditedFile | null> {
  const kind = officeKind(edit.path)
  if (kind === 'docx') return editWord(edit, file, isTracked, context)
  if (kind === 'pptx') return editSlides(edit, file, context)
  return kind === 'xlsx' ? editWorkbook(edit, file, context) : null
}

async function editWord(edit: Edit, file: Buffer, isTracked: boolean, context: FileToolContext) {
  const word = await WordText.open(file)
  if (!word) return null
  const bytes = Buffer.from(word.text)
  const change = await workOut(
    edit.old
      ? { op: 'edit', bytes, ...edit }
      : { op: 'write', bytes, content: `${edit.next}\n${word.text}`, marked: false }, // with nothing to find, it comes first
    context.signal,
  )
  const revisions = isTracked ? new Revisions() : undefined
  const made = await word.rewrite(decodeTextBytes(change.bytes), pictureReader(context), revisions)
  const cleanings = word.cleaned
  const cleaned = [...cleanings.values()].map(one => translate('，') + one).join('')
  return {
    ...change,
    ...(await contentOf(made)),
    diff: change.diff.map(row => ({ ...row, s: (row.t === '+' && cleanings.get(row.s.trim())) || row.s })),
    added: change.added - cleanings.size,
    words: wordsIn(edit.path, word.text),
    cleaned,
    note: cleaned,
  }
}

/** Finds a picture by what the model calls it: one of the chat, or a file in an open folder. */
function pictureReader(context: FileToolContext): ReadPicture {
  const { fileOfChat, roots } = context
  const find = async (src: string) => {
    const sent = await fileOfChat(src)
    if (sent || !src) return sent?.bytes
    const place = await existingToolPath(src, roots)
    return (await statOf(place))?.isFile() ? readGuarded(place, roots, largestText) : undefined
  }
  return async src => {
    const bytes = await find(src)
    return bytes && ((await uprightPhoto(bytes, context)) ?? bytes)
  }
}

/** Word shows pixels as they are stored, which cameras leave on their side, and knows no photos of iPhones. */
async function uprightPhoto(bytes: Uint8Array, context: FileToolContext): Promise<Uint8Array | undefined> {
  if (!isTurned(bytes) && sniffMediaExtension(bytes) !== 'heic') return undefined
  return (await fitPicture(bytes, '.jpg', pictureLimits({}), context))?.bytes
}

async function editSlides(edit: Edit, file: Buffer, { signal }: FileToolContext) {
  const slides = await SlidesText.open(file)
  if (!slides) return null
  const change = await workOut({ op: 'edit', bytes: Buffer.from(slides.text), ...edit }, signal)
  const text = decodeTextBytes(change.bytes)
  return { ...change, ...(await contentOf(await slides.rewrite(text))), words: wordsIn(edit.path, text) }
}

async function editWorkbook(edit: Edit, file: Buffer, { extract, signal }: FileToolContext) {
  const { path } = edit
  const before = await extract(path)
  const book = await WorkbookText.open(file, before)
  if (!book) return null
  const [old, next] = book.wholeRows(edit.old, edit.next)
  const change = await workOut({ op: 'edit', bytes: Buffer.from(before), ...edit, old, next }, signal)
  const after = decodeTextBytes(change.bytes)
  const { bytes, note, page } = await workOnWorkbook({ bytes: file, before, after }, signal)
  return {
    ...change,
    bytes,
    hash: contentHashOf(bytes),
    diff: change.diff.map(row => ({ ...row, s: withPlainName(row.s) })),
    words: wordsIn(path, after),
    note,
    page: { html: page, path },
  }
}

/** A sheet's name as its user knows it, without the word that marks it for the model. */
const withPlainName = (line: string) => line.replace(/^--- 工作表：/, '--- ')

async function contentOf(file: OfficePackage): Promise<Pick<NewContent, 'bytes' | 'hash'>> {
  const bytes = await file.bytes()
  return { bytes, hash: contentHashOf(bytes) }
}
