import { type Area, lastColumn, lastRow } from '../../../../shared/sheets/formula'
import type { SheetXml } from '../sheet-xml'

/** Cells that get something of their own at most. What is wider goes as far as the table does. */
export const mostCells = 200_000

/** A cell, with places from 0. */
export interface Place {
  column: number
  row: number
}

/** As far as the sheet has cells, where whole rows or columns are meant. */
export function within(area: Area, { rows }: SheetXml): Area {
  const width = rows.reduce((most, { cells }) => cells.reduce((far, { column }) => Math.max(far, column), most), 0)
  const height = rows.reduce((most, { number }) => Math.max(most, number - 1), 0)
  return {
    ...area,
    right: area.right === lastColumn ? Math.max(area.left, width) : area.right,
    bottom: area.bottom === lastRow ? Math.max(area.top, height) : area.bottom,
  }
}

export function placesIn({ left, right, top, bottom }: Area): Place[] {
  const width = right - left + 1
  const count = Math.min(mostCells, width * (bottom - top + 1))
  return Array.from({ length: count }, (_, i) => ({ column: left + (i % width), row: top + Math.floor(i / width) }))
}

export const meets = (one: Area, other: Area) =>
  one.left <= other.right && one.right >= other.left && one.top <= other.bottom && one.bottom >= other.top

export const holds = (area: Area, { column, row }: Place) =>
  meets(area, { left: column, right: column, top: row, bottom: row })

/** What is left of a range without another one. */
export function outside(area: Area, other: Area): Area[] {
  if (!meets(area, other)) return [area]
  const [top, bottom] = [Math.max(area.top, other.top), Math.min(area.bottom, other.bottom)]
  return [
    { ...area, bottom: other.top - 1 },
    { ...area, top, bottom, right: other.left - 1 },
    { ...area, top, bottom, left: other.right + 1 },
    { ...area, top: other.bottom + 1 },
  ].filter(({ left, right, top, bottom }) => left <= right && top <= bottom)
}
