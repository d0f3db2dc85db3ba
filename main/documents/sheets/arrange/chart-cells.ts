import { el, escapeXml, wrap } from '../../../../shared/office/write-xml'
import { type Area, areaOf, columnName } from '../../../../shared/sheets/formula'
import { formatNumber } from '../../../../shared/sheets/number-format'
import { isTime } from '../cells/cell-values'
import { type Cell, isTextCell, storedText, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'

/** The cells that a chart shows: each column is a series. A head names them, the first column what each value is of. */
export class ChartCells {
  readonly hasHead: boolean
  readonly hasNames: boolean
  /** Of the columns with numbers. */
  readonly series: readonly number[]
  private readonly cells: ReadonlyMap<string, Cell>
  /** The first one, which holds the names. All have the same rows. */
  private readonly area: Area
  /** Where the values begin. */
  private readonly top: number

  constructor(
    areas: readonly Area[],
    private readonly sheet: Sheet,
    private readonly book: WorkbookFile,
  ) {
    const [area = areaOf('A1')] = areas
    const { top, bottom } = area
    const columns = areas.flatMap(({ left, right }) => Array.from({ length: right - left + 1 }, (_, i) => left + i))
    this.area = area
    this.cells = new Map(
      sheet.xml.rows.flatMap(({ number, cells }) => cells.map(cell => [`${cell.column} ${number - 1}`, cell] as const)),
    )
    this.hasNames = columns.length > 1
    const last = columns.at(-1) ?? 0
    this.hasHead = this.isLabel(last, top) || (this.isPeriod(last, top) && !this.isPeriod(last, top + 1))
    this.top = top + (this.hasHead ? 1 : 0)
    const values = this.hasNames ? columns.slice(1) : columns
    const rows = Array.from({ length: bottom - this.top + 1 }, (_, i) => this.top + i)
    const withNumbers = values.filter(column => rows.some(row => !this.isLabel(column, row)))
    this.series = withNumbers.length > 0 ? withNumbers : values
  }

  /** How many values each series has. */
  get length(): number {
    return this.area.bottom - this.top + 1
  }

  /** As the first value looks. */
  get format(): string {
    return this.formatAt(this.series[0] ?? 0)
  }

  /** Dates are numbers, too. */
  get formatOfNames(): string | undefined {
    const { left } = this.area
    return this.hasNames && !this.isLabel(left, this.top) ? this.formatAt(left) : undefined
  }

  private formatAt(column: number, row = this.top): string {
    const cell = this.cells.get(`${column} ${row}`)
    return cell ? this.book.styles.formatOf(styleOf(cell)) : 'General'
  }

  get isAboveZero(): boolean {
    const rows = Array.from({ length: this.length }, (_, i) => this.top + i)
    return this.series.every(column => rows.every(row => !(Number(this.textAt(column, row)) < 0)))
  }

  titleOf(column: number): string {
    return this.shownAt(column, this.area.top)
  }

  /** The title of a series, as the file refers to it. */
  headXml(column: number): string {
    return this.dataXml(column, this.area.top, this.area.top, true)
  }

  namesXml(): string {
    const { left, bottom } = this.area
    return this.dataXml(left, this.top, bottom, this.isLabel(left, this.top))
  }

  valuesXml(column: number): string {
    return this.dataXml(column, this.top, this.area.bottom, false)
  }

  private isLabel(column: number, row: number): boolean {
    const cell = this.cells.get(`${column} ${row}`)
    return !cell?.inner || isTextCell(cell) || /\st="str"/.test(cell.attributes) // the text of a formula
  }

  /** A date or a year, over amounts. */
  private isPeriod(column: number, row: number): boolean {
    return isTime(this.formatAt(column, row)) || /^(?:19|20)\d\d$/.test(this.textAt(column, row))
  }

  private textAt(column: number, row: number): string {
    const cell = this.cells.get(`${column} ${row}`)
    return cell ? storedText(cell, this.book.strings) : ''
  }

  private shownAt(column: number, row: number): string {
    const text = this.textAt(column, row)
    return this.isLabel(column, row) ? text : (formatNumber(Number(text), this.formatAt(column, row)) ?? text)
  }

  /** Where the cells are, with a copy of what they hold: it is shown until Excel has read them. */
  private dataXml(column: number, from: number, to: number, isText: boolean): string {
    const texts = Array.from({ length: to - from + 1 }, (_, i) =>
      isText ? this.shownAt(column, from + i) : this.textAt(column, from + i),
    )
    const isShown = (text: string) => text !== '' && (isText || Number.isFinite(Number(text)))
    const points = texts.map((text, idx) => isShown(text) && el('c:pt', { idx }, wrap('c:v', escapeXml(text))))
    const [reference, copy] = isText ? ['c:strRef', 'c:strCache'] : ['c:numRef', 'c:numCache']
    const letters = columnName(column)
    const range = `$${letters}$${from + 1}${to > from ? `:$${letters}$${to + 1}` : ''}`
    return wrap(
      reference,
      wrap('c:f', escapeXml(`'${this.sheet.name.replaceAll("'", "''")}'!${range}`)),
      wrap(
        copy,
        !isText && wrap('c:formatCode', escapeXml(this.formatAt(column))),
        el('c:ptCount', { val: texts.length }),
        ...points,
      ),
    )
  }
}
