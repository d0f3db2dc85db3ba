import type { TableRow, TextPara } from '../../../../shared/slides/elements'
import { runsText, stressRuns } from '../../../../shared/slides/paragraphs'
import { wordsOfText } from './text'

export type Row = Omit<TableRow, 'h'>

export interface ColumnNeeds {
  /** As wide as its words. */
  natural: number
  /** Only its head takes more than a line. */
  calm: number
  /** No word has to be broken. */
  narrowest: number
  /** What of the first two stays free after its figures. */
  gap: number
}

/** What a column has free beside its words. */
export const besideWords = 22

/** Between which its line may break: a date or an amount is whole. */
export function piecesOfCell(runs: TextPara['runs']): string[] {
  const text = runsText(runs)
  return text.length <= 12 && /\p{Nd}/u.test(text) ? [text] : wordsOfText(text)
}

/** The words of a cell as they are drawn. */
export function runsOfCell(row: Row, column: number): TextPara['runs'] {
  const cell = row.cells[column] ?? ''
  return stressRuns(cell, undefined, { bold: row.header || row.hi || row.isSum || cell.includes('**') })
}
