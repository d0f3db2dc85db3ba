/*
 * Moves rows within the places they take up, together with their formulas, links, merged cells,
 * notes and drawings. It first checks the formulas: a column that refers to only some of the
 * sorted rows has to stay, and where it can't, the sort is refused. Then it works out the new rows
 * without touching the numbers of the old ones, because everything that moves is looked up by its
 * old number. The row objects themselves are overwritten last.
 */
import { type Area, areaOf, columnName } from '../../../../shared/sheets/formula'
import { cellsText, changeReferences, rangesIn } from '../../../../shared/sheets/references'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { Place } from '../arrange/areas'
import { formulaOf, rewordFormula } from '../formulas/cell-formulas'
import type { Cell, Row } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { moveNotes } from './move-cells'
import { moveDrawings } from './move-drawings'

/**
 * Puts rows into another order: `order` has them as they shall stand, in the places that they take up now. A formula goes
 * along with its row and speaks of that. One that needs the rows around it, such as a running balance, stays in its place.
 * So do the columns in `beside`.
 */
export async function sortRows(
  book: WorkbookFile,
  sheet: Sheet,
  order: readonly Row[],
  beside: ReadonlySet<number>,
): Promise<void> {
  const places = order.map(({ number }) => number).sort((a, b) => a - b)
  const [first = 0, last = 0] = [places[0], places.at(-1)]
  // Areas count rows from 0, `first` and `last` from 1. For rows 2 to 9, an area touches them if
  // it ends at 1 or later and starts before 9.
  const isWithin = ({ top, bottom }: Area) => bottom >= first - 1 && top < last
  const isOwn = ({ top, bottom }: Area, row: Row) => top === row.number - 1 && bottom === top
  const refuse = (column: number, { number }: Row) => {
    const cell = `${columnName(column)}${number}`
    throw new ToolInputError(
      translate(
        '{0} 的公式要用到第 {1} 到 {2} 行里别的行，这些行不能换顺序。请写明要排的行，比如 A6:F9 {sort: C desc}',
        cell,
        first,
        last,
      ),
    )
  }
  /** Columns whose formulas need other rows, each with the first such row. */
  const staying = new Map<number, Row>()
  for (const row of order) {
    for (const cell of row.cells) {
      if (beside.has(cell.column)) continue
      if (cell.filledBy) refuse(cell.column, row)
      for (const area of rangesIn(formulaOf(cell)?.text ?? '')) {
        // An area that covers all the sorted rows holds the same cells in whatever order they
        // stand, so it keeps no column in place.
        const isWhole = area.top <= first - 1 && area.bottom >= last - 1
        const isHere = !area.sheet || area.sheet === sheet.name
        if (isHere && isWithin(area) && !isWhole && !isOwn(area, row) && !staying.has(cell.column))
          staying.set(cell.column, row)
      }
    }
  }
  for (const [column, row] of staying) {
    // A staying column needs a formula in every row. A plain value in it would be left behind
    // while the rest of its row moves away.
    if (!order.every(({ cells }) => cells.some(cell => cell.column === column && formulaOf(cell)))) refuse(column, row)
  }
  const isStaying = ({ column }: Cell) => staying.has(column) || beside.has(column)
  const slots = places.map(number => order.find(row => row.number === number))
  const next = order.map((row, i): Row => {
    const number = places[i] ?? 0
    const own = row.cells
      .filter(cell => !isStaying(cell))
      .map(cell => {
        const { text, array } = formulaOf(cell) ?? {}
        if (!text) return cell
        // Only references to the formula's own row follow it: B7*2 that goes from row 7 to row 3
        // becomes B3*2, while H1 outside the rows stays H1.
        const next = changeReferences(text, area =>
          isOwn(area, row) && (!area.sheet || area.sheet === sheet.name)
            ? { ...area, top: number - 1, bottom: number - 1 }
            : area,
        )
        rewordFormula(cell, { text: next, ...(array && { array: `${columnName(cell.column)}${number}` }) })
        return cell
      })
    // Staying cells come from the row that stood in this place before, not from the one that moves
    // in.
    const kept = (slots[i]?.cells ?? []).filter(isStaying)
    return { ...row, number, cells: [...own, ...kept] }
  })
  // Takes a row from 0 and gives its new number from 1. Rows that are not sorted keep theirs.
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
  const cellAfter = ({ column, row }: Place) => ({ column, row: beside.has(column) ? row : placeOf(row) - 1 })
  await moveNotes(book.file, sheet, cellAfter)
  await moveDrawings(book, sheet, cellAfter)
  // Must come after all uses of `placeOf`, which reads the old numbers from these same objects.
  for (const [i, row] of order.entries()) Object.assign(row, next[i])
  sheet.xml.rows.sort((a, b) => a.number - b.number)
}
