import { ellipsize } from '../../../../shared/basics/values'
import type { Reckoner, SheetCells } from '../../../../shared/sheets/reckon'
import { cellsText, copiedFormula } from '../../../../shared/sheets/references'
import { onOneRow } from '../../../../shared/sheets/sheet-text'
import type { Scalar } from '../../../../shared/sheets/values'
import type { SheetWishes } from '../rules'
import type { Sheet } from '../workbook-file'
import { within } from './areas'

export const isTrue = (value: Scalar | undefined) =>
  typeof value !== 'object' && typeof value !== 'string' && Boolean(value)

/** For which rows each condition holds for now. */
export function notesOn({ rules }: SheetWishes, { name, xml }: Sheet, reckoner: Reckoner): string[] {
  const sheet = reckoner.sheets.find(sheet => sheet.name === name)
  return rules.flatMap(({ areas, condition, value }) => {
    const [area] = areas.map(area => within(area, xml))
    if (!condition || value !== undefined || !area || !sheet) return []
    const rows = Array.from({ length: area.bottom - area.top + 1 }, (_, i) => area.top + i)
    const met = rows.filter(row =>
      isTrue(reckoner.valueOf(copiedFormula(condition, 0, row - area.top), sheet, area.left, row)),
    )
    return ` \`${cellsText(area)} if ${condition}\` is true in ${rowsTold(met, rows.length, sheet)}.`
  })
}

const mostNamed = 5

/** "2 of 9 rows: Gas, Water": a model that has misread the sheet sees it here. */
export function rowsTold(rows: readonly number[], all: number, sheet: SheetCells): string {
  const names = rows.slice(0, mostNamed).map(row => {
    const own = Array.from({ length: sheet.columns }, (_, column) => sheet.at(column, row))
    const name = own.find(value => typeof value === 'string' && value.trim())
    return typeof name === 'string' ? ellipsize(onOneRow(name), 30) : `row ${row + 1}`
  })
  const more = rows.length > names.length ? ' …' : ''
  return `${rows.length} of ${all} rows${names.length > 0 ? `: ${names.join(', ')}${more}` : ''}`
}
