import { type Area, lastRow } from '../../../../shared/sheets/formula'
import { rangesIn } from '../../../../shared/sheets/references'
import { isTotal } from '../../../../shared/tables/column-sums'
import { formulaOf } from '../formulas/cell-formulas'
import { isTextCell, type Row, type SheetXml, storedText } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'

/** Rows of one kind, and the titles above them. */
export interface List {
  head: Row | undefined
  rows: Row[]
}

/** Those that are sorted. Whole columns name no rows. */
export function listIn({ top, bottom }: Area, sheet: Sheet, book: WorkbookFile): List {
  if (bottom !== lastRow) {
    const rows = sheet.xml.rows.filter(({ number }) => number > top && number <= bottom + 1)
    return { head: sheet.xml.findRow(top), rows: rows.sort((a, b) => a.number - b.number) }
  }
  const { head, rows } = wholeList(sheet, book)
  const sum = rows.findIndex(row => isSum(row, book))
  return { head, rows: sum < 0 ? rows : rows.slice(0, sum) }
}

/**
 * The last row that a filter takes in, of a range with its titles or else of the whole list. Sums may stand in its middle,
 * but those at its end would be sorted in among the rest.
 */
export function lastFiltered(area: Area | undefined, sheet: Sheet, book: WorkbookFile): number {
  const { head, rows } = area ? listIn({ ...area, top: area.top + 1 }, sheet, book) : wholeList(sheet, book)
  const sums = rows.map((row, i) => i > 0 && isSum(row, book))
  const end = sums.lastIndexOf(true)
  const last = end < 0 ? rows.at(-1) : rows[sums.lastIndexOf(false, end)]
  return (last ?? head)?.number ?? 1
}

/** Below the titles, down to an empty row. What Excel calls a table has notes around it. */
function wholeList({ xml, name }: Sheet, { tables }: WorkbookFile): List {
  const filled = (row: Row) => row.cells.filter(({ inner }) => inner)
  const { top, bottom } = tables.find(({ sheet }) => sheet === name)?.area ?? { top: 0, bottom: lastRow }
  const rows = xml.rows.filter(({ number }) => number > top && number <= bottom + 1).sort((a, b) => a.number - b.number)
  const first = titlesOf(xml)?.number ?? 1
  const head = rows.findIndex(row => row.number >= first && filled(row).length > 1)
  const hasHead = filled(rows[head] ?? { number: 0, attributes: '', cells: [] }).every(isTextCell)
  const below = rows.slice(head + (hasHead ? 1 : 0))
  const end = below.findIndex((row, i) => filled(row).length === 0 || row.number !== (below[0]?.number ?? 0) + i)
  return { head: hasHead ? rows[head] : undefined, rows: end < 0 ? below : below.slice(0, end) }
}

/** The last one that stays in view, as more may stand above it; or else the first that is more than a title. */
export function titlesOf(xml: SheetXml): Row | undefined {
  const [, frozen] = /<pane\s(?=[^<>]*"frozen")[^<>]*\bySplit="(\d+)"/.exec(xml.element('sheetViews') ?? '') ?? []
  const lists = xml.rows.filter(({ cells }) => cells.filter(({ inner }) => inner).length > 1)
  return lists.find(({ number }) => number === Number(frozen)) ?? lists[0]
}

function isSum({ number, cells }: Row, { strings }: WorkbookFile): boolean {
  const texts = Array<string>(Math.max(0, ...cells.map(({ column }) => column + 1))).fill('')
  for (const cell of cells) {
    const formula = formulaOf(cell)
    texts[cell.column] = formula ? `=${formula.text}` : storedText(cell, strings)
  }
  return sumsUp(texts, number - 1)
}

/** Whether a row is made of those above it. `place`: its own, from 0. */
export function sumsUp(row: readonly string[], place: number): boolean {
  const isOfOwnColumn = (text: string, column: number) =>
    text.startsWith('=') &&
    rangesIn(text.slice(1)).some(({ sheet, left, top, right, bottom }) => {
      return !sheet && left <= column && column <= right && top < bottom && bottom < place
    })
  return isTotal(row) || (row.some(isOfOwnColumn) && !row.some(isNumber))
}

export const isNumber = (text: string) => /^[-+$£€¥￥]*[\d,.]+%?$/.test(text)
