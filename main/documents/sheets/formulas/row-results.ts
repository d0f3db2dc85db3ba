/*
 * Fills a tab-separated line of a sheet's text with the stored results of the row's formulas. Each
 * goes into the field at its cell's column, and a line that is too short grows to reach it.
 */
import { numberFormat, numberText } from '../../../../shared/sheets/number-text'
import { onOneRow } from '../../../../shared/sheets/sheet-text'
import { type Cell, isNumberCell, type Row, storedText, styleOf } from '../sheet-xml'
import type { WorkbookFile } from '../workbook-file'
import { type CellFormula, formulaOf } from './cell-formulas'

/** The line beside a row, with what its formulas come to now. Those that it names itself stay. */
export function withResults(line: string, { cells }: Row, book: WorkbookFile): string {
  const texts = line.split('\t')
  for (const cell of cells) {
    const formula = formulaOf(cell.filledBy ?? cell)
    if (formula && !texts[cell.column]?.startsWith('=')) texts[cell.column] = resultText(cell, formula, book)
  }
  return Array.from(texts, text => text ?? '').join('\t')
}

function resultText(cell: Cell, { text }: CellFormula, { strings, styles, since1904 }: WorkbookFile): string {
  const stored = storedText(cell, strings)
  // Without a stored result the formula itself is shown, so the field doesn't look empty.
  if (!stored && isNumberCell(cell)) return `=${text}`
  return isNumberCell(cell)
    ? numberText(stored, numberFormat(styles.formatOf(styleOf(cell))), since1904)
    : onOneRow(stored)
}
