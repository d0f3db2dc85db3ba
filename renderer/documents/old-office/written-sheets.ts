import { separatedRows } from '../../../shared/formats/separated-values'
import { allInside, attributeOf, parseXml, textInside, type XmlElement } from '../../../shared/office/xml'
import { htmlAttribute, walkHtml } from '../html'
import type { Sheet } from '../sheets/xlsx'
import type { TextBudget } from '../text-budget'
import { numberStyles, plainNumber } from './written-numbers'

/**
 * The tables of what bookkeeping programs call an Excel file, though it is a web page, a text with tabs or the XML of
 * Excel 2003. None in other texts.
 */
export function writtenSheets(text: string, budget: TextBudget): Sheet[] {
  if (/<Workbook\b/.test(text)) return allInside(parseXml(text), 'Worksheet').map(sheet => xmlSheet(sheet, budget))
  const { rows, separator } = /^\s*</.test(text) ? { rows: rowsOfPage(text), separator: '\t' } : separatedRows(text)
  if (!rows.some(row => row.length > 1)) return []
  const styles = numberStyles(rows, separator)
  const stored = (cell: string, column: number) => plainNumber(cell, styles[column] ?? 'either') ?? cell
  return [
    sheetOf(
      'Sheet1',
      rows.map(row => row.map(stored)),
    ),
  ]
}

const sheetOf = (name: string, rows: string[][]): Sheet => ({
  name,
  rows,
  numbers: rows.map((_, i) => i + 1),
  total: rows.length,
})

interface PageRow {
  cells: { text: string; width: number }[]
  /** It holds a table, and so lays out the page. */
  isAround?: true
}

function rowsOfPage(html: string): string[][] {
  const rows: PageRow[] = []
  /** The last row of each table that is open, the innermost last. */
  const open: (PageRow | undefined)[] = [undefined]
  walkHtml(html, {
    open(name, attributes) {
      const row = open.at(-1)
      if (name === 'table') {
        if (row) row.isAround = true
        open.push(undefined)
      } else if (name === 'tr') rows.push((open[open.length - 1] = { cells: [] }))
      else if (name === 'td' || name === 'th') {
        row?.cells.push({ text: '', width: Math.min(100, Number(htmlAttribute(attributes, 'colspan')) || 1) })
      }
    },
    text(text) {
      const cell = open.at(-1)?.cells.at(-1)
      if (cell) cell.text += text
    },
    close: name => name === 'table' && open.length > 1 && open.pop(),
  })
  return rows
    .filter(({ isAround }) => !isAround)
    .map(({ cells }) =>
      cells.flatMap(({ text, width }) => [text.replace(/\s+/g, ' ').trim(), ...Array<string>(width - 1).fill('')]),
    )
}

function xmlSheet(sheet: XmlElement, budget: TextBudget): Sheet {
  /** Empty ones may be left out: the next one says its place. */
  const placed = <Item>(elements: XmlElement[], read: (element: XmlElement) => Item, empty: Item) =>
    elements.reduce<Item[]>((items, element) => {
      const missing = Number(attributeOf(element.attributes, 'ss:Index') ?? 0) - 1 - items.length
      if (missing > 0) {
        budget.take(missing)
        items.push(...Array<Item>(missing).fill(empty))
      }
      items.push(read(element))
      return items
    }, [])
  const rows = placed(allInside(sheet, 'Row'), row => placed(allInside(row, 'Cell'), storedIn, ''), [])
  return sheetOf(attributeOf(sheet.attributes, 'ss:Name') ?? 'Sheet1', rows)
}

function storedIn(cell: XmlElement): string {
  const [data] = allInside(cell, 'Data')
  const text = data ? textInside(data) : ''
  if (!data || attributeOf(data.attributes, 'ss:Type') !== 'DateTime') return text
  return text.replace(/T00:00:00(?:\.0+)?$|(?<=:\d\d):00(?:\.0+)?$/, '').replace('T', ' ')
}
