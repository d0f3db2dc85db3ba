import { attributeOf, walkXml } from '../../../shared/office/xml'
import type { TextBudget } from '../text-budget'
import type { CellLook } from './cell-looks'
import { columnOf } from './columns'
import { copiedFormula, mostColumns } from './formula'
import { type NumberFormat, numberText } from './number-text'
import { decodedText, truthText } from './sheet-text'
import { Table } from './table'

export interface SheetRows {
  /** Texts of the cells, as they are stored, but for times: those are numbers there. */
  rows: string[][]
  /** The number of each row: files may leave out empty ones. */
  numbers: number[]
  /** What its cells hold, by the number of the row and the column. Only for who draws them. */
  cells?: Map<number, StoredCell[]>
}

export interface StoredCell {
  style: number
  /** None in a text. */
  number?: number
}

/** What the sheets of a workbook share. */
interface Shared {
  /** Texts that cells refer to by their place. */
  strings: string[]
  /** What cells say of their numbers and look like, by the place that they name. */
  formats: (NumberFormat & Pick<CellLook, 'strike'>)[]
  since1904: boolean
  /** Whether what is struck out says so. */
  marks: boolean
  isDrawn: boolean
  /** Excel is to work out all formulas when it opens the file. Some programs write 0 until then. */
  isUnreckoned: boolean
}

/** The rows of a sheet, without the blank ones at its end. */
export function sheetRows(xml: string, shared: Shared, budget: TextBudget): SheetRows {
  const reader = new RowReader(shared, budget)
  walkXml(xml, {
    open: (name, attributes) => reader.open(name, attributes),
    text: text => reader.text(text),
    close: name => reader.close(name),
    isDone: () => budget.isSpent,
  })
  return reader.end()
}

/** A cell while its element is open. */
interface OpenCell {
  column: number
  /** "n" for a number, "s" for one of the shared texts, "str" for a formula's text, "b" for true or false. */
  type: string
  style: number
  /** All texts in it so far: that of its formula comes first. */
  text: string
  value: string | undefined
  formula: string | undefined
  /** Where a column reckons alike, only its first cell says how. */
  group: string
}

const openCell = (column = 0, type = '', style = 0): OpenCell => ({
  column,
  type,
  style,
  text: '',
  value: undefined,
  formula: undefined,
  group: '',
})

class RowReader {
  private readonly table: Table
  private readonly cells = new Map<number, StoredCell[]>()
  /** The first formula of each group. */
  private readonly groups = new Map<string, { text: string; column: number; row: number }>()
  private row: StoredCell[] = []
  private cell = openCell()
  private isInValue = false

  constructor(
    private readonly shared: Shared,
    budget: TextBudget,
  ) {
    this.table = new Table(budget)
  }

  open(name: string, attributes: string): void {
    const { table, cell } = this
    if (name === 'row') {
      table.openRow(Number(attributeOf(attributes, 'r')))
      this.row = []
      if (this.shared.isDrawn) this.cells.set(this.rowNumber, this.row)
    } else if (name === 'c') {
      const column = table.placeFor(columnIndex(attributeOf(attributes, 'r') ?? ''))
      const type = attributeOf(attributes, 't') ?? 'n'
      this.cell = openCell(column, type, Number(attributeOf(attributes, 's') ?? 0))
    } else if (name === 'f') {
      cell.formula = ''
      cell.group = attributeOf(attributes, 'si') ?? ''
    } else if (name === 'v') {
      this.isInValue = true
      if (cell.type === 'str') cell.value ??= '' // a formula's empty text
    }
  }

  text(text: string): void {
    const { cell } = this
    cell.text += text
    if (this.isInValue) cell.value = (cell.value ?? '') + text
  }

  close(name: string): void {
    if (name === 'row') this.table.closeRow()
    else if (name === 'c') this.addCell(this.cell)
    else if (name === 'f') this.cell.formula = this.cell.text
    else if (name === 'v') this.isInValue = false
  }

  end(): SheetRows {
    const { table, cells } = this
    table.closeRow()
    return { rows: table.rows, numbers: table.numbers, ...(this.shared.isDrawn && { cells }) }
  }

  private get rowNumber(): number {
    return this.table.numbers.at(-1) ?? 0
  }

  private addCell(cell: OpenCell): void {
    const { column, type, style, value } = cell
    const { strings, formats, since1904, marks, isDrawn, isUnreckoned } = this.shared
    const isNumber = type === 'n'
    const formula = this.formulaOf(cell)
    const isMissing = !value || (isUnreckoned && isNumber && Number(value) === 0)
    if (formula && isMissing && type !== 'str') {
      if (isDrawn) this.row[column] = { style }
      this.table.addCell(column, `=${formula}`)
      return
    }
    const written = type === 'b' && value ? truthText(value === '1') : (value ?? cell.text)
    const stored = type === 's' ? (strings[Number(value)] ?? '') : isNumber ? written : decodedText(written)
    if (isDrawn) this.row[column] = { style, ...(isNumber && stored && { number: Number(stored) }) }
    const format = formats[style]
    const text = isNumber ? numberText(stored, format, since1904) : stored
    this.table.addCell(column, marks && format?.strike && text.trim() ? `~~${text}~~` : text)
  }

  private formulaOf({ formula, group, column }: OpenCell): string | undefined {
    const row = this.rowNumber
    if (formula && group) this.groups.set(group, { text: formula, column, row })
    const first = formula === '' ? this.groups.get(group) : undefined
    return first ? copiedFormula(first.text, column - first.column, row - first.row) : formula
  }
}

/** "C7" → 2. No sheet is wider; a larger one is a mistake, or made to fill the memory. */
function columnIndex(reference: string): number {
  const column = columnOf(/^[A-Z]*/i.exec(reference)?.[0] ?? '')
  return column < mostColumns ? Math.max(0, column) : 0
}
