/** How much room cells need: columns and rows follow what they show, and the size of its letters. */

import { el, wrap } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { type Area, areaOf } from '../../../../shared/sheets/formula'
import { formatNumber } from '../../../../shared/sheets/number-format'
import { holds } from '../arrange/areas'
import { type Cell, isNumberCell, isTextCell, type Row, type SheetXml, storedText, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'

/** A column, in letters. Longer texts take several lines. */
export const widest = 60

/** Makes room for all that the cells show, once the results are there. */
export function fitColumns({ xml }: Sheet, book: WorkbookFile): void {
  const widths: number[] = []
  for (const { cells } of xml.rows) {
    for (const cell of cells) {
      const text = shownText(cell, book)
      if (!text || (cells.length === 1 && xml.rows.length > 1 && isTextCell(cell))) continue
      widths[cell.column] = Math.max(widths[cell.column] ?? 0, lettersIn(text))
    }
  }
  const columns = Array.from(widths, (width = 8, i) =>
    el('col', { min: i + 1, max: i + 1, width: Math.min(widest, Math.max(9, width + 2)), customWidth: 1 }),
  )
  if (columns.length > 0) xml.put('cols', wrap('cols', ...columns))
}

function shownText(cell: Cell, { styles, strings }: WorkbookFile): string {
  const stored = storedText(cell, strings)
  if (!stored || !isNumberCell(cell)) return stored
  return formatNumber(Number(stored), styles.formatOf(styleOf(cell))) ?? stored
}

/** Of the longest line. Chinese ones are twice as wide. */
export function lettersIn(text: string): number {
  return Math.max(...text.split('\n').map(line => line.replace(/[^\x00-\xff]/g, '00').length))
}

interface Columns {
  min: number
  max: number
  /** What else is said of them. */
  rest: string
}

/** One element may speak of several columns. */
function columnsIn(xml: SheetXml): Columns[] {
  return [...(xml.element('cols') ?? '').matchAll(/<col(\s[^<>]*?)\/?>/g)].map(([, attributes = '']) => ({
    min: Number(attributeOf(attributes, 'min')),
    max: Number(attributeOf(attributes, 'max')),
    rest: attributes.replace(/\s(?:min|max)="\d+"/g, ''),
  }))
}

const usually = (xml: SheetXml, name: string) => attributeOf(xml.element('sheetFormatPr')?.slice(14) ?? '', name)

export function widthOf(xml: SheetXml, column: number): { width: number; isHidden: boolean } {
  const { rest = '' } = columnsIn(xml).find(({ min, max }) => min <= column + 1 && max > column) ?? {}
  const width = Number(attributeOf(rest, 'width') ?? usually(xml, 'defaultColWidth') ?? 8.43)
  return { width, isHidden: /\shidden="(?:1|true)"/.test(rest) }
}

/** Those beside this one keep what is said of them. */
export function setWidth(xml: SheetXml, column: number, width: number): void {
  const place = column + 1
  const all = columnsIn(xml).flatMap(one => {
    if (one.min > place || one.max < place) return one
    const own = one.rest.replace(/\s(?:width|customWidth|bestFit|hidden)="[^"]*"/g, '')
    return [
      { ...one, max: place - 1 },
      { min: place, max: place, rest: own },
      { ...one, min: place + 1 },
    ]
  })
  if (!all.some(({ min }) => min === place)) all.push({ min: place, max: place, rest: '' })
  const written = all
    .filter(({ min, max }) => min <= max)
    .sort((a, b) => a.min - b.min)
    .map(({ min, max, rest }) => {
      return `<col min="${min}" max="${max}"${rest}${min === place ? ` width="${width}" customWidth="1"` : ''}/>`
    })
  xml.put('cols', wrap('cols', ...written))
}

/** Columns that were there before are as wide as someone wanted them, but a number that doesn't fit can't be read. */
export function makeRoom({ xml }: Sheet, cell: Cell, book: WorkbookFile): void {
  const letters = lettersTooMany(cell, xml, book)
  if (letters) setWidth(xml, cell.column, letters + 2)
}

/** How many letters a number has that shows as "###", as its column is too narrow; else 0. */
export function lettersTooMany(cell: Cell, xml: SheetXml, { styles, strings }: WorkbookFile): number {
  const stored = storedText(cell, strings)
  if (!stored || !isNumberCell(cell)) return 0
  const { width, isHidden } = widthOf(xml, cell.column)
  const format = styles.formatOf(styleOf(cell))
  const text = format === 'General' ? String(Math.trunc(Number(stored))) : formatNumber(Number(stored), format) // decimals give way
  const letters = lettersIn(text ?? stored)
  const needed = letters - (text?.match(/[.,:; ]/g)?.length ?? 0) / 2 + 0.7 // signs are narrow, and the edges take a part
  return !isHidden && needed > width ? letters : 0
}

/** Columns in which texts fit are widened before these get larger letters. */
export function widenFor(size: number, area: Area, { xml }: Sheet, book: WorkbookFile): void {
  const { styles } = book
  const usual = styles.sizeOf(0)
  const needed = new Map<number, number>()
  const widths = new Map<number, number>()
  for (const { number, cells } of xml.rows) {
    for (const cell of cells) {
      const { column } = cell
      const style = styleOf(cell)
      if (!holds(area, { column, row: number - 1 }) || styles.wraps(style)) continue
      const letters = lettersIn(shownText(cell, book))
      const width = widths.get(column) ?? widthOf(xml, column).width
      widths.set(column, width)
      const isFitting = (letters * styles.sizeOf(style)) / usual <= width
      if (letters && isFitting) needed.set(column, Math.max(needed.get(column) ?? width, (letters * size) / usual + 2))
    }
  }
  for (const [column, width] of needed)
    if (width > (widths.get(column) ?? 0)) setWidth(xml, column, Math.min(255, width))
}

/** Rows, or those of these areas, become as high as their lines, unless somebody wanted them otherwise. */
export function fitRows({ xml }: Sheet, book: WorkbookFile, areas?: readonly Area[]): void {
  const { usual, needed } = heightsIn(xml, book)
  for (const row of xml.rows) {
    if ((areas && !isAmong(row, areas)) || /\scustomHeight="(?:1|true)"/.test(row.attributes)) continue
    const height = Math.max(usual, ...row.cells.map(cell => needed(cell, row).height))
    setHeight(row, height > usual + 1 && height)
  }
}

/**
 * No line of a new text is cut off, even where somebody gave its row a height. `old`: what cells held before. Those `but`
 * have the height that was asked for along with the texts.
 */
export function growRows({ xml }: Sheet, book: WorkbookFile, old: ReadonlyMap<Cell, string>, but: readonly Area[]) {
  const { heightAt, needed } = heightsIn(xml, book)
  for (const row of xml.rows) {
    const texts = row.cells.filter(cell => isTextCell(cell) && cell.inner !== old.get(cell))
    const heights = texts.map(cell => needed(cell, row)).flatMap(({ lines, height }) => (lines > 1 ? height : []))
    const height = Math.max(0, ...heights)
    if (height > heightAt(row.number) + 1 && !isAmong(row, but)) setHeight(row, height)
  }
}

export const isAmong = ({ number }: Row, areas: readonly Area[]) =>
  areas.some(({ top, bottom }) => top < number && number <= bottom + 1)

function setHeight(row: Row, height: number | false): void {
  row.attributes = row.attributes.replace(/\sht="[^"]*"/, '') + (height ? ` ht="${height}"` : '')
}

/** Points. */
export function heightsIn(xml: SheetXml, book: WorkbookFile) {
  const { styles } = book
  const usualSize = styles.sizeOf(0)
  const usual = Number(usually(xml, 'defaultRowHeight') ?? (usualSize * 15) / 11)
  const merged = mergedAreas(xml)
  const heightAt = (number: number) => Number(attributeOf(xml.findRow(number)?.attributes ?? '', 'ht')) || usual
  const linesOf = (cell: Cell, right: number) => {
    let width = 0
    for (let column = cell.column; column <= right; column++) width += widthOf(xml, column).width
    const letters = ((width - 1) * usualSize) / styles.sizeOf(styleOf(cell))
    const paragraphs = shownText(cell, book).split('\n')
    return paragraphs.reduce((lines, text) => lines + Math.max(1, Math.ceil(lettersIn(text) / letters)), 0)
  }
  /** How high the row of a cell has to be for all of its lines. */
  const needed = (cell: Cell, { number }: Row) => {
    const style = styleOf(cell)
    const isWrapped = styles.wraps(style)
    const area = isWrapped && merged.find(area => holds(area, { column: cell.column, row: number - 1 }))
    const { right, bottom } = area || { right: cell.column, bottom: 0 }
    const lines = isWrapped ? linesOf(cell, right) : 1
    let height = (usual * lines * styles.sizeOf(style)) / usualSize
    for (let below = number + 1; lines > 1 && below <= bottom + 1; below++) height -= heightAt(below)
    return { lines, height: Math.min(409, Math.ceil(height)) }
  }
  return { usual, heightAt, needed }
}

export function mergedAreas(xml: SheetXml): Area[] {
  const all = (xml.element('mergeCells') ?? '').matchAll(/\sref="([^"]*)"/g)
  return Array.from(all, ([, cells = '']) => areaOf(cells))
}
