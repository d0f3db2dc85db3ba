// How the cells of a table look, in previews and in PowerPoint alike.
import { contrast } from './colors'
import type { TableElement } from './elements'
import { leastPitch } from './fonts'
import { namesColumn } from './table-columns'
import { accentOnSurface, type DeckTheme } from './themes'

export interface TableRule {
  width: number
  color: string
}

export interface TableRowLook {
  fill?: string
  above?: TableRule
  below?: TableRule
  cells: TableCellLook[]
}

export interface TableCellLook {
  bold: boolean
  /** Where it isn't that of the other words. */
  color?: string
}

/** Rules above, under the header and at the bottom, and hairlines between rows: the table of a paper. */
export function tableRowLook(table: TableElement, index: number, theme: DeckTheme): TableRowLook {
  const { rows, cols } = table
  const { header, hi: isPicked, isSum } = rows[index] ?? {}
  const fill = isPicked ? theme.surface : undefined
  const accent = isPicked && !isSum ? accentOnSurface(theme) : undefined
  // Where single cells are stressed, a row that is bold from end to end would hide which of its own are.
  const isNameAlone = !!isPicked && !isSum && hasSingleStressed(table)
  const cells = cols.map((_, column) => {
    const isPlain = isNameAlone && column !== namesColumn(table)
    return {
      bold: !!header || ((!!isSum || !!isPicked) && !isPlain),
      color: accent && !isPlain && contrast(accent, fill ?? theme.bg) >= 3 ? accent : undefined,
    }
  })
  return { fill, ...rulesAt(table, index, theme), cells }
}

const isStressed = (cell: string) => /^(\*\*[^*]+\*\*)?$/.test(cell.trim())

/** Some cells of a row are, and others aren't. */
const hasSingleStressed = ({ rows }: TableElement) =>
  rows.some(
    ({ header, cells }) => !header && !cells.every(isStressed) && cells.some(cell => !!cell && isStressed(cell)),
  )

function rulesAt(
  { rows }: TableElement,
  index: number,
  { text, accent, line }: DeckTheme,
): Pick<TableRowLook, 'above' | 'below'> {
  const edge = { width: 1.5, color: text }
  const [row, next] = rows.slice(index)
  const above = index === 0 ? edge : undefined
  if (!next) return { above, below: edge }
  if (row?.header) return { above, below: { width: 1, color: accent } }
  return { above, below: next.isSum ? { width: 1.25, color: text } : { width: 0.75, color: line } }
}

export const tableLine = ({ size }: TableElement, { body }: DeckTheme) =>
  Math.round(size * Math.max(1.38, leastPitch(body)))
