// How the cells of a table look, in previews and in PowerPoint alike.
import { contrast, mixColor } from './colors'
import type { TableElement } from './elements'
import { type FontTriple, leastPitch } from './fonts'
import type { TableLook, TableRule } from './house/table-look'
import { comparesColumns, holdChanges, holdsAmounts, namesColumn, sayWords } from './table-columns'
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
        ? fillOfPicked(usual, own, theme, !!isPicked && rows.some(row => row.isSum))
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
  const namesInk = own && hasCodes(table) === !!own.hasCodes ? own.names : undefined
  const ofColumn = own?.column ?? columnLikeRow(table, own, paper)
  const picked = ofColumn && pickedColumn(table, !!own?.column)
  const groundOfPicked = header ? ofColumn?.head : ofColumn?.fill
  const isStrong = !!isSum || (!!hi && !(own?.total && own.hasPlainTotal))
  // Where single cells are stressed, a row that is bold from end to end would hide which of its own are.
  const isNameStrong = !!hi && !isSum && !theme.table && hasSingleStressed(table)
  const cellAt = (column: number): TableCellLook => {
    const isName = column === namesColumn(table)
    const isPlain = isNameStrong && !isName
    const special = isName ? namesInk : column === ended ? own?.ends : undefined
    const ofSpecial = isTotal ? undefined : shown(special, fill)
    const ofRow = (isStrong || hi) && !isPlain ? ofPicked : undefined
    const inkOfPicked =
      column === picked && groundOfPicked
        ? header
          ? inkOnHead(groundOfPicked, theme)
          : shown(ofColumn?.ink, groundOfPicked)
        : undefined
    return {
      face: faceInTable(theme, own, !!header, isName),
      bold:
        !!theme.isAllBold ||
        (!!header && !own?.hasPlainHeads) ||
        (isStrong && !isPlain) ||
        column === picked ||
        (!header && !!own?.hasBoldNames && isName),
      color: inkOfPicked ?? (header ? shown(own?.onHead, fill) : (ofRow ?? ofSpecial ?? ink)),
      strong:
        header || hi || isSum || inkOfPicked || (isName && own?.hasBoldNames)
          ? undefined
          : (shown(own?.strong, fill) ?? ofSpecial ?? ink),
      left: column === 0 ? sides : between,
      right: column === cols.length - 1 ? sides : between,
      ...(picked !== undefined && besidePicked(column - picked, table, index, groundOfPicked, ofColumn?.frame)),
    }
  }
  const share = (header && own?.headShare) || 1
  const cells = cols.map((_, column) => cellAt(column))
  const corner = namesColumn(table)
  if (!header || !own?.hasBareCorner || words[corner]?.trim()) return { fill, above, below, share, cells }
  return {
    above,
    below,
    share,
    cells: cells.map((cell, i) => (i === corner ? cell : { ...cell, fill: cell.fill ?? fill })),
  }
}

/** The typeface of headings, where a house has it in its tables. */
export function faceInTable({ head }: DeckTheme, own: TableLook | undefined, isHead: boolean, isName: boolean) {
  const face = isHead ? own?.headFace : isName ? own?.nameFace : undefined
  return face && [head.latin, '+mj-lt'].includes(face) ? head : undefined
}

/** The only one in which most cells are stressed from end to end. Beside mere numbers, these are names. */
function pickedColumn(table: TableElement, isOfHouse: boolean): number | undefined {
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
  return stressed.length === 1 ? stressed[0] : isOfHouse ? table.picked : undefined
}

/** A house that picks out only rows, on a pale ground, would do so for a column, too. */
function columnLikeRow({ rows }: TableElement, own: TableLook | undefined, paper: string): TableLook['column'] {
  const { total, onTotal } = own ?? {}
  return total && contrast(total, paper) < 2 && !rows.some(({ isSum }) => isSum)
    ? { fill: total, ink: onTotal }
    : undefined
}

/** `after`: by how many columns. A frame is a line of its neighbours, too. */
function besidePicked(after: number, { rows }: TableElement, index: number, fill?: string, frame?: TableRule) {
  if (after !== 0) return frame && { ...(after === -1 && { right: frame }), ...(after === 1 && { left: frame }) }
  const ends = { ...(index === 0 && { above: frame }), ...(index === rows.length - 1 && { below: frame }) }
  return { fill, ...(frame && { left: frame, right: frame, ...ends }) }
}

function hasCodes(table: TableElement): boolean {
  return !sayWords(table.rows.flatMap(({ header, cells }) => (header ? [] : (cells[namesColumn(table)] ?? []))))
}

const isStressed = (cells: string[]) => cells.every(cell => /^(\*\*[^*]+\*\*)?$/.test(cell.trim()))

/** Some cells of a row are, and others aren't. */
const hasSingleStressed = ({ rows }: TableElement) =>
  rows.some(({ header, cells }) => !header && !isStressed(cells) && cells.some(cell => !!cell && isStressed([cell])))

const inkOnHead = (fill: string, { text }: DeckTheme) => (contrast(text, fill) >= 4.5 ? text : wordsOn(fill))

/** On a dark page, a house's white rows have its dark words, and on the page itself its tables may have others than the rest. */
function inkOn(fill: string | undefined, { table, bg }: DeckTheme): string | undefined {
  const { ink } = table ?? {}
  return ink && contrast(ink, fill ?? bg) >= 4.5 ? ink : undefined
}

/** A line over them and bold words set sums off, unless the house fills its own. */
const fillOfSum = (usual: string | undefined, own: TableLook | undefined) =>
  own?.total && !own.hasBareSums ? own.total : usual

/** Beside tables of a house's own, it is a stronger tone of their stripes, or a little darker than these. */
function fillOfPicked(
  usual: string | undefined,
  own: TableLook | undefined,
  { text, bg, surface }: DeckTheme,
  isBesideSums: boolean,
) {
  const { band, between, total, size, hasBoldTotal, column } = own ?? {}
  // So has a row what a house only has behind a column.
  if (!total && column && contrast(column.fill, bg) < 2) return column.fill
  if (total) return isBesideSums && !own?.hasBareSums ? strongerThan(total, bg) : total
  // A house that fills no rows doesn't do so for its sums either. Beside these, bold letters alone would pick out nothing.
  const isBare = hasBoldTotal || (!!size && !band && !between)
  if (isBare && !isBesideSums) return usual
  const [stripe = bg] = [band, between]
    .flatMap(fill => fill ?? [])
    .toSorted((one, another) => contrast(one, text) - contrast(another, text))
  const isToned = contrast(stripe, text) < contrast(bg, text)
  const stronger = isToned ? mixColor(stripe, bg, 1.7) : mixColor(text, stripe, 0.08)
  return stripe !== bg || (size && !isBare) ? stronger : surface
}

/** What a slide is about shows more than what its rows come to, which has a pale tone of the same colour. */
function strongerThan(fill: string, bg: string): string {
  const tones = [2, 3, 4, 5].map(times => mixColor(fill, bg, times))
  return contrast(fill, bg) < 1.25 ? (tones.find(tone => contrast(tone, bg) >= 1.25) ?? fill) : fill
}

/** That of an orange which houses write in on white, also on their grey stripes. */
const leastInk = 2.2

/** What ends them, if it is figures. Of things to compare, the last counts no more than others, unless they are times. */
function endsColumn(table: TableElement, own: TableLook | undefined): number | undefined {
  const { cols, rows, rtl } = table
  const last = rtl ? 0 : cols.length - 1
  if (comparesColumns(table) && !/\p{Nd}/u.test(rows[0]?.cells[last] ?? '')) return undefined
  const cells = rows.flatMap(({ header, cells }) => (header ? [] : (cells[last]?.replace(/[*`]/g, '').trim() ?? [])))
  const areAlike = !own?.hasChangesLast || holdChanges(cells)
  return cols.length > 2 && areAlike && holdsAmounts(cells) ? last : undefined
}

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
