import { lookUp } from '../../../../shared/basics/look-up'
import { wordsIn } from '../../../../shared/basics/word-count'
import { fileKind, type KindHolding } from '../../../../shared/formats/file-kinds'
import type { FittedSlide } from '../../../../shared/slides/jobs'
import { translate } from '../../../../shared/texts/translate'
import type { WriteApproval } from '../../../../shared/tools/tool'
import { doWorkbookWork, isOrder, Revisions, refuseStyle, SlidesText, WordText, WorkbookText } from '../../../documents'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import type { Ask } from '../../../shell/work-on'
import { contentHashOf } from '../../disk/content-hash'
import { type Edit, type NewContent, newContent } from './new-content'

export interface OfficeEdit extends Edit {
  file: Uint8Array
  isTracked: boolean
  pictures?: Parameters<WordText['rewrite']>[3]
  /** What the model has read of a workbook. */
  text: string
}

export interface EditedFile extends NewContent {
  words?: number | undefined
  /** What a Word file was rid of. */
  cleaned?: string
  /** What the model should know besides. */
  note?: string
  /** Nobody knows how the pages of a Word file look now. So much of its text, from 0 to 1, stands above what has changed. */
  unseenFrom?: number
  /** The pages of a PowerPoint file that may look different now. */
  grown?: number[]
  /** How it will look. */
  page?: WriteApproval['page']
}

type Editor = (edit: OfficeEdit, file: Buffer, ask: Ask) => Promise<EditedFile | null>

/** Null: it has to become a file of today's Office first, or is changed as a text or a form. */
const editors: Record<KindHolding<'words'>, Editor | null> = {
  docx: editWord,
  xlsx: editWorkbook,
  pptx: editSlides,
  ...{ doc: null, xls: null, ppt: null, odt: null, ods: null, odp: null, rtf: null },
  ...{ pdf: null, ofd: null, epub: null, mail: null },
}

/**
 * The user's own Office file, of which only words, slides or cells change. Null for a file of another kind. `ask`: for
 * room for the words of a `ChangedSlide`.
 */
export async function editOffice(edit: OfficeEdit, ask: Ask): Promise<EditedFile | null> {
  const editor = lookUp(editors, fileKind(edit.path))
  return editor ? editor(edit, Buffer.from(edit.file), ask) : null
}

async function editWord(edit: OfficeEdit, file: Buffer): Promise<EditedFile | null> {
  const word = await WordText.open(file)
  if (!word) return null
  const bytes = Buffer.from(word.text)
  const [old, next] = word.inOwnWords(edit.old, edit.next)
  const { kept, ...change } = newContent(
    edit.old
      ? { op: 'edit', ...edit, old, next, bytes }
      : { op: 'write', bytes, content: `${edit.next}\n${word.text}`, marked: false }, // with nothing to find, it comes first
  )
  const revisions = edit.isTracked ? new Revisions() : undefined
  const made = await word.rewrite(decodeTextBytes(change.bytes), revisions, kept, edit.pictures)
  const cleanings = word.cleaned
  const cleaned = [...cleanings.values()].map(one => translate('，') + one).join('')
  return {
    ...change,
    ...(await contentOf(made)),
    diff: change.diff.map(({ t, s }) => {
      return { t, s: (t === '+' && (cleanings.get(s.trim()) ?? word.renumbered.get(s))) || s }
    }),
    added: change.added - cleanings.size,
    words: wordsIn(edit.path, word.text),
    cleaned,
    note: cleaned + (word.readsAs && translate('。和 new_string 有些不同，这里现在是：\n{0}', word.readsAs)),
    ...(word.isUnseen && { unseenFrom: (kept?.above ?? 0) / word.text.split('\n').length }),
  }
}

async function editSlides(edit: OfficeEdit, file: Buffer, ask: Ask): Promise<EditedFile | null> {
  const slides = await SlidesText.open(file)
  if (!slides) return null
  const change = newContent({ op: 'edit', ...edit, bytes: Buffer.from(slides.text) })
  const order = change.diff.find(({ t, s }) => t === '+' && isOrder(s))
  if (order) refuseStyle(order.s, 'plain words, which look like those beside them')
  const text = decodeTextBytes(change.bytes)
  const made = await contentOf(await slides.rewrite(text, slide => ask(slide) as Promise<FittedSlide | undefined>))
  const diff = change.diff.map(({ t, s }) => ({ t, s: withPlainName(s) }))
  return { ...change, ...made, diff, words: wordsIn(edit.path, text), grown: slides.grown }
}

async function editWorkbook(edit: OfficeEdit, file: Buffer): Promise<EditedFile | null> {
  const { path, pictures = [] } = edit
  const book = await WorkbookText.open(file, edit.text, edit.old)
  if (!book) return null
  const before = book.text
  const [old, next] = book.wholeRows(edit.old, edit.next)
  const rows = book.rowsOfLines()
  const numberOf = (line: number) => rows[line - 1]?.number ?? 1
  const change = newContent({ op: 'edit', ...edit, bytes: Buffer.from(before), old, next, numberOf })
  const after = decodeTextBytes(change.bytes)
  const { bytes, note, page, renewed } = await doWorkbookWork({ bytes: file, before, after, pictures })
  return {
    ...change,
    bytes,
    hash: contentHashOf(bytes),
    diff: change.diff.map(({ t, s }) => {
      const line = renewed.get(t + s)?.shift() ?? s
      return { t, s: withPlainName(pictures.reduce((all, { sign, mark }) => all.replaceAll(sign, mark), line)) }
    }),
    words: wordsIn(path, after),
    note,
    page: { html: page, path },
  }
}

/** A sheet's or slide's name as its user knows it, without the word that marks it for the model. */
const withPlainName = (line: string) =>
  line
    .replace(/^--- 工作表：/, '--- ')
    .replace(/^--- 幻灯片 (\d+) ---$/, (_, number) => `--- ${translate('第 {0} 页', number)} ---`)
    .replace(/^--- 备注 ---$/, () => `--- ${translate('备注')} ---`)

async function contentOf(file: OfficePackage): Promise<Pick<NewContent, 'bytes' | 'hash'>> {
  const bytes = await file.bytes()
  return { bytes, hash: contentHashOf(bytes) }
}
