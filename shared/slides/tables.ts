// How the cells of a table look, in previews and in PowerPoint alike.
import type { Align } from './deck'
import type { TableElement } from './elements'
import { leastPitch } from './fonts'
import { accentOnSurface, type DeckTheme } from './themes'

export interface TableRule {
  width: number
  color: string
}

export interface TableRowLook {
  bold: boolean
  /** Where it isn't that of the other words. */
  color?: string
  fill?: string
  above?: TableRule
  below: TableRule
}

/**
 * Rules above, under the header and at the bottom, and hairlines between rows: the table of a paper. In a template whose
 * own tables have a coloured header, the table is like those.
 */
export function tableRowLook({ rows }: TableElement, index: number, theme: DeckTheme): TableRowLook {
  const { header, hi } = rows[index] ?? {}
  const own = rows[0]?.header ? theme.table : undefined
  const edge = { width: 1.5, color: own?.head ?? theme.text }
  const isBand = !!own?.band && index % 2 === 0 && !rows.some(row => row.hi)
  const between = header ? { width: 1, color: own?.head ?? theme.accent } : { width: 0.75, color: theme.line }
  return {
    bold: !!header || !!hi,
    color: header ? own?.onHead : hi ? accentOnSurface(theme) : undefined,
    fill: header ? own?.head : hi ? theme.surface : isBand ? own?.band : undefined,
    above: index === 0 ? edge : undefined,
    below: index === rows.length - 1 ? edge : between,
  }
}

export const tableLine = ({ size }: TableElement, { body }: DeckTheme) =>
  Math.round(size * Math.max(1.38, leastPitch(body)))

/** Words begin below each other, numbers and short marks stand in the middle of their column. */
export function columnAligns({ cols, rows, rtl }: TableElement): Align[] {
  const start = rtl ? 'r' : 'l'
  const names = rtl ? cols.length - 1 : 0
  return cols.map((_, column) => {
    const cells = rows.flatMap(({ header, cells }) => (header ? [] : cells[column]?.replace(/[*`]/g, '') || []))
    const words = cells.filter(cell => !/\p{Nd}/u.test(cell))
    const length = words.join('').replace(eastAsian, 'mm').length / words.length
    return column === names || (words.length > cells.length / 2 && length > 3.5) ? start : 'c'
  })
}

/** As wide as two Latin letters. */
const eastAsian = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/g
