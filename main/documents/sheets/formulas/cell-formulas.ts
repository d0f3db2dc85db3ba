import { escapeXml } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { type Area, areaOf } from '../../../../shared/sheets/formula'
import { copiedFormula } from '../../../../shared/sheets/references'
import { holds } from '../arrange/areas'
import type { Cell, Row } from '../sheet-xml'

export interface CellFormula {
  text: string
  /** The range that a formula through whole ranges fills. */
  array?: string
}

const element = /<f\b([^>]*?)(?:\/>|>([^<]*)<\/f>)/

export function formulaOf({ inner }: Cell): CellFormula | undefined {
  const [, attributes = '', written = ''] = element.exec(inner) ?? []
  const array = attributeOf(attributes, 't') === 'array' ? attributeOf(attributes, 'ref') : undefined
  return written ? { text: decodeEntities(written), ...(array && { array }) } : undefined
}

export const formulaXml = ({ text, array }: CellFormula) =>
  `<f${array ? ` t="array" ref="${array}"` : ''}>${escapeXml(text)}</f>`

/** The same formula in other words: its result stays. */
export function rewordFormula(cell: Cell, formula: CellFormula): void {
  cell.inner = cell.inner.replace(element, () => formulaXml(formula))
}

/**
 * Where a column reckons alike, a file may say how in its first cell alone, and that may change or go. So each cell gets
 * its own formula. A formula that fills several cells
 * can't be split: they hold on to the first.
 */
export function spellOutFormulas(rows: readonly Row[]): void {
  const shared = new Map<string, { text: string; column: number; row: number }>()
  const arrays: { area: Area; first: Cell }[] = []
  for (const { number: row, cells } of rows) {
    for (const cell of cells) {
      const { column } = cell
      const { text, array } = formulaOf(cell) ?? {}
      if (array?.includes(':')) arrays.push({ area: areaOf(array), first: cell })
      const around = arrays.find(({ area }) => holds(area, { column, row: row - 1 }))
      if (around) cell.filledBy = around.first
      const [, attributes = ''] = element.exec(cell.inner) ?? []
      if (attributeOf(attributes, 't') !== 'shared') continue
      const group = attributeOf(attributes, 'si') ?? ''
      if (text) shared.set(group, { text, column, row })
      const first = shared.get(group)
      if (first) rewordFormula(cell, { text: copiedFormula(first.text, column - first.column, row - first.row) })
    }
  }
}
