import { anyWord } from '../../../../shared/basics/any-of'
import type { MadeFile } from '../../../../shared/chat/chat'
import { fileKind } from '../../../../shared/formats/file-kinds'
import type { MediaIndex } from '../../../../shared/media/media-item'
import type { Turn } from '../../../chat'

/** Who says so wants a file, and not only an answer. */
export const fileIntentPattern = anyWord(
  'pdf, docx, excel, spreadsheet, csv, print, printer, invoice, certificate, calendar, photo, in word, web page, 打印, 文档, 表格, 导出, 日历, 网页, 证件照, 盖章',
)

/** The user sent a Word file, whose look changes by edits. */
export const hasOwnWordFile = ({ request: { documents = [] } }: Turn) =>
  documents.some(({ name }) => fileKind(name) === 'docx')

/** In an open folder, `write_file` does it. There, this tool only goes on with what it has made before. */
export function offersFiles(turn: Turn): boolean {
  if (!turn.mayChange) return false
  if (madeFilesOf(turn).length > 0) return true
  // What is in a mail can be given out, and a deck changed.
  const holdsFiles =
    turn.request.documents?.some(({ name }) => fileKind(name) === 'mail') ||
    turn.media.items.some(({ kind }) => kind === 'template')
  return turn.roots.length === 0 && (holdsFiles || turn.needs.has('files') || fileIntentPattern.test(turn.question))
}

/** A turn and its sub-agents have one media list, and so one list of files: no id is given twice. */
const lists = new WeakMap<MediaIndex, MadeFile[]>()

export function madeFilesOf({ request, media }: Turn): MadeFile[] {
  const files = lists.get(media) ?? (request.files ?? []).filter(({ id, src }) => /^w\d+$/.test(id) && Boolean(src))
  lists.set(media, files)
  return files
}
