import { asTextNumber, looksLikeDate } from '../../../shared/sheets/sheet-text'

/** Cells of a column without a gap between them. */
interface Run {
  /** The row of the last one. */
  last: number
  hasNumber: boolean
  /** Rows with what looks like a number there, as long as nothing tells what the column holds. */
  open: string[][]
}

const plainNumber = /^-?(?:0|[1-9]\d{0,14})(?:\.\d+)?$/
const looksLikeNumber = (text: string) => plainNumber.test(text) || looksLikeDate(text)

/**
 * Finds numbers that are kept as text, as formulas skip them. Such are only those in one run with real numbers: postcodes
 * and telephones are texts. A date is a number, too. The first cell of a run is its title, such as a year.
 */
export class TextNumbers {
  private readonly runs: Run[] = []

  /** `row`: as its cells are read so far, up to this one. */
  add(row: string[], column: number, number: number, isNumber: boolean): void {
    const run = this.runs[column]
    if (run?.last !== number - 1) {
      this.runs[column] = { last: number, hasNumber: isNumber, open: [] }
      return
    }
    run.last = number
    run.hasNumber ||= isNumber
    if (!isNumber && looksLikeNumber(row[column] ?? '')) run.open.push(row)
    if (!run.hasNumber) return
    for (const one of run.open) one[column] = asTextNumber(one[column] ?? '')
    run.open = []
  }
}
