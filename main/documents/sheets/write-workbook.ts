/*
 * Turns separated text into worksheets. The text is cut into titled tables, each relieved of its
 * rules and split into cells, with decimal commas made points where a column is written so. A
 * first pass adds and fills every sheet; then formula results are renewed over all of them at
 * once, and a second pass arranges and sizes them and sets up their pages. These steps write into
 * one shared workbook, whose notes become the message for the caller. Looking for formulas goes
 * through the same cutting, so it sees the same cells.
 */
import { columnOf, lastColumn } from '../../../shared/sheets/formula'
import { csvRows } from '../../../shared/tables/csv'
import { currency, numberStyles, withoutGaps } from '../../../shared/tables/numbers'
import { separatorOf } from '../../../shared/tables/read-tables'
import type { OfficePackage } from '../../shell/disk/office-package'
import { addPictures } from './arrange/add-pictures'
import { within } from './arrange/areas'
import { arrange } from './arrange/arrange'
import { a4, repeatHead, setPaper } from './arrange/arrange-page'
import { notesOn } from './arrange/conditions'
import { fillValues } from './arrange/fill-values'
import { fitColumns, fitRows, widthOf } from './cells/cell-room'
import { alignHeads, fillSheet } from './cells/fill-sheet'
import { refuseLostSheets, renewResults } from './formulas/results'
import { leadsOut } from './formulas/ways-out'
import { tidyRows } from './rows/tidy-rows'
import { type SheetWishes, sizedRows, takeRules } from './rules'
import { type Sheet, WorkbookFile } from './workbook-file'

/** Separated values as an Excel file, in which numbers and dates are what they are. */
export async function writeWorkbook(
  text: string,
  pictures: WorkbookFile['pictures'] = [],
): Promise<{ file: OfficePackage; note: string }> {
  const book = WorkbookFile.create()
  book.pictures = pictures
  await addTables(text, book)
  return { file: book.finish(), note: book.notes.join('') }
}

/** Adds the tables as sheets, with what their rules ask for. */
export async function addTables(text: string, book: WorkbookFile): Promise<Sheet[]> {
  const tables = tablesIn(text)
  // Read before a sheet is added, so that only those already in the book count: the first paper
  // size among them is used for the new ones, and A4 where there is none.
  const setups = book.sheets.map(({ xml }) => xml.element('pageSetup')).join('')
  const paper = Number(/ paperSize="(\d+)"/.exec(setups)?.[1] ?? a4)
  const sheets: Sheet[] = []
  const heads = new Map<Sheet, number[]>()
  for (const { name, rows, wishes } of tables) {
    const sheet = book.addSheet(name)
    sheets.push(sheet)
    heads.set(sheet, fillSheet(sheet, rows, book, wishes))
    fillValues(sheet, wishes, book)
    await tidyRows(book, sheet, wishes)
  }
  const spots = sheets.flatMap(({ name, xml }) =>
    xml.rows.flatMap(({ number, cells }) => cells.map(({ column }) => ({ sheet: name, column, row: number - 1 }))),
  )
  for (const { xml } of sheets)
    refuseLostSheets(
      book,
      xml.rows.flatMap(({ cells }) => cells),
    )
  // Only once the loop above has filled all sheets, so that a formula on the first can use cells
  // of the last.
  const reckoner = renewResults(book, spots)
  for (const [i, sheet] of sheets.entries()) {
    fitColumns(sheet, book)
    const wishes = tables[i]?.wishes
    if (!wishes) continue
    await arrange(sheet, wishes, book)
    alignHeads(sheet, heads.get(sheet) ?? [], book)
    // The page wishes are spread last, so whatever they set replaces the fit, direction and paper
    // worked out here.
    setPaper({ fit: 'width', landscape: isWide(sheet, wishes), paper, ...wishes.page }, sheet.xml)
    repeatHead(sheet, book)
    // They would run around a chart, too.
    const isLined = wishes.charts.length === 0 && !wishes.rules.some(({ look }) => look.border)
    if (isLined) sheet.xml.put('printOptions', '<printOptions gridLines="1"/>')
    fitRows(sheet, book)
    await addPictures(sheet, book, sizedRows(wishes))
    book.notes.push(...notesOn(wishes, sheet, reckoner))
  }
  return sheets
}

/** Letters beside each other that can still be read on an upright page. */
const upright = 115

/** Charts stand beside their table, unless they have another place. */
function isWide({ xml }: Sheet, { charts }: SheetWishes): boolean {
  const { right } = within({ left: 0, top: 0, right: lastColumn, bottom: 0 }, xml)
  const widths = Array.from({ length: right + 1 }, (_, column) => widthOf(xml, column).width)
  // For "h2" the digits go, and the column of "H" is compared with the table's last one.
  const areBeside = charts.some(({ at }) => !at || columnOf(at.replace(/\d+$/, '').toUpperCase()) > right)
  return areBeside || widths.reduce((sum, width) => sum + width, 0) > upright
}

/** Formulas that become text. */
export function formulasAsText(text: string): string[] {
  const cells = tablesIn(text).flatMap(({ rows }) => rows.flat())
  return cells.map(cell => cell.trim()).filter(cell => cell.startsWith('=') && leadsOut(cell))
}

interface WrittenTable {
  name: string
  rows: string[][]
  wishes: SheetWishes
}

/** Several sheets stand under their names, as the model reads those of a file. */
function tablesIn(text: string): WrittenTable[] {
  const [mark = '', given] = /^\ufeff?(?:sep=(.)\r?\n)?/.exec(text) ?? []
  // The captured title stays in the result of the split, so `others` alternates between title and
  // body: "a,b\n--- Sheet: X ---\n1,2" gives "a,b\n", then "X" and "1,2".
  const [first = '', ...others] = text.slice(mark.length).split(/^--- (?:工作表：|Sheet: )?(.+?) ---\r?\n/m)
  const tables = first.trim() ? [['Sheet1', first]] : []
  for (let i = 0; i < others.length; i += 2) tables.push([others[i] ?? '', others[i + 1] ?? ''])
  const names = new Set<string>()
  return tables.map(([title = '', table = '']) => {
    const name = freeName(title, names)
    names.add(name.toLowerCase())
    const { rows, wishes } = takeRules(withoutBlanks(table).split('\n'))
    // A `sep=` line decides first, then a tab in the first row; otherwise the separator is judged
    // from the rows. The rules are already taken out, so their punctuation has no say.
    const separator = given ?? (rows[0]?.includes('\t') ? '\t' : separatorOf(rows.join('\n')))
    const cells = csvRows(withoutBlanks(rows.join('\n')), separator, true)
    return { name, wishes, rows: isCopied(cells, separator, given) ? cells : withPoints(cells, separator) }
  })
}

/** The first cell may be empty, and stays. */
const withoutBlanks = (text: string) => text.replace(/^(?:\s*\n)+/, '').trimEnd()

/** With tabs, the model copies what it has read of a workbook: there, 1.200 is little more than one. */
const isCopied = (rows: string[][], separator: string, given: string | undefined) =>
  separator === '\t' && !given && !rows.some(row => row.some(cell => /\d,\d\d?(?:\s?€)?$/.test(cell)))

/**
 * The whole part is plain digits, or groups of three after one to three digits that don't begin
 * with 0, or nothing before a comma. So "1.200" is read as 1200, while "0.125" doesn't match and
 * stays as it is.
 */
const amount = new RegExp(
  `^([-+−]?\\s?${currency}?\\s?)(\\d+|[1-9]\\d{0,2}(?:\\.\\d{3}){1,3}|(?=,\\d))(?:,(\\d+))?(-?)(\\s?(?:%|${currency})?)$`,
)

/** "1.200,50 €" → "1200.50 €" and "55,35-" → "-55.35" in the columns that are written so. */
function withPoints(rows: string[][], separator: string): string[][] {
  const styles = numberStyles(rows, separator)
  const plain = (cell: string) =>
    cell.trim().replace(amount, (_, before: string, whole: string, part = '', minus: string, unit: string) => {
      // "1.234.567,8-" has the whole part "1.234.567", the part "8" and a minus at its end, and
      // becomes "-1234567.8". Without decimals `part` is empty, and no point is added.
      return minus + before + whole.replaceAll('.', '') + (part && `.${part}`) + unit
    })
  return rows.map(row =>
    row.map(withoutGaps).map((cell, column) => (styles[column]?.endsWith('commas') ? plain(cell) : cell)),
  )
}

/**
 * Expects `taken` in lower case, since Excel takes "Sales" and "sales" for the same name.
 * Characters that Excel forbids become spaces, and a title with nothing left is called "Sheet".
 */
export function freeName(title: string, taken: ReadonlySet<string>): string {
  const plain =
    title
      .replace(/[[\]:*?/\\]|^'|'$/g, ' ')
      .trim()
      .slice(0, 31) || 'Sheet'
  // 28 characters, a space and two digits make the 31 that Excel allows. A second "Sales" becomes
  // "Sales 2".
  let name = plain
  for (let i = 2; taken.has(name.toLowerCase()); i++) name = `${plain.slice(0, 28)} ${i}`
  return name
}
