/*
 * Brings the results kept in a workbook's cells in line with changed places. renewResults rewrites
 * table references as plain ranges, collects the places that hang on a change or have no usable
 * result, and lets a Reckoner work them out from one view per sheet; the results go back into the
 * same Cell objects. The views read the cells before a result is stored, so they have to be built
 * first. formulasAbout and refuseLostSheets look through the same formulas but change nothing.
 */
import { escapeXml } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { type Area, areaOf, piecesOf } from '../../../../shared/sheets/formula'
import { type FormulaCell, Reckoner, type SheetCells, sumsPart } from '../../../../shared/sheets/reckon'
import { CellError, type Scalar, truthText } from '../../../../shared/sheets/values'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { type Cell, setType, storedText } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { type CellFormula, formulaOf } from './cell-formulas'
import { areasIn, dependentsOf, keyOf, type Spot } from './dependents'
import { withoutTableNames } from './table-names'

/**
 * Phones, previews and the model see only the results that are in the file. Those that hang on changed cells and that we
 * can't find are taken out: better none than an old one.
 */
export function renewResults(book: WorkbookFile, changed: readonly Spot[]): Reckoner {
  const formulas = new Map(book.sheets.map(sheet => [sheet, plainFormulas(sheet, book)]))
  const names = plainNames(book)
  // Cells without a usable result count as changed too, so formulas that build on them are renewed
  // with them.
  const stale = dependentsOf([...changed, ...withoutResult(formulas, book)], formulas, names)
  const views = new Map(book.sheets.map(sheet => [sheet, viewOf(sheet, book, formulas.get(sheet) ?? new Map(), stale)]))
  const reckoner = new Reckoner([...views.values()], names)
  for (const [sheet, view] of views) {
    for (const row of sheet.xml.rows) {
      for (const cell of row.cells) {
        const place = { sheet: sheet.name, column: cell.column, row: row.number - 1 }
        if (!formulas.get(sheet)?.has(cell) || !stale.has(keyOf(place))) continue
        // In a workbook that counts its dates from 1904 nothing is reckoned: undefined makes store
        // take the old result out.
        store(cell, book.since1904 ? undefined : reckoner.resultAt(view, place.column, place.row))
      }
    }
  }
  return reckoner
}

/** Formulas that speak of such cells of a sheet, be it by a name or as a part of a whole column. */
export function formulasAbout(book: WorkbookFile, { name }: Sheet, isAmong: (area: Area) => boolean): Set<Cell> {
  const names = plainNames(book)
  const isMeant = (area: Area) => (area.sheet ?? name).toLowerCase() === name.toLowerCase() && isAmong(area)
  const found = book.sheets.flatMap(sheet =>
    [...plainFormulas(sheet, book)].flatMap(([cell, { text }]) =>
      areasIn(text, sheet.name, names).some(isMeant) ? cell : [],
    ),
  )
  return new Set(found)
}

const plainNames = ({ names, tables }: WorkbookFile) =>
  new Map([...names].map(([name, text]) => [name, withoutTableNames(text, 0, tables)]))

/** Excel takes a file for a damaged one where a formula names a sheet that isn't there. `cells`: those that were written. */
export function refuseLostSheets({ sheets }: WorkbookFile, cells: Iterable<Cell>): void {
  const known = sheets.map(({ name }) => name.toLowerCase())
  for (const { inner } of cells) {
    const [, formula = ''] = /<f\b[^>]*>([^<]*)/.exec(inner) ?? []
    const pieces = formula.includes('!') ? piecesOf(decodeEntities(formula)) : null
    const named = pieces?.flatMap(piece => ('sheet' in piece && piece.sheet?.split(':')) || []) // "Jan:Dec" are several
    // With the sheets Jan and Feb, SUM(Jan:Dec!A1) gives the names Jan and Dec, and Dec is the
    // lost one. A name with "[" points into another workbook, which this list doesn't cover.
    const lost = named?.find(name => !name.includes('[') && !known.includes(name.toLowerCase()))
    if (lost === undefined) continue
    const names = sheets.map(({ name }) => name).join(translate('、'))
    throw new ToolInputError(translate('公式里的工作表 {0} 不存在。有：{1}', lost, names))
  }
}

/** Many programs leave the results to Excel, and some write 0 until then. */
function withoutResult(formulas: ReadonlyMap<Sheet, Map<Cell, CellFormula>>, { xml }: WorkbookFile): Spot[] {
  const isOpen = /<calcPr\b(?=[^<>]*\sfullCalcOnLoad="(?:1|true)")(?![^<>]*\scalcCompleted="1")/.test(xml)
  // Where a full calculation is still due, a bare 0 is no result, but 0.5 is.
  const result = isOpen ? /<v(?:\s[^<>]*)?>(?!0<)[^<]/ : /<v(?:\s[^<>]*)?>[^<]/
  return [...formulas].flatMap(([{ name, xml }, own]) =>
    xml.rows.flatMap(({ number, cells }) =>
      cells.flatMap(cell => {
        // An empty value with the type "str" is a real result, an empty text, so it isn't missing.
        const isMissing = own.has(cell) && !result.test(cell.inner) && !/\st="str"/.test(cell.attributes)
        return isMissing ? { sheet: name, column: cell.column, row: number - 1 } : []
      }),
    ),
  )
}

/**
 * Keyed by the Cell object itself, so a lookup works only with the cells of the same opened book.
 * A cell that another one fills gets that one's formula, read with its own row.
 */
function plainFormulas({ xml }: Sheet, { tables }: WorkbookFile): Map<Cell, CellFormula> {
  return new Map(
    xml.rows.flatMap(({ number, cells }) =>
      cells.flatMap(cell => {
        const formula = formulaOf(cell.filledBy ?? cell)
        return formula ? [[cell, { ...formula, text: withoutTableNames(formula.text, number - 1, tables) }]] : []
      }),
    ),
  )
}

/**
 * Renews value and type together, as the type says how the value is to be read. With undefined
 * only the formula is left; null, which stands for an empty cell, is written as 0, as Excel shows
 * it.
 */
function store(cell: Cell, result: Scalar | undefined): void {
  const old = /<v(?:\s[^<>]*)?(?:\/>|>[^<]*<\/v>)/.exec(cell.inner)?.[0] ?? ''
  const isError = result instanceof CellError
  // Truth values become 1 or 0. Numbers are rounded to the 15 digits that Excel keeps: 0.1+0.2 is
  // stored as 0.3, not as 0.30000000000000004.
  const value = isError
    ? result.code
    : typeof result === 'boolean'
      ? Number(result)
      : typeof result === 'number'
        ? Number(result.toPrecision(15))
        : result
  cell.inner = cell.inner.replace(old, '') + (value === undefined ? '' : `<v>${escapeXml(String(value ?? 0))}</v>`)
  setType(cell, isError ? 'e' : typeof result === 'string' ? 'str' : typeof result === 'boolean' ? 'b' : undefined)
}

/**
 * What the Reckoner sees of a sheet: values where the stored ones still hold, formulas where they
 * have to be worked out.
 */
function viewOf(
  { name, xml }: Sheet,
  { strings, tables }: WorkbookFile,
  formulas: Map<Cell, CellFormula>,
  stale: ReadonlySet<string>,
): SheetCells {
  const hidden = new Set(
    xml.rows.filter(row => /\shidden="(?:1|true)"/.test(row.attributes)).map(row => row.number - 1),
  )
  const rows: Map<number, ReturnType<SheetCells['at']>>[] = []
  const subtotals = new Set<string>()
  for (const { number, cells } of xml.rows) {
    const contents = new Map<number, ReturnType<SheetCells['at']>>()
    for (const cell of cells) {
      const formula = formulas.get(cell)
      if (!cell.inner && !formula) continue
      const key = keyOf({ sheet: name, column: cell.column, row: number - 1 })
      if (formula && sumsPart(formula.text)) subtotals.add(key)
      // A formula without a value is reckoned even if nothing made it stale.
      const isKnown = /<v[\s>]/.test(cell.inner) && !stale.has(key)
      contents.set(cell.column, !formula || isKnown ? storedValue(cell, strings) : toReckon(formula, cell, number - 1))
    }
    // Indexed by the row's place from 0, so absent rows are holes, and the length is the last
    // row's number instead of a count.
    rows[number - 1] = contents
  }
  return {
    name,
    columns: xml.rows.reduce(
      (most, { cells }) => cells.reduce((far, { column }) => Math.max(far, column + 1), most),
      0,
    ),
    rows: rows.length,
    isHidden: row => hidden.has(row),
    isSubtotal: (column, row) => subtotals.has(keyOf({ sheet: name, column, row })),
    isFiltered: xml.rest.includes('<filterColumn') || tables.some(table => table.sheet === name && table.isFiltered),
    at(column, row) {
      const contents = rows[row]
      return contents?.has(column) ? contents.get(column) : null
    },
  }
}

function toReckon({ text, array }: CellFormula, { column }: Cell, row: number): FormulaCell {
  // In an array over C2:C5, the cell C4 asks for column 0, row 2 of the result.
  const first = array ? areaOf(array) : undefined
  return { formula: text, array: Boolean(first), part: first && { column: column - first.left, row: row - first.top } }
}

function storedValue(cell: Cell, strings: readonly string[]): Scalar {
  const text = storedText(cell, strings)
  const type = attributeOf(cell.attributes, 't') ?? 'n'
  if (type === 'b') return text === truthText(true)
  if (type === 'e') return CellError.of(text)
  // Number('') would be 0, so an empty number cell gives null instead.
  return type === 'n' ? (text ? Number(text) : null) : text
}
