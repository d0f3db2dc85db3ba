import type { TextBudget } from '../text-budget'

/**
 * Empty cells are only counted until text follows them: many sheets end in thousands that are merely coloured, and one
 * cell at the far right of every row would fill the memory.
 */
export class Table {
  readonly rows: string[][] = []
  readonly numbers: number[] = []
  /** The widths of the blank rows since the last one with text. */
  private blanks: number[] = []
  /** Null while the open row is blank. */
  private row: string[] | null = null
  private width = 0
  private isOpen = false

  constructor(private readonly budget: TextBudget) {}

  openRow(number: number): void {
    this.numbers.push(number || (this.numbers.at(-1) ?? 0) + 1)
    this.isOpen = true
  }

  /** Cells may leave out where they stand. */
  placeFor(column: number): number {
    return Math.max(this.width, column)
  }

  /** Answers the row, unless that is blank so far. */
  addCell(column: number, text: string): string[] | undefined {
    const place = this.placeFor(column)
    this.width = place + 1
    if (!(this.row ? text : text.trim())) return
    this.row ??= this.firstText()
    this.widen(this.row, place).push(text)
    this.budget.take(text.length + 1)
    return this.row
  }

  closeRow(): void {
    if (this.row) this.rows.push(this.widen(this.row, this.width))
    else if (this.isOpen) this.blanks.push(this.width)
    this.row = null
    this.width = 0
    this.isOpen = false
  }

  private firstText(): string[] {
    for (const width of this.blanks) if (!this.budget.isSpent) this.rows.push(this.widen([], width))
    this.blanks = []
    return []
  }

  private widen(row: string[], width: number): string[] {
    this.budget.take(width - row.length)
    while (row.length < width) row.push('')
    return row
  }
}
