// Whether the words of a table's columns begin, end or stand in the middle of them: it depends on what they say.
import type { Align } from './deck'
import type { TableElement, TableRow } from './elements'
import { namesMonth } from './months'

/** What begins each row. */
export const namesColumn = ({ cols, rtl }: Pick<TableElement, 'cols' | 'rtl'>) => (rtl ? cols.length - 1 : 0)

/** How the words of a column stand in it. */
export interface ColumnLook {
  align: Align
  /** What is left free at its sides. */
  left: number
  right: number
}

const side = 10

/** Longer words begin below each other, also where a house has short ones in the middle. */
const longestCentred = 22

type ColumnsOfTable = Pick<TableElement, 'cols' | 'spare' | 'rtl' | 'inset'> & {
  rows: Pick<TableRow, 'header' | 'cells'>[]
}

/** Words begin below each other, and short marks stand in the middle. So do amounts as a whole, which end below each other. */
export function columnLooks(table: ColumnsOfTable): ColumnLook[] {
  const { cols, spare, rows, rtl, inset = side } = table
  const names = namesColumn(table)
  const cellsIn = (column: number) =>
    rows.flatMap(({ header, cells }) => (header ? [] : plainly(cells[column] ?? '') || []))
  const told = cols.map((_, column) => {
    const cells = cellsIn(column)
    // The same everywhere is no amount to compare.
    const isSame = cells.length > 2 && new Set(cells).size === 1 && lettersIn(cells[0] ?? '') < 5
    if (column !== names && holdsAmounts(cells)) return isSame ? 'marks' : 'amounts'
    const length = cells.join('').replace(eastAsian, 'mm').length / cells.length
    return column === names || length > 3.5 ? 'words' : 'marks'
  })
  // Among nothing but amounts, years end as these do.
  const isFigure = (column: number) => told[column] === 'amounts' || cellsIn(column).every(cell => isYear.test(cell))
  const areFigures = told.includes('amounts') && told.every((_, column) => column === names || isFigure(column))
  const own = told.map((kind, column) => (areFigures && column !== names ? 'amounts' : kind))
  // What is compared stands alike, also where one of several offers says more in words.
  const isMixed =
    comparesColumns(table) &&
    new Set(own.toSpliced(names, 1)).size > 1 &&
    !hasRemarks(cols.map((_, column) => cellsIn(column)).toSpliced(names, 1))
  const isShort = rows.every(({ cells }) => cells.toSpliced(names, 1).every(cell => cell.length <= longestCentred))
  // "Yes" begins where longer words do beside it.
  const hasWords = own.some((kind, column) => kind === 'words' && column !== names)
  const saysWords = (column: number) => hasWords && cellsIn(column).some(cell => /^\p{L}\p{Ll}/u.test(cell))
  const columns = own.map((kind, column) => {
    if (isMixed && column !== names) return isShort ? 'marks' : 'words'
    return kind === 'marks' && saysWords(column) ? 'words' : kind
  })
  const isBeforeWords = (column: number) => columns[column + 1] === 'words'
  const ofFigures = columns.flatMap((kind, column) =>
    kind === 'amounts' && !isBeforeWords(column) ? (spare?.[column] ?? 0) : [],
  )
  return columns.map((kind, column): ColumnLook => {
    const usual = { left: column === 0 ? inset : side, right: column === cols.length - 1 ? inset : side }
    if (kind === 'marks') return { align: 'c', left: side, right: side }
    // Numbers run rightwards in Arabic and Hebrew, too, and end at the side where words begin.
    if (kind === 'words' || rtl) return { align: rtl ? 'r' : 'l', ...usual }
    // What ends a column is far enough from the words that begin the next one. All others end alike.
    const end = side + (isBeforeWords(column) ? (spare?.[column] ?? 0) : Math.min(...ofFigures) / 2)
    return { align: 'r', left: side, right: column === cols.length - 1 && inset < side ? inset : end }
  })
}

const plainly = (cell: string) => cell.replace(/[*`]/g, '').trim()

/** Beside nothing but figures, a column that mostly says something else tells of them, and isn't compared with them. */
function hasRemarks(columns: string[][]): boolean {
  const figuresIn = (cells: string[]) => cells.filter(cell => /\p{Nd}/u.test(cell) || isNothing.test(cell)).length
  const others = columns.filter(cells => figuresIn(cells) < cells.length)
  return others.length === 1 && others.every(cells => figuresIn(cells) < cells.length / 2)
}

/** The columns are things to compare where no name stands over what begins the rows, or where a row only ticks them. */
export function comparesColumns({ cols, rows, rtl }: ColumnsOfTable): boolean {
  const [first] = rows
  const names = namesColumn({ cols, rtl })
  const ticks = (cells: string[]) =>
    cells.some(cell => isTick.test(cell)) && cells.every(cell => isTick.test(cell) || isNothing.test(cell))
  const isTicked = rows.some(({ cells }) => ticks(cells.toSpliced(names, 1).map(plainly)))
  return cols.length > 2 && !!first?.header && (!first.cells[names]?.trim() || isTicked)
}

/** Most cells do, and none says more in words. Those that only say that there is nothing don't count. */
export function holdsAmounts(cells: string[]): boolean {
  const told = cells.filter(cell => !isNothing.test(cell))
  // Of offers that are ticked, a price below says no more than the ticks. And what begins and ends has no digits to compare.
  if (cells.some(cell => isTick.test(cell)) || 2 * told.filter(cell => isRange.test(cell)).length > told.length)
    return false
  // "24 panels, 2 authors" is a list of things, as "panels 24, authors 2" is.
  const things = told.flatMap(cell => thingCounted.exec(cell) ?? [])
  if (things.length > 1 && things.length === told.length && new Set(things).size === things.length) return false
  const units = told.map(cell => cell.replace(/[\p{Nd}.,’\s]/gu, ''))
  const isShared = (unit: string | undefined) => !!unit && units.filter(other => other === unit).length > 1
  const others = told.filter((cell, i) => !isAmount(cell, isShared(units[i])))
  // Beside prices, a short word says that there is none: "free".
  const isPriced = told.some(cell => /\p{Sc}/u.test(cell))
  // What comes twice is a value like the numbers: a room that has a name.
  if (!isPriced && new Set(others).size < others.length) return false
  const most = isPriced ? told.length / 2 : (told.length - 1) / 2
  return others.length <= most && others.every(cell => lettersIn(cell) <= 16)
}

/** What begins a cell before its number, unless it is a currency: "Panels 24", "CHF 24". */
const thingCounted = /^(?!\p{Lu}{1,3}\P{L})\p{L}[^\p{Nd}]+(?=\p{Nd})/u

const isTick = /^[✓✔☑✗✘●○◐]$/u

/** "3–5", "9:00–10:30", "4 to 12 kg", and the minutes of a timetable: "02 17 32" */
const isRange = /\p{Nd}(?: ?[–-] ?| (?:to|bis|à|a) )\p{Nd}|^\p{Nd}{1,2}(?:\s+\p{Nd}{1,2})+$/u

/** Or that there is none yet. */
const isYear = /^(?:(?:19|20)\d\d|[–—-])$/

/** "–", "n/a", "k. A." */
const isNothing = /^(?:[^\p{L}\p{N}]+|\p{L}\.?[/ ]?\p{L}\.?)$/u

/**
 * A number with its currency or unit: "$1,200", "18.6 Mio. €", "7.5年". Its unit is short, or that of other cells too. A
 * short word may stand before sums and shares, as in "from $1,200": elsewhere it says when or where, as in "after 3 days".
 * No date, no formula, and nothing that says more after a comma: "15 %, at most $900".
 */
function isAmount(cell: string, hasSharedUnit: boolean): boolean {
  const letters = lettersIn(cell)
  const isNumber =
    /^(?:[^\p{L}\p{Nd}]|[\p{L}\p{M}]{1,4}[.\p{Sc}]? ){0,3}\p{Nd}|^\p{L}{1,3}\$?\d+([.,’ \u00a0\u202f]\d|$)/u
  const isSaid = /^\p{L}[\p{Ll}\p{Lo} ]*\p{Nd}/u.test(cell) && /\d:\d|\d ?\p{L}/u.test(cell)
  const isSum = /[\p{Sc}%]|\p{Lu}{3}/u.test(cell)
  const isCounted = letters <= 8 || (hasSharedUnit && letters <= 20)
  const saysMore = /, \p{L}.*\p{Nd}/u.test(cell)
  return isNumber.test(cell) && isCounted && !isDate(cell) && !isFormula.test(cell) && !saysMore && (!isSaid || isSum)
}

/** "1 + (1 | g)", "2 + x", but not "$20 + VAT" */
const isFormula = /\p{Nd}.* [+|] (?:\(|\p{L}(?!\p{L}))/u

/** "May 2027", "5月20日", "3.6.2027", "12–14 April", "June 3" */
function isDate(cell: string): boolean {
  const month = /^\d{1,2}\b(?:.*\P{L})?(\p{L}{3,})\.?$|^(\p{L}{3,})\.? \d{1,2}\b/u.exec(cell)
  return (
    /(?<![\d.,])(?:19|20)\d\d(?:$|[年년])|\d ?[月월]|年[生级級度目]/.test(cell) ||
    /^\d{1,2}([./-])\d{1,2}\1(?:\d{2}|\d{4})?$/.test(cell) ||
    namesMonth(month?.[1] ?? month?.[2] ?? '')
  )
}

const lettersIn = (cell: string) => cell.replace(eastAsian, 'mm').match(/\p{L}/gu)?.length ?? 0

/** As wide as two Latin letters. */
const eastAsian = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/g
