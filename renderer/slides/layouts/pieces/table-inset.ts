import type { SlideElement, TableElement } from '../../../../shared/slides/elements'
import { tableRowLook } from '../../../../shared/slides/tables'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { liesInside } from './geometry'

/** The words of a table stand flush with its lines, the title and the note. Only on a fill they keep off its edges. */
export function insetOf(table: TableElement, theme: DeckTheme, els: SlideElement[]): number | undefined {
  const rows = table.rows.map((_, i) => tableRowLook(table, i, theme))
  const isFilled = rows.some(({ fill }) => !!fill)
  const isOnEdge = els.some(
    one => one.t === 'rect' && !!one.fill && liesInside(table, one, 4) && Math.abs(one.x - table.x) < 8,
  )
  return isFilled || isOnEdge ? undefined : 0
}
