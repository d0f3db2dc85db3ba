// How words stand in the columns of a table, in previews and in PowerPoint alike.
import type { Align } from './deck'
import type { TableElement, TableRow } from './elements'

export interface ColumnLook {
  align: Align
  /** What is left free at its sides. */
  left: number
  right: number
}

type ColumnsOfTable = Pick<TableElement, 'cols' | 'rtl' | 'side' | 'inset'> & {
  rows: Pick<TableRow, 'header' | 'cells'>[]
}

/** Figures end below each other, signs stand in the middle, and all else begins below each other. */
export function columnLooks({ cols, rows, rtl, side = 10, inset = 10 }: ColumnsOfTable): ColumnLook[] {
  const last = cols.length - 1
  const near = Math.min(10, side)
  const begins = rtl ? 'r' : 'l'
  function alignOf(column: number): Align {
    if (column === (rtl ? last : 0)) return begins
    const cells = rows.flatMap(row => (row.header ? [] : (row.cells[column] ?? '').replace(/[*`]/g, '').trim() || []))
    // Numbers run rightwards in Arabic and Hebrew, too.
    const told = cells.filter(cell => /[\p{L}\p{Nd}]/u.test(cell))
    if (2 * told.filter(cell => figure.test(cell)).length > told.length) return 'r'
    return told.length > 0 ? begins : 'c'
  }
  return cols.map((_, column) => {
    const align = alignOf(column)
    const left = column === 0 ? inset : align === 'l' ? side : near
    return { align, left, right: column === last ? inset : align === 'r' ? side : near }
  })
}

/** One number with at most a word behind it: "$1,200", "18.6 Mio. €", "84 %", "7.5年", "0.3 million" */
const figure = /^[^\p{L}\p{Nd}]*(\p{Lu}{3} )?\p{Nd}[\p{Nd}.,’\s]*[^\p{L}\p{Nd}]*\p{L}*[^\p{L}\p{Nd}]*$/u
