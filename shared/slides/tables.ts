// How the rows of a table look, in previews and in PowerPoint alike.
import { contrast } from './colors'
import type { TableElement } from './elements'
import { leastPitch } from './fonts'
import { type DeckTheme, toneOn } from './themes'

export interface TableRule {
  width: number
  color: string
}

export interface TableRowLook {
  fill?: string
  above?: TableRule
  below?: TableRule
  bold: boolean
  color: string
}

/** Rules above, under the header and at the bottom, and hairlines between rows: the table of a paper. */
export function tableRowLook({ rows }: TableElement, index: number, theme: DeckTheme): TableRowLook {
  const { header, hi: isPicked } = rows[index] ?? {}
  const accent = toneOn(theme.surface, theme.text, 4.5)(theme.accent)
  const edge = { width: 1.5, color: theme.text }
  const light = header ? { width: 1, color: theme.accent } : { width: 0.75, color: theme.line }
  return {
    ...(isPicked && { fill: theme.surface }),
    ...(index === 0 && { above: edge }),
    below: index === rows.length - 1 ? edge : light,
    bold: !!header || !!isPicked,
    color: isPicked && contrast(accent, theme.surface) >= 3 ? accent : theme.text,
  }
}

export const tableLine = ({ size }: TableElement, { body }: DeckTheme) =>
  Math.round(size * Math.max(1.38, leastPitch(body)))
