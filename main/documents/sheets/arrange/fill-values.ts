import { type Area, columnName, lastRow } from '../../../../shared/sheets/formula'
import { cellsText, copiedFormula, rangesIn } from '../../../../shared/sheets/references'
import { CellError, type Scalar } from '../../../../shared/sheets/values'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { addCell, joinDates } from '../cells/new-cell'
import { writeCell, writeResult } from '../cells/written-cell'
import { formulaOf } from '../formulas/cell-formulas'
import { renewResults } from '../formulas/results'
import type { SheetRule, SheetWishes } from '../rules'
import { type Cell, setStyle, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { holds, meets, mostCells, type Place, placesIn, within } from './areas'
import { placesMet, rowsTold } from './conditions'

/** Writes the values that rules give to whole ranges, where their conditions are true. Answers their cells. */
export function fillValues(sheet: Sheet, { rules }: SheetWishes, book: WorkbookFile): Set<Cell> {
  const changed = new Set<Cell>()
  for (const rule of rules) {
    const { condition, value, look } = rule
    if (value === undefined) continue
    for (const { column, row, text, result } of contentsOf(value, rule, sheet, book)) {
      const target = sheet.xml.rowAt(row + 1)
      const cell = target.cells.find(cell => cell.column === column) ?? addCell(column, target, sheet, book)
      joinDates(cell, target, text, sheet, book)
      writeCell(cell, target, text, sheet, book)
      if (result !== undefined) writeResult(cell, result) // which looks like that of its formula
      if (condition && Object.keys(look).length > 0) setStyle(cell, book.styles.with(styleOf(cell), look))
      changed.add(cell)
    }
  }
  return changed
}

interface Content extends Place {
  text: string
  /** Of a formula that can't stay in the cell, as it needs what was there. */
  result?: Scalar
}

/**
 * What a rule puts into which cells, worked out before the first of them changes. "10 % on all prices" names the very cells
 * that it is to change: no program can reckon that there, so it is done here, with what stands in them.
 */
function contentsOf(value: string, { areas, condition }: SheetRule, sheet: Sheet, book: WorkbookFile): Content[] {
  const formula = value.startsWith('=') ? value.slice(1) : ''
  const bounded = areas.map(area => belowTitles(within(area, sheet.xml), area, formula))
  const places = bounded.flatMap(placesIn).slice(0, mostCells)
  const [{ left, top } = { left: 0, top: 0 }] = bounded
  const copied = (formula: string, { column, row }: Place) => copiedFormula(formula, column - left, row - top)
  const contentAt = (place: Place) => ({ ...place, text: formula ? `=${copied(formula, place)}` : value })
  // What is copied speaks of its own cell everywhere or nowhere, but for a "$".
  const needsItself = places
    .slice(0, formula.includes('$') ? undefined : 1)
    .some(place => speaksOf(copied(formula, place), sheet, area => holds(area, place)))
  if (!needsItself && !condition) return places.map(contentAt)

  const reckoner = renewResults(book, [])
  const view = reckoner.sheets.find(({ name }) => name === sheet.name)
  if (!view) return []
  const resultOf = (text: string, place: Place) => reckoner.valueOf(copied(text, place), view, place.column, place.row)
  const met = condition ? placesMet(condition, places, view, reckoner) : places
  if (condition) {
    const cells = bounded.map(cellsText).join(', ')
    book.notes.push(` ${cells} changed where \`${condition}\` was true: ${rowsTold(met, places, view)}.`)
  }
  if (!needsItself) return met.map(contentAt)

  const following = formulasOn(bounded, sheet)
  return met.flatMap(place => {
    const cell = sheet.xml.rowAt(place.row + 1).cells.find(({ column }) => column === place.column)
    if (cell && following.has(cell)) return []
    const result = resultOf(formula, place)
    if (result === undefined || result instanceof CellError) {
      const name = `${columnName(place.column)}${place.row + 1}`
      throw new ToolInputError(translate('{0}：公式用到了自己的格子，算不出来', name))
    }
    return cell?.inner || result ? { ...contentAt(place), result } : []
  })
}

/** A formula for a whole column is written for the first row of its list: `=E4*2` is no matter of the titles above row 4. */
function belowTitles(bounded: Area, { top, bottom }: Area, formula: string): Area {
  if (top > 0 || bottom < lastRow) return bounded
  const rowsIn = (formula: string) => rangesIn(formula).map(({ sheet, top }) => (sheet === undefined ? top : 0))
  const below = rowsIn(copiedFormula(formula, 0, 1))
  const moving = rowsIn(formula).filter((row, i) => row !== below[i])
  return { ...bounded, top: Math.min(bounded.bottom, Math.max(0, ...moving)) }
}

/** Cells such as a sum of what changes, which follows by itself. */
function formulasOn(changed: readonly Area[], sheet: Sheet): Set<Cell> {
  const isChanged = (area: Area) => changed.some(one => meets(area, one))
  const cells = sheet.xml.rows.flatMap(({ cells }) => cells)
  return new Set(cells.filter(cell => speaksOf(formulaOf(cell)?.text ?? '', sheet, isChanged)))
}

/** Whether a formula on the sheet needs cells there that are meant. */
function speaksOf(formula: string, { name }: Sheet, isMeant: (area: Area) => boolean): boolean {
  return rangesIn(formula).some(area => (area.sheet ?? name).toLowerCase() === name.toLowerCase() && isMeant(area))
}
