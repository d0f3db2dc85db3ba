import { viewOf } from '../../../shared/basics/bytes'
import { isRtf } from '../../../shared/formats/file-kinds'
import { damaged, isCompoundFile, openCompoundFile } from '../../../shared/office/compound-file'
import { translate } from '../../../shared/texts/translate'
import { ClosedFile } from '../closed-file'
import { decodeText } from '../plain-text'
import { rtfText } from '../rtf'
import type { TextBudget } from '../text-budget'
import { docxText } from '../word/text'
import { isZip } from '../zip'

/** The text of a Word file of before 2007. Letters of other kinds go by the same name: new ones, web pages, and RTF. */
export function docText(bytes: Uint8Array, budget: TextBudget): string {
  if (isZip(bytes)) return docxText(bytes, budget)
  if (!isCompoundFile(bytes)) return isRtf(bytes) ? rtfText(bytes) : decodeText(bytes)
  const file = openCompoundFile(bytes)
  const main = file('worddocument')
  if (!main || main.length < 900) throw new Error(translate('无法读取这个 Word 文档'))
  const head = viewOf(main)
  const flags = head.getUint16(10, true)
  if (flags & 0x100) throw new ClosedFile(translate('这个文件有密码保护，打不开'))
  if (head.getUint16(2, true) < 193) throw new Error(translate('这个 Word 文档太旧了（Word 97 之前），读不出来'))
  const table = file(flags & 0x200 ? '1table' : '0table')
  if (!table) throw damaged()
  const rowEnds = rowEndsIn(main, table)
  let text = ''
  let left = head.getUint32(76, true) // notes, headers and remarks follow the text
  for (const { start, length, wide } of piecesIn(table.subarray(head.getUint32(418, true)))) {
    const count = Math.min(length, left)
    if (count <= 0 || budget.isSpent) break
    budget.take(count)
    const size = wide ? 2 : 1
    const letters = new TextDecoder(wide ? 'utf-16le' : 'windows-1252').decode(
      main.subarray(start, start + count * size),
    )
    // One sign ends a cell and a row; only the paragraph's form tells them apart.
    text += letters.replace(/\x07/g, (_, at) => (rowEnds.has(start + (at + 1) * size) ? '\n' : '\t'))
    left -= count
  }
  return plain(text)
}

interface Piece {
  start: number
  /** In letters. */
  length: number
  /** Two bytes a letter. */
  wide: boolean
}

/** Word appends what was changed, and keeps a list of where the text goes on. */
function piecesIn(list: Uint8Array): Piece[] {
  const view = viewOf(list)
  let at = 0
  while (list[at] === 1 && at + 3 <= list.length) at += 3 + view.getUint16(at + 1, true) // forms that pieces refer to
  const places = at + 5
  if (list[at] !== 2 || list.length < places) throw damaged()
  const count = Math.floor((Math.min(view.getUint32(at + 1, true), list.length - places) - 4) / 12)
  return Array.from({ length: Math.max(0, count) }, (_, i) => {
    const [from, to] = [view.getUint32(places + 4 * i, true), view.getUint32(places + 4 * i + 4, true)]
    const place = view.getUint32(places + 4 * (count + 1) + 8 * i + 2, true)
    const wide = (place & 0x40000000) === 0
    const start = place & 0x3fffffff
    return { start: wide ? start : start / 2, length: Math.max(0, to - from), wide }
  })
}

const pageSize = 512

/** Where in the file the paragraphs end that end a table's row. Pages of 512 bytes hold the forms of the paragraphs. */
function rowEndsIn(main: Uint8Array, table: Uint8Array): Set<number> {
  const head = viewOf(main)
  const list = table.subarray(head.getUint32(258, true)).subarray(0, head.getUint32(262, true))
  const count = Math.floor((list.length - 4) / 8)
  const view = viewOf(list)
  const pages = new Set<number>()
  for (let i = 0; i < count; i++) pages.add(view.getUint32(4 * (count + 1) + 4 * i, true) & 0x3fffff)
  const ends = new Set<number>()
  for (const number of pages) {
    const page = main.subarray(number * pageSize, (number + 1) * pageSize)
    if (page.length < pageSize) continue
    const paragraphs = Math.min(29, page[pageSize - 1] ?? 0)
    for (let i = 0; i < paragraphs; i++) {
      const at = 2 * (page[4 * (paragraphs + 1) + 13 * i] ?? 0)
      if (at > 0 && endsRow(page, at)) ends.add(viewOf(page).getUint32(4 * (i + 1), true))
    }
  }
  return ends
}

const rowEnd = 0x2417
/** Sizes of what follows the code of a form, by its highest bits. Those of no fixed size begin with it. */
const sizes = [1, 1, 2, 4, 2, 2, 0, 3]

function endsRow(page: Uint8Array, start: number): boolean {
  const half = page[start] ?? 0
  const from = start + (half > 0 ? 1 : 2)
  const end = Math.min(pageSize - 1, half > 0 ? start + 2 * half : from + 2 * (page[start + 1] ?? 0))
  for (let at = from + 2; at + 2 < end; ) {
    const code = (page[at] ?? 0) + 256 * (page[at + 1] ?? 0)
    if (code === rowEnd) return page[at + 2] === 1
    const own = page[at + 2] ?? 0
    const ownSize = code === 0xd608 ? own + 256 * (page[at + 3] ?? 0) + 1 : own + 1
    at += 2 + (sizes[code >> 13] || ownSize)
  }
  return false
}

/** Fields keep their code before their text, and may lie in each other: "\x13 HYPERLINK … \x14there\x15". */
function plain(text: string): string {
  let shown = ''
  /** Of the open fields: whether their text has begun. */
  const fields: boolean[] = []
  let hidden = 0
  for (const piece of text.split(/([\x13-\x15])/)) {
    if (piece === '\x13') {
      fields.push(false)
      hidden++
    } else if (piece === '\x14') {
      if (fields.at(-1) === false) hidden--
      if (fields.length > 0) fields[fields.length - 1] = true
    } else if (piece === '\x15') {
      if (fields.pop() === false) hidden--
    } else if (hidden === 0) shown += piece
  }
  return shown
    .replace(/[\r\x0b\x0c]/g, '\n')
    .replaceAll('\x1e', '-')
    .replaceAll('\x01', translate('[图片]'))
    .replace(/[\0-\x08\x0e-\x1f]/g, '')
    .replace(/(?<![\t ])[\t ]+$/gm, '')
    .trim()
}
