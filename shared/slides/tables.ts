// How the cells of a table look, in previews and in PowerPoint alike.
import { contrast, mixColor } from './colors'
import type { Align } from './deck'
import type { TableElement, TableRow } from './elements'
import { type FontTriple, leastPitch } from './fonts'
import type { TableLook, TableRule } from './house/table-look'
import { namesMonth } from './months'
import { accentOnSurface, type DeckTheme, wordsOn } from './themes'

export interface TableRowLook {
  fill?: string
  above?: TableRule
  below?: TableRule
  /** How large its letters are beside the table's usual ones. */
  share: number
  cells: TableCellLook[]
}

export interface TableCellLook {
  bold: boolean
  underline?: boolean
  /** Where it isn't that of the other words. */
  face?: FontTriple
  /** Where it isn't that of the other words. */
  color?: string
  /** That of stressed words, where it is another one. */
  strong?: string
  left?: TableRule
  right?: TableRule
  /** Where they aren't those of its row. */
  fill?: string
  above?: TableRule
  below?: TableRule
}

/**
 * Rules above, under the header and at the bottom, and hairlines between rows: the table of a paper. In a template with
 * tables of its own, the table is like those.
 */
export function tableRowLook(table: TableElement, index: number, theme: DeckTheme): TableRowLook {
  const { rows, cols } = table
  const { header, hi: isPicked, isSum, cells: words = [] } = rows[index] ?? {}
  const own = rows[0]?.header ? theme.table : undefined
  // A house that fills its sums does so for those that are stressed from end to end, too.
  const hi = isPicked || (!!own?.total && index > 2 && index === rows.length - 1 && isStressed(words))
  const usual = index % 2 === 0 ? own?.band : own?.between
  const fill = header
    ? own?.head
    : isSum && !(isPicked && !theme.table)
      ? fillOfSum(usual, own)
      : hi
        ? fillOfPicked(usual, own, theme)
        : usual
  const paper = theme.backings?.table?.at(-1)?.fill ?? theme.bg
  const shown = (color?: string, ground = paper) => (color && contrast(color, ground) >= leastInk ? color : undefined)
  // On a house's tint, its words stay as they are.
  const accent = theme.table || isSum ? undefined : accentOnSurface(theme)
  // Where all words are bold and no row is filled, only a colour picks one out.
  const ofTotal = own?.onTotal ?? (theme.isAllBold && !fill ? own?.onHead : undefined)
  const ofPicked = accent && contrast(accent, fill ?? paper) >= 3 ? accent : shown(ofTotal, fill)
  const { above, below: usualBelow, between, sides } = rulesAt(table, index, theme)
  const below = (!header && rows[index + 1]?.isSum && ruleOverSums(theme)) || usualBelow
  const ink = inkOn(fill, theme)
  // What is picked out among others keeps the colours of its columns.
  const isTotal = !!isSum || (!!hi && !isPicked)
  const ended = own?.ends && !header && !isTotal ? endsColumn(table, own) : undefined
  const picked = own?.column ? pickedColumn(table) : undefined
  const groundOfPicked = header ? own?.column?.head : own?.column?.fill
  const isStrong = !!isSum || (!!hi && !(own?.total && own.hasPlainTotal))
  // Where single cells are stressed, a row that is bold from end to end would hide which of its own are.
  const isNameStrong = !!hi && !isSum && !theme.table && hasSingleStressed(table)
  const cellAt = (column: number): TableCellLook => {
    const isName = column === namesColumn(table)
    const isPlain = isNameStrong && !isName
    const special = isName ? own?.names : column === ended ? own?.ends : undefined
    const ofColumn = isTotal ? undefined : shown(special, fill)
    const ofRow = (isStrong || hi) && !isPlain ? ofPicked : undefined
    const inkOfPicked =
      column === picked && groundOfPicked
        ? (shown(own?.column?.ink, groundOfPicked) ?? (header ? wordsOn(groundOfPicked) : undefined))
        : undefined
    return {
      ...(header && own?.hasUnderlinedHeads && { underline: true }),
      face: faceInTable(theme, own, !!header, isName),
      bold:
        !!theme.isAllBold ||
        (!!header && !own?.hasPlainHeads) ||
        (isStrong && !isPlain) ||
        column === picked ||
        (!header && !!own?.hasBoldNames && isName),
      color: inkOfPicked ?? (header ? shown(own?.onHead, fill) : (ofRow ?? ofColumn ?? ink)),
      strong:
        header || hi || isSum || inkOfPicked || (isName && own?.hasBoldNames)
          ? undefined
          : (shown(own?.strong, fill) ?? ofColumn ?? ink),
      left: column === 0 ? sides : between,
      right: column === cols.length - 1 ? sides : between,
      ...(picked !== undefined && besidePicked(column - picked, table, index, groundOfPicked, own?.column?.frame)),
    }
  }
  const share = (header && own?.headShare) || 1
  return { fill, above, below, share, cells: cols.map((_, column) => cellAt(column)) }
}

/** The typeface of headings, where a house has it in its tables. */
export function faceInTable({ head }: DeckTheme, own: TableLook | undefined, isHead: boolean, isName: boolean) {
  const face = isHead ? own?.headFace : isName ? own?.nameFace : undefined
  return face && [head.latin, '+mj-lt'].includes(face) ? head : undefined
}

/** The only one in which most cells are stressed from end to end. Beside mere numbers, these are names. */
function pickedColumn(table: TableElement): number | undefined {
  const rows = table.rows.filter(({ header }) => !header)
  if (rows.some(({ hi }) => hi)) return undefined
  const first = namesColumn(table)
  const areNumbered = rows.every(({ cells }) => /^\W*\d{0,2}\W*$/.test(cells[first] ?? ''))
  const names = areNumbered ? [first, first + (table.rtl ? -1 : 1)] : [first]
  const stressedIn = (column: number) =>
    rows.filter(({ cells }) => !!cells[column] && isStressed([cells[column]])).length
  const stressed = table.cols.flatMap((_, column) =>
    !names.includes(column) && rows.length > 2 && 3 * stressedIn(column) >= 2 * rows.length ? [column] : [],
  )
  return stressed.length === 1 ? stressed[0] : table.picked
}

/** `after`: by how many columns. A frame is a line of its neighbours, too. */
function besidePicked(after: number, { rows }: TableElement, index: number, fill?: string, frame?: TableRule) {
  if (after !== 0) return frame && { ...(after === -1 && { right: frame }), ...(after === 1 && { left: frame }) }
  const ends = { ...(index === 0 && { above: frame }), ...(index === rows.length - 1 && { below: frame }) }
  return { fill, ...(frame && { left: frame, right: frame, ...ends }) }
}

const isStressed = (cells: string[]) => cells.every(cell => /^(\*\*[^*]+\*\*)?$/.test(cell.trim()))

/** Some cells of a row are, and others aren't. */
const hasSingleStressed = ({ rows }: TableElement) =>
  rows.some(({ header, cells }) => !header && !isStressed(cells) && cells.some(cell => !!cell && isStressed([cell])))

/** On a dark page, a house's white rows have its dark words, and on the page itself its tables may have others than the rest. */
function inkOn(fill: string | undefined, { table, bg }: DeckTheme): string | undefined {
  const { ink } = table ?? {}
  return ink && contrast(ink, fill ?? bg) >= 4.5 ? ink : undefined
}

/** A line over them and bold words set sums off, unless the house fills its own. */
const fillOfSum = (usual: string | undefined, own: TableLook | undefined) =>
  own?.total && !own.hasBareSums ? own.total : usual

/** Beside tables of a house's own, it is a stronger tone of their stripes, or a little darker than these. */
function fillOfPicked(usual: string | undefined, own: TableLook | undefined, { text, bg, surface }: DeckTheme) {
  const { band, between, total, size, hasBoldTotal } = own ?? {}
  if (total) return total
  // A house that fills no rows doesn't do so for its sums either.
  if (hasBoldTotal || (size && !band && !between)) return usual
  const [stripe = bg] = [band, between]
    .flatMap(fill => fill ?? [])
    .toSorted((one, another) => contrast(one, text) - contrast(another, text))
  const isToned = contrast(stripe, text) < contrast(bg, text)
  const stronger = isToned ? mixColor(stripe, bg, 1.7) : mixColor(text, stripe, 0.08)
  return stripe !== bg || size ? stronger : surface
}

/** That of an orange which houses write in on white, also on their grey stripes. */
const leastInk = 2.2

/** What begins each row. */
const namesColumn = ({ cols, rtl }: Pick<TableElement, 'cols' | 'rtl'>) => (rtl ? cols.length - 1 : 0)

/** What ends them, if it is figures. Of things to compare, the last counts no more than others, unless they are times. */
function endsColumn(table: TableElement, own: TableLook | undefined): number | undefined {
  const { cols, rows, rtl } = table
  const last = rtl ? 0 : cols.length - 1
  if (comparesColumns(table) && !/\p{Nd}/u.test(rows[0]?.cells[last] ?? '')) return undefined
  const cells = rows.flatMap(({ header, cells }) => (header ? [] : (cells[last]?.replace(/[*`]/g, '').trim() ?? [])))
  const areAlike = !own?.hasChangesLast || holdChanges(cells)
  return cols.length > 2 && areAlike && holdsAmounts(cells) ? last : undefined
}

/** By how much each thing became more or less. */
export const holdChanges = (cells: string[]) =>
  cells.length > 0 && cells.every(cell => /^([+−–±-]\s?\p{Sc}?\d|0$)/u.test(cell))

function rulesAt(
  { rows }: TableElement,
  index: number,
  { table, rule, text, accent, line, isAllBold }: DeckTheme,
): Partial<Record<'above' | 'below' | 'between' | 'sides', TableRule>> {
  const [isFirst, isLast, isHead] = [index === 0, index === rows.length - 1, !!rows[index]?.header]
  const { lines, total, onTotal, onHead } = table ?? {}
  if (lines) {
    // Where all words are bold alike, sums have a line over them.
    const isBare = !!isAllBold && !lines.rows && !(total ?? onTotal ?? onHead)
    const isOverSum = isBare && index === rows.length - 2 && !isHead && !!rows.at(-1)?.hi
    if (isOverSum) return { below: { width: 1.5, color: text } }
    const below = isLast ? lines.below : isHead ? lines.underHead : lines.rows
    return { above: isFirst ? lines.above : undefined, below, between: lines.columns, sides: lines.sides }
  }
  const strong = (rows[0]?.header && table?.head) || rule
  const edge = { width: 1.5, color: strong ?? text }
  const between = isHead ? { width: 1, color: strong ?? accent } : { width: 0.75, color: line }
  return { above: isFirst ? edge : undefined, below: isLast ? edge : between }
}

/** As a house has it over its own, whose fill may be enough. */
function ruleOverSums({ table: own, text, rule }: DeckTheme): TableRule | undefined {
  const hasOwn = !!own?.lines?.rows && (own.hasBoldTotal || (!!own.total && !own.hasBareSums))
  const { underHead, rows } = own?.lines ?? {}
  // One like all the others would set off nothing.
  const ofHead = underHead?.color === rows?.color ? own?.head : underHead?.color
  const color = own?.lines ? ofHead : (own?.head ?? rule)
  return own?.lines?.overSums ?? (hasOwn ? undefined : { width: 1.25, color: color ?? own?.ink ?? text })
}

export const tableLine = ({ size }: TableElement, { body }: DeckTheme) =>
  Math.round(size * Math.max(1.38, leastPitch(body)))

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

type ColumnsOfTable = Pick<TableElement, 'cols' | 'spare' | 'rtl' | 'centred' | 'inset'> & {
  rows: Pick<TableRow, 'header' | 'cells'>[]
}

/** Words begin below each other, and short marks stand in the middle. So do amounts as a whole, which end below each other. */
export function columnLooks(table: ColumnsOfTable): ColumnLook[] {
  const { cols, spare, rows, rtl, centred, inset = side } = table
  const names = namesColumn(table)
  const cellsIn = (column: number) =>
    rows.flatMap(({ header, cells }) => (header ? [] : cells[column]?.replace(/[*`]/g, '').trim() || []))
  const own = cols.map((_, column) => {
    const cells = cellsIn(column)
    // The same everywhere is no amount to compare.
    const isSame = cells.length > 2 && new Set(cells).size === 1 && lettersIn(cells[0] ?? '') < 5
    if (column !== names && holdsAmounts(cells)) return isSame ? 'marks' : 'amounts'
    const length = cells.join('').replace(eastAsian, 'mm').length / cells.length
    return column === names || length > 3.5 ? 'words' : 'marks'
  })
  // What is compared stands alike, also where one of several offers says more in words.
  const isMixed =
    comparesColumns(table) &&
    new Set(own.toSpliced(names, 1)).size > 1 &&
    !hasRemarks(cols.map((_, column) => cellsIn(column)).toSpliced(names, 1))
  const isShort = rows.every(({ cells }) => cells.toSpliced(names, 1).every(cell => cell.length <= longestCentred))
  const columns = own.map((kind, column) => (isMixed && column !== names ? (isShort ? 'marks' : 'words') : kind))
  return columns.map((kind, column): ColumnLook => {
    const usual = { left: column === 0 ? inset : side, right: column === cols.length - 1 ? inset : side }
    const said = rows.map(({ cells }) => cells[column]?.length ?? 0)
    const isCentred =
      centred === 'all' || (centred === 'besideNames' && column !== names && Math.max(...said) <= longestCentred)
    if (kind === 'marks' || isCentred || (kind === 'amounts' && centred)) return { align: 'c', left: side, right: side }
    // Numbers run rightwards in Arabic and Hebrew, too, and end at the side where words begin.
    if (kind === 'words' || rtl) return { align: rtl ? 'r' : 'l', ...usual }
    // What ends a column is far enough from the words that begin the next one.
    const isBeforeWords = columns[column + 1] === 'words'
    const end = side + (spare?.[column] ?? 0) / (isBeforeWords ? 1 : 2)
    return { align: 'r', left: side, right: column === cols.length - 1 && inset < side ? inset : end }
  })
}

/** Beside nothing but figures, a column that mostly says something else tells of them, and isn't compared with them. */
function hasRemarks(columns: string[][]): boolean {
  const figuresIn = (cells: string[]) => cells.filter(cell => /\p{Nd}/u.test(cell) || isNothing.test(cell)).length
  const others = columns.filter(cells => figuresIn(cells) < cells.length)
  return others.length === 1 && others.every(cells => figuresIn(cells) < cells.length / 2)
}

/** Where no name stands over what begins the rows, the columns are things to compare. */
export function comparesColumns({ cols, rows: [first], rtl }: ColumnsOfTable): boolean {
  return cols.length > 2 && !!first?.header && !first.cells[namesColumn({ cols, rtl })]?.trim()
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

/** "3–5", "9:00–10:30" */
const isRange = /\p{Nd} ?[–-] ?\p{Nd}/u

/** "–", "n/a", "k. A." */
const isNothing = /^(?:[^\p{L}\p{N}]+|\p{L}\.?[/ ]?\p{L}\.?)$/u

/**
 * A number with its currency or unit: "$1,200", "18.6 Mio. €", "7.5年". Its unit is short, or that of other cells too. A
 * short word may stand before sums and shares, as in "from $1,200": elsewhere it says when or where, as in "after 3 days".
 * No date.
 */
function isAmount(cell: string, hasSharedUnit: boolean): boolean {
  const letters = lettersIn(cell)
  const isNumber =
    /^(?:[^\p{L}\p{Nd}]|[\p{L}\p{M}]{1,4}[.\p{Sc}]? ){0,3}\p{Nd}|^\p{L}{1,3}\$?\d+([.,’ \u00a0\u202f]\d|$)/u
  const isSaid = /^\p{L}[\p{Ll}\p{Lo} ]*\p{Nd}/u.test(cell) && /\d:\d|\d ?\p{L}/u.test(cell)
  const isSum = /[\p{Sc}%]|\p{Lu}{3}/u.test(cell)
  const isCounted = letters <= 8 || (hasSharedUnit && letters <= 20)
  return isNumber.test(cell) && isCounted && !isDate(cell) && (!isSaid || isSum)
}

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
