import { attributeOf, walkXml } from '../../../shared/office/xml'
import { copiedFormula } from '../../../shared/sheets/references'
import { decodedText } from '../../../shared/sheets/sheet-text'
import type { TextBudget } from '../text-budget'
import { type CellFormat, timeText } from './cell-formats'

export interface SheetRows {
  /** Texts of the cells, as they are stored, but for times: those are numbers there. */
  rows: string[][]
  /** The number of each row: files may leave out empty ones. */
  numbers: number[]
  /** What its cells hold, by the number of the row and the column. Only for who draws them. */
  cells?: Map<number, StoredCell[]>
  /** Formulas stand there without what they come to: many programs leave that to Excel. */
  lacksResults?: boolean
  hidesRows?: boolean
}

export interface StoredCell {
  value: number | string | boolean
  style: number
  /** Where the file doesn't say what it comes to. */
  formula?: string
  /** That goes through whole ranges. */
  isArray?: boolean
}

/** What the sheets of a workbook share. */
interface Shared {
  /** Texts that cells refer to by their place. */
  strings: string[]
  formats: CellFormat[]
  since1904: boolean
  /** Whether what is struck out says so. */
  marks: boolean
  isDrawn: boolean
  /** Excel is to work out all formulas when it opens the file. Some programs write 0 until then. */
  isUnreckoned: boolean
}

/** Excel shows 15 digits, and stores what binary numbers leave of them: 75.29 as 75.290000000000006. */
const plainNumber = (stored: string) =>
  /^-?(?=\d*\.)[\d.]{17,}(?:e[-+]?\d+)?$/i.test(stored) ? String(Number(Number(stored).toPrecision(15))) : stored

/** The rows of a sheet, without the blank ones at its end. */
export function sheetRows(
  xml: string,
  { strings, formats, since1904, marks, isDrawn, isUnreckoned }: Shared,
  budget: TextBudget,
): SheetRows {
  const table = new Table(budget)
  const cells = new Map<number, StoredCell[]>()
  let row: StoredCell[] = []
  let type = ''
  let style = 0
  let column = 0
  let shared = false
  let isNumber = false
  let format: CellFormat | undefined
  let value: string | undefined
  let all = ''
  let inValue = false
  let formula: string | undefined
  let group = ''
  let isArray = false
  let lacksResults = false
  let hidesRows = false
  /** Where a column reckons alike, only its first cell says how. */
  const groups = new Map<string, { text: string; column: number; row: number }>()
  walkXml(xml, {
    open(name, attributes) {
      if (name === 'row') {
        table.openRow(Number(attributeOf(attributes, 'r')))
        if (/\shidden="(?:1|true)"/.test(attributes)) hidesRows = true
        row = []
        if (isDrawn) cells.set(table.numbers.at(-1) ?? 0, row)
      } else if (name === 'v') {
        inValue = true
        if (type === 'str') value ??= '' // a formula's empty text
      } else if (name === 'f') {
        formula = ''
        group = attributeOf(attributes, 'si') ?? ''
        isArray = attributeOf(attributes, 't') === 'array'
      } else if (name === 'c') {
        formula = undefined
        column = table.placeFor(columnIndex(attributeOf(attributes, 'r') ?? ''))
        type = attributeOf(attributes, 't') ?? 'n'
        shared = type === 's'
        isNumber = type === 'n'
        style = Number(attributeOf(attributes, 's') ?? 0)
        format = formats[style]
        value = undefined
        all = ''
      }
    },
    text(text) {
      all += text
      if (inValue) value = (value ?? '') + text
    },
    close(name) {
      if (name === 'row') table.closeRow()
      else if (name === 'v') inValue = false
      else if (name === 'f') formula = all
      else if (name === 'c') {
        const number = table.numbers.at(-1) ?? 0
        const first = groups.get(group)
        if (formula && group) groups.set(group, { text: formula, column, row: number })
        else if (formula === '' && first) formula = copiedFormula(first.text, column - first.column, number - first.row)
        const isMissing = !value || (isUnreckoned && isNumber && Number(value) === 0)
        if (formula && isMissing && type !== 'str') {
          lacksResults = true
          if (isDrawn) row[column] = { style, value: '', formula, isArray }
          table.addCell(column, `=${formula}`)
          return
        }
        const stored = shared ? (strings[Number(value)] ?? '') : isNumber ? (value ?? all) : decodedText(value ?? all)
        const text = !isNumber ? stored : format?.time ? timeText(stored, format.time, since1904) : plainNumber(stored)
        if (isDrawn)
          row[column] = { style, value: isNumber && stored ? Number(stored) : type === 'b' ? stored === '1' : stored }
        table.addCell(column, marks && format?.struckOut && text.trim() ? `~~${text}~~` : text)
      }
    },
    isDone: () => budget.isSpent,
  })
  table.closeRow()
  return { rows: table.rows, numbers: table.numbers, lacksResults, hidesRows, ...(isDrawn && { cells }) }
}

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

  addCell(column: number, text: string): void {
    const place = this.placeFor(column)
    this.width = place + 1
    if (!(this.row ? text : text.trim())) return
    this.row ??= this.firstText()
    this.widen(this.row, place).push(text)
    this.budget.take(text.length + 1)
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

/** "C7" → 2. No sheet is wider than 16,384 columns; a larger one is a mistake, or made to fill the memory. */
function columnIndex(reference: string): number {
  let column = 0
  for (const letter of /^[A-Z]*/i.exec(reference)?.[0].toUpperCase() ?? '')
    column = column * 26 + letter.charCodeAt(0) - 64
  return column > 16_384 ? 0 : Math.max(0, column - 1)
}
