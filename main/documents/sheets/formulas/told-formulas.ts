/*
 * Puts into words what the plain text of an Excel file doesn't show: formulas, colour rules, lists
 * to choose from, pictures and comments. bookIn opens the bytes and has missing results filled in,
 * or gives null for a file that is too large or can't be opened, which the finders of formulas and
 * dates take as an empty workbook. toldFormulas leaves out lines that an earlier file had too;
 * toldBesideText joins all kinds and calls it without an earlier file.
 */
import { ellipsize } from '../../../../shared/basics/values'
import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { columnName } from '../../../../shared/sheets/formula'
import { formatNumber } from '../../../../shared/sheets/number-format'
import { cellsText, copiedFormula } from '../../../../shared/sheets/references'
import { looksLikeDate } from '../../../../shared/sheets/sheet-text'
import { colorRules } from '../arrange/color-rules'
import { anchors, kindOf, numbersIn } from '../arrange/drawing'
import { toldComments } from '../comments'
import { type Cell, isNumberCell, isTextCell, type SheetXml, storedText, styleOf } from '../sheet-xml'
import { WorkbookFile } from '../workbook-file'
import { formulaOf } from './cell-formulas'
import { renewResults } from './results'

const mostTold = 20
/** Larger files take their time to be looked through. */
const largest = 5_000_000

/**
 * Gives a number as its cell's format shows it, or as stored where formatNumber has no answer.
 */
function shownText(cell: Cell, book: WorkbookFile | null): string {
  const stored = storedText(cell, book?.strings ?? [])
  const format = stored && isNumberCell(cell) && book?.styles.formatOf(styleOf(cell))
  return format ? (formatNumber(Number(stored), format) ?? stored) : stored
}

/**
 * The formulas of an Excel file, of which its text has only the results: "D2:E9 =B2*C2 → 12, 24". Those alike are told once,
 * with the results of their first row, and those that stood in the file `before` with the same results not at all. Dates that
 * are kept as text look like others there: why a sum by date is 0 is told, too.
 */
export async function toldFormulas([bytes, before]: [Uint8Array, before?: Uint8Array]): Promise<string> {
  // Whole lines are compared, so a formula is told again when its place, its text or one of the
  // results shown has changed.
  const known = new Set(before && formulaLines(await bookIn(before)))
  const book = await bookIn(bytes)
  const told = formulaLines(book).filter(line => !known.has(line))
  const left = told.length - mostTold
  // The last ones sum up all others.
  const lines = left > 0 ? told.toSpliced(mostTold / 2, left, `… ${left} more …`) : told
  // After an edit that brought no new formula line, the columns aren't searched for dates.
  const dates = told.length > 0 || !before ? textDates(book) : []
  return [
    dates.length > 0 &&
      `The dates in ${dates.join(', ')} are texts, which SUMIFS can't compare: SUMPRODUCT with DATEVALUE can`,
    told.length > 0 && `Formulas, with the first results: ${lines.join('; ')}`,
  ]
    .filter(Boolean)
    .join('. ')
}

/** What the text of an Excel file leaves out. Who changes it can name the rules as lines of that text. */
export async function toldBesideText(bytes: Uint8Array): Promise<string> {
  const book = await bookIn(bytes)
  if (!book) return ''
  const rules = book.sheets.flatMap(sheet => {
    // The limit holds for each sheet here, while lists and pictures share one over the whole book.
    const lines = [...colorRules(sheet, book).keys()].slice(0, mostTold)
    return lines.length > 0 ? `${sheet.name}: ${lines.map(line => `\`${line}\``).join(', ')}` : []
  })
  const told = rules.length > 0 && `Colour rules, which edit_file can change: ${rules.join('; ')}`
  const lists = book.sheets.flatMap(({ name, xml }) => listsIn(xml).map(list => `${name}: \`${list}\``))
  const offered = lists.length > 0 && `Cells with a list to choose from: ${lists.slice(0, mostTold).join('; ')}`
  return [await toldComments(book), await toldPictures(book), told, offered, await toldFormulas([bytes])]
    .filter(Boolean)
    .join('. ')
}

/** In the text, their cells are empty. */
async function toldPictures({ file, sheets }: WorkbookFile): Promise<string> {
  const told: string[] = []
  for (const { name, part } of sheets) {
    const drawing = (await file.linksOf(part)).find(({ kind }) => kind === 'drawing')?.part
    for (const [anchor] of drawing ? (await file.text(drawing)).matchAll(anchors) : []) {
      if (kindOf(anchor) !== 'pic') continue
      // The first col and row of an anchor are its upper left corner, counted from 0: col 1 and
      // row 1 give B2.
      const cell = `${columnName(numbersIn(anchor, 'col')[0] ?? 0)}${(numbersIn(anchor, 'row')[0] ?? 0) + 1}`
      const words = decodeEntities(/\sdescr="([^"]*)"/.exec(anchor)?.[1] ?? '')
      told.push((sheets.length > 1 ? `${name}!` : '') + cell + (words && ` "${ellipsize(words, 50)}"`))
    }
  }
  const more = told.length > mostTold ? ` and ${told.length - mostTold} more` : ''
  return told.length > 0 ? `Pictures, which stay with their rows: ${told.slice(0, mostTold).join(', ')}${more}` : ''
}

/** Excel writes those with choices on another sheet elsewhere. */
function listsIn(xml: SheetXml): string[] {
  // Without the prefix, the rules in extLst match the same pattern; their cells and formula then
  // stand in xm:sqref and xm:f.
  const rules = [xml.element('dataValidations'), xml.element('extLst')?.replaceAll('x14:', '')].join('')
  return [...rules.matchAll(elementPattern('dataValidation'))].flatMap(([rule, , attributes = '']) => {
    if (attributeOf(attributes, 'type') !== 'list') return []
    const cells = attributeOf(attributes, 'sqref') ?? /<xm:sqref>([^<]*)/.exec(rule)?.[1] ?? ''
    const from = decodeEntities(/<formula1>(?:<xm:f>)?([^<]*)/.exec(rule)?.[1] ?? '')
    // Choices that are written out, as "Yes,No", lose their quotes; a range is told as a formula,
    // such as =Lists!A1:A5.
    const choices = /^"(.*)"$/s.exec(from)?.[1]?.replaceAll('""', '"') ?? `=${from}`
    return `${cells.trim().replace(/\s+/g, ', ')} {list: ${choices}}`
  })
}

async function bookIn(bytes: Uint8Array): Promise<WorkbookFile | null> {
  const book = bytes.length < largest ? await WorkbookFile.open(Buffer.from(bytes)).catch(() => null) : null
  // No place has changed, so this renews just the missing results and what builds on them, in the
  // opened copy and not in the bytes.
  if (book?.isUnreckoned) renewResults(book, [])
  return book
}

/** The columns that hold mostly such dates. */
function textDates(book: WorkbookFile | null): string[] {
  return (book?.sheets ?? []).flatMap(({ name, xml }) => {
    const counts = new Map<number, number>()
    for (const cell of xml.rows.flatMap(({ cells }) => cells)) {
      if (!cell.inner) continue
      const isDate = isTextCell(cell) && looksLikeDate(storedText(cell, book?.strings ?? []))
      // A date kept as text counts 1 and another filled cell -1. A heading with two such dates
      // below comes to 1 and the column is told; with one date it comes to 0 and isn't.
      counts.set(cell.column, (counts.get(cell.column) ?? 0) + (isDate ? 1 : -1))
    }
    return [...counts].flatMap(([column, more]) => (more > 0 ? `${name}!${columnName(column)}` : []))
  })
}

interface Alike {
  left: number
  right: number
  top: number
  bottom: number
  text: string
  results: string[]
}

function formulaLines(book: WorkbookFile | null): string[] {
  return (book?.sheets ?? []).flatMap(({ name, xml }) => {
    const columns: Alike[] = []
    for (const { number, cells } of xml.rows) {
      const row = number - 1
      for (const cell of cells) {
        const text = formulaOf(cell)?.text
        if (!text) continue
        // The latest run in this column. It grows only without a gap, and if its first formula,
        // copied down, gives this one: B2*C2 from row 2 becomes B4*C4 in row 4.
        const above = columns.findLast(({ left }) => left === cell.column)
        if (above?.bottom === row - 1 && copiedFormula(above.text, 0, row - above.top) === text) above.bottom = row
        else {
          const [left, right] = [cell.column, cell.column]
          // Only the result of the first row is kept, with "?" where there is nothing to show.
          columns.push({ left, right, top: row, bottom: row, text, results: [shownText(cell, book) || '?'] })
        }
      }
    }
    const areas: Alike[] = []
    for (const column of columns) {
      const { left, top, bottom, text, results } = column
      // Only the area added last is compared. D2:D9 with B2*C2 and E2:E9 with C2*D2 become D2:E9,
      // with one result from each column.
      const beside = areas.at(-1)
      const isSame = beside?.right === left - 1 && beside.top === top && beside.bottom === bottom
      if (isSame && copiedFormula(beside.text, left - beside.left, 0) === text) {
        beside.right = left
        beside.results.push(...results)
      } else areas.push(column)
    }
    return areas.map(({ text, results, ...area }) => {
      const place = (book?.sheets.length ?? 0) > 1 ? `${name}!${cellsText(area)}` : cellsText(area)
      return `${place} =${ellipsize(text, 200)} → ${ellipsize(results.join(', '), 60)}`
    })
  })
}
