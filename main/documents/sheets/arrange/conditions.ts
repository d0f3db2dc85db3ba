/*
 * Tells in words where the conditions of rules hold. `placesMet` reckons a condition anew for each
 * place, and `rowsTold` turns the places into a count of rows with a few names. `notesOn` joins
 * both for rules that have a condition but no value.
 */
import { ellipsize } from '../../../../shared/basics/values'
import type { Reckoner, SheetCells } from '../../../../shared/sheets/reckon'
import { cellsText, copiedFormula } from '../../../../shared/sheets/references'
import { onOneRow } from '../../../../shared/sheets/sheet-text'
import type { Scalar } from '../../../../shared/sheets/values'
import type { SheetWishes } from '../rules'
import type { Sheet } from '../workbook-file'
import { mostCells, type Place, placesIn, within } from './areas'

/**
 * Numbers other than 0 count as true. Texts and errors don't, nor does a missing result.
 */
const isTrue = (value: Scalar | undefined) => typeof value !== 'object' && typeof value !== 'string' && Boolean(value)

/** For which rows each condition holds for now. */
export function notesOn({ rules }: SheetWishes, { name, xml }: Sheet, reckoner: Reckoner): string[] {
  const sheet = reckoner.sheets.find(sheet => sheet.name === name)
  return rules.flatMap(({ areas, condition, value }) => {
    if (!condition || value !== undefined || !sheet) return []
    const bounded = areas.map(area => within(area, xml))
    const places = bounded.flatMap(placesIn).slice(0, mostCells)
    const met = placesMet(condition, places, sheet, reckoner)
    return ` \`${bounded.map(cellsText).join(', ')} if ${condition}\` is true in ${rowsTold(met, places, sheet)}.`
  })
}

/** The condition speaks of the first place. */
export function placesMet(condition: string, places: readonly Place[], sheet: SheetCells, reckoner: Reckoner): Place[] {
  const [first] = places
  return places.filter(({ column, row }) => {
    // Moves the condition as copying a cell would: `$C2>5`, written for A2, becomes `$C4>5` at B4.
    const own = first && copiedFormula(condition, column - first.column, row - first.row)
    return own && isTrue(reckoner.valueOf(own, sheet, column, row))
  })
}

const mostNamed = 5

/** "2 of 9 rows: Gas, Water": a model that has misread the sheet sees it here. */
export function rowsTold(met: readonly Place[], places: readonly Place[], sheet: SheetCells): string {
  // Several cells of a row count once. Both numbers cover just the places handed in, which callers
  // may have cut at `mostCells`.
  const [rows = [], all = []] = [met, places].map(places => [...new Set(places.map(({ row }) => row))])
  const names = rows.slice(0, mostNamed).map(row => nameOfRow(row, sheet))
  const more = rows.length > names.length ? ' …' : ''
  return `${rows.length} of ${all.length} rows${names.length > 0 ? `: ${names.join(', ')}${more}` : ''}`
}

export function nameOfRow(row: number, sheet: SheetCells): string {
  const own = Array.from({ length: sheet.columns }, (_, column) => sheet.at(column, row))
  // The first text from the left, even outside the areas of the rule; blank ones are passed over.
  const name = own.find(value => typeof value === 'string' && value.trim())
  return typeof name === 'string' ? ellipsize(onOneRow(name), 30) : `row ${row + 1}`
}
