/*
 * Finds the formulas whose results may be stale after some cells have changed. The ranges that
 * each formula reads are gathered first, then the search goes from the changed cells to the
 * formulas that read them, and on from those, until nothing new turns up. Where a formula can't be
 * followed, it counts as reading everything, so the answer may hold too many cells.
 */
import { type Area, areaOf, lastColumn, lastRow, piecesOf } from '../../../../shared/sheets/formula'
import type { Cell } from '../sheet-xml'
import type { Sheet } from '../workbook-file'
import type { CellFormula } from './cell-formulas'

/** A changed cell, with places from 0. */
export interface Spot {
  sheet: string
  column: number
  row: number
}

/**
 * The sheet is put in lower case, as Excel doesn't tell names apart by case. The space keeps
 * column 1, row 12 apart from column 11, row 2.
 */
export const keyOf = ({ sheet, column, row }: Spot) => `${sheet.toLowerCase()}!${column} ${row}`

/** More comparisons take too long: then all may be stale. */
const mostCompared = 5_000_000

/** What hangs on changed cells, with those themselves. */
export function dependentsOf(
  changed: readonly Spot[],
  formulas: ReadonlyMap<Sheet, Map<Cell, CellFormula>>,
  names: ReadonlyMap<string, string>,
): Set<string> {
  const all: Spot[] = []
  // References to a single cell are looked up by key. Only real ranges, and those across several
  // sheets, have to be gone through one by one.
  const byCell = new Map<string, Spot[]>()
  const byRange: { area: Area; spot: Spot }[] = []
  for (const [{ name, xml }, own] of formulas) {
    for (const { number, cells } of xml.rows) {
      for (const cell of cells) {
        const formula = own.get(cell)
        if (!formula) continue
        const spot = { sheet: name, column: cell.column, row: number - 1 }
        all.push(spot)
        for (const area of areasIn(formula.text, name, names)) {
          const { sheet, left: column, top: row } = area
          if (sheet === undefined || column !== area.right || row !== area.bottom) byRange.push({ area, spot })
          else {
            const key = keyOf({ sheet, column, row })
            const spots = byCell.get(key)
            if (spots) spots.push(spot)
            else byCell.set(key, [spot])
          }
        }
      }
    }
  }
  const found = new Set(changed.map(keyOf))
  const waiting = [...changed]
  let left = mostCompared
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { column, row } = next
    const sheet = next.sheet.toLowerCase()
    const isHit = ({ area }: { area: Area }) =>
      column >= area.left &&
      column <= area.right &&
      row >= area.top &&
      row <= area.bottom &&
      (area.sheet ?? sheet) === sheet
    // Each cell taken up costs one comparison per range: with 1,000 ranges, the 5,001st cell goes
    // over the limit and every formula is returned.
    left -= byRange.length
    if (left < 0) return new Set([...found, ...all.map(keyOf)])
    for (const spot of [...(byCell.get(keyOf(next)) ?? []), ...byRange.filter(isHit).map(({ spot }) => spot)]) {
      const key = keyOf(spot)
      // A cell waits only once, so formulas that refer to each other in a circle come to an end.
      if (!found.has(key)) waiting.push(spot)
      found.add(key)
    }
  }
  return found
}

const anywhere: Area = { left: 0, top: 0, right: lastColumn, bottom: lastRow }

/** A formula that we can't read, or that makes up its ranges itself, may hang on any cell. */
export function areasIn(formula: string, own: string, names: ReadonlyMap<string, string>, depth = 0): Area[] {
  const pieces = piecesOf(formula)
  // The depth also stops names whose meanings lead back to themselves.
  if (!pieces || /\b(?:OFFSET|INDIRECT)\(/i.test(formula) || depth > 5) return [anywhere]
  return pieces.flatMap(piece => {
    if (piece.kind === 'other') return anywhere
    if (piece.kind === 'area') {
      const { sheet = own, cells } = piece
      return { ...areaOf(cells), ...(!/^[^[]*:/.test(sheet) && { sheet: sheet.toLowerCase() }) } // of "Jan:Dec", on each
    }
    const meaning = piece.kind === 'name' && names.get(piece.text.toLowerCase())
    return meaning ? areasIn(meaning, own, names, depth + 1) : []
  })
}
