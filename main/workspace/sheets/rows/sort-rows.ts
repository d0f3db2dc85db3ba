/*
 * Reorders rows by building each row's new content first and assigning it at the end. Formulas
 * that reach other sorted rows are looked for before that, and either keep their column in place
 * or make the sort fail. Merged cells, links and notes are then moved by the old row numbers,
 * which is why the rows themselves are renumbered last.
 */
import { escapeXml } from '../../../../shared/office/write-xml'
import { type Area, areaOf, columnName } from '../../../../shared/sheets/formula'
import { cellsText, changeReferences } from '../../../../shared/sheets/references'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../tool-failure'
import { formulasIn } from '../formulas/cell-formulas'
import type { Cell, Row } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { moveNotes } from './move-rows'

/**
 * Puts rows into another order: `order` has them as they shall stand, in the places that they take up now. A formula goes
 * along with its row and speaks of that. One that needs the rows around it, such as a running balance, stays in its place.
 * So do the columns in `beside`.
 */
export async function sortRows(
  { file }: WorkbookFile,
  sheet: Sheet,
  order: readonly Row[],
  beside: ReadonlySet<number>,
): Promise<void> {
  const places = order.map(({ number }) => number).sort((a, b) => a - b)
  const [first = 0, last = 0] = [places[0], places.at(-1)]
  const formulas = formulasIn(sheet.xml.rows)
  // `first` and `last` count from 1, areas from 0: for rows 2 to 5, an area counts as within if it
  // touches 1 to 4.
  const isWithin = ({ top, bottom }: Area) => bottom >= first - 1 && top < last
  const isOwn = ({ top, bottom }: Area, row: Row) => top === row.number - 1 && bottom === top
  for (const { array } of formulas.values()) {
    // An array formula over several cells cannot be split among moved rows; one in a single cell
    // can go along.
    if (array?.includes(':') && isWithin(areaOf(array)))
      throw new ToolInputError(translate('这些行不能换顺序：有的公式要用到别的行。请用户在 Excel 里排序'))
  }
  const staying = new Set<number>()
  for (const row of order) {
    for (const cell of row.cells) {
      if (beside.has(cell.column)) continue
      // Used only to visit the references; the returned text is dropped.
      changeReferences(formulas.get(cell)?.text ?? '', area => {
        // A range over all sorted rows, such as C2:C5 for rows 2 to 5, holds the same cells in any
        // order, so it doesn't tie the formula down.
        const isWhole = area.top <= first - 1 && area.bottom >= last - 1
        const isHere = !area.sheet || area.sheet === sheet.name
        // With rows 2 to 5, E3 =E2+D3 refers to row 2, which is neither its own row nor the whole
        // range, so column E stays.
        if (isHere && isWithin(area) && !isWhole && !isOwn(area, row)) staying.add(cell.column)
        return area
      })
    }
  }
  const cellIn = (row: Row | undefined, column: number) => row?.cells.find(cell => cell.column === column)
  for (const column of staying) {
    // A staying column needs a formula in every sorted row, or a typed value would be parted from
    // its row. The empty object stands for a missing cell and is in no map.
    if (order.some(row => !formulas.has(cellIn(row, column) ?? ({} as Cell)))) {
      throw new ToolInputError(translate('这些行不能换顺序：有的公式要用到别的行。请用户在 Excel 里排序'))
    }
  }
  // Added only after the check above, as these columns may hold plain values.
  for (const column of beside) staying.add(column)
  const slots = places.map(number => order.find(row => row.number === number))
  // Row i of the new order takes the i-th lowest place: moving cells come from the row itself,
  // staying ones from the row that stands there now.
  const next = order.map((row, i): Row => {
    const number = places[i] ?? 0
    const own = row.cells
      .filter(({ column }) => !staying.has(column))
      .map(cell => {
        const formula = formulas.get(cell)
        if (!formula) return cell
        // A formula =B5*C5 that moves from row 5 to row 2 becomes =B2*C2; references to other rows
        // are left alone.
        const text = changeReferences(formula.text, area =>
          isOwn(area, row) && (!area.sheet || area.sheet === sheet.name)
            ? { ...area, top: number - 1, bottom: number - 1 }
            : area,
        )
        return { ...cell, inner: withFormula(cell.inner, text, formula.array && `${columnName(cell.column)}${number}`) }
      })
    const kept = (slots[i]?.cells ?? []).filter(({ column }) => staying.has(column))
    return {
      ...row,
      number,
      cells: [
        ...own,
        ...kept.map(cell => {
          const { text = '', array } = formulas.get(cell) ?? {}
          return { ...cell, inner: withFormula(cell.inner, text, array) }
        }),
      ],
    }
  })
  // Takes a row counted from 0 and gives its new number counted from 1; rows outside the order
  // keep theirs.
  const placeOf = (row: number) => places[order.findIndex(({ number }) => number === row + 1)] ?? row + 1
  sheet.xml.changeRest(xml =>
    xml.replace(/<(mergeCell|hyperlink)(\s[^<>]*?)?\sref="([^"]*)"/g, (all, name, before = '', cells) => {
      const area = areaOf(cells)
      if (!isWithin(area) || beside.has(area.left)) return all
      if (area.top !== area.bottom)
        throw new ToolInputError(translate('这些行不能换顺序：有合并的单元格。请用户在 Excel 里排序'))
      const top = placeOf(area.top) - 1
      return `<${name}${before} ref="${cellsText({ ...area, top, bottom: top })}"`
    }),
  )
  await moveNotes(file, sheet, (row, column) => (beside.has(column) ? row : placeOf(row) - 1))
  // A group of formulas may have had its text in one of these rows.
  for (const { cells } of sheet.xml.rows) {
    for (const cell of cells) {
      const formula = formulas.get(cell)
      if (formula && !formula.array) cell.inner = withFormula(cell.inner, formula.text)
    }
  }
  // Must come after the steps that use `placeOf`, which looks rows up by their old numbers.
  for (const [i, row] of order.entries()) Object.assign(row, next[i])
  sheet.xml.rows.sort((a, b) => a.number - b.number)
}

/**
 * Only the `<f>` element is replaced, so a stored result beside it stays. The replacement is a
 * function so that `$` in a formula is taken literally.
 */
const withFormula = (inner: string, text: string, array?: string) =>
  inner.replace(
    /<f\b[^>]*?(?:\/>|>[^<]*<\/f>)/,
    () => `<f${array ? ` t="array" ref="${array}"` : ''}>${escapeXml(text)}</f>`,
  )
