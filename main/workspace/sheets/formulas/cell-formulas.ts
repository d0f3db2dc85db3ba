/*
 * Finds the `<f>` element in each cell's XML and maps the cell to its formula text, with the range
 * of an array formula.
 */
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { copiedFormula } from '../../../../shared/sheets/references'
import type { Cell, Row } from '../sheet-xml'

export interface CellFormula {
  text: string
  /** The range that a formula through whole ranges fills. */
  array?: string
}

/** Where a column reckons alike, only its first cell says how. */
export function formulasIn(rows: readonly Row[]): Map<Cell, CellFormula> {
  const formulas = new Map<Cell, CellFormula>()
  const first = new Map<string, { text: string; column: number; row: number }>()
  for (const { number: row, cells } of rows) {
    for (const cell of cells) {
      const [, attributes = '', written = ''] = /<f\b([^>]*?)(?:\/>|>([^<]*)<\/f>)/.exec(cell.inner) ?? []
      const text = decodeEntities(written)
      const group = attributeOf(attributes, 'si') ?? ''
      const shared = first.get(group)
      const array = attributeOf(attributes, 't') === 'array' ? attributeOf(attributes, 'ref') : undefined
      if (text) formulas.set(cell, { text, ...(array && { array }) })
      else if (shared)
        formulas.set(cell, { text: copiedFormula(shared.text, cell.column - shared.column, row - shared.row) })
      // Cells without text copy the latest text under their `si`: text in D2 reaches D5 moved by 0
      // columns and 3 rows. The check on `group` matters, since a plain formula kept under ''
      // would be copied into every later cell that has no formula.
      if (text && group) first.set(group, { text, column: cell.column, row })
    }
  }
  return formulas
}
