import { allInside, attributeOf, parseXml, textInside, type XmlElement } from '../../../shared/office/xml'
import { numberStyles, plainNumber } from '../../../shared/tables/numbers'
import { separatedRows } from '../../../shared/tables/read-tables'
import type { Sheet } from '../sheets/xlsx'
import type { TextBudget } from '../text-budget'

/**
 * The tables of what bookkeeping programs call an Excel file, though it is a web page, a text with tabs or the XML of
 * Excel 2003. None in other texts.
 */
export function writtenSheets(text: string, budget: TextBudget): Sheet[] {
  if (/<Workbook\b/.test(text)) return allInside(parseXml(text), 'Worksheet').map(sheet => xmlSheet(sheet, budget))
  const { rows, separator } = /^\s*</.test(text) ? { rows: rowsOfPage(text), separator: '\t' } : separatedRows(text)
  if (!rows.some(row => row.length > 1)) return []
  const styles = numberStyles(rows, separator)
  const stored = (cell: string, column: number) =>
    (/^0\d|\d{16}/.test(cell) ? null : plainNumber(cell, styles[column] ?? 'either')) ?? cell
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

function rowsOfPage(html: string): string[][] {
  const document = new DOMParser().parseFromString(html, 'text/html')
  const rows = [...document.querySelectorAll('tr')].filter(row => !row.querySelector('table'))
  return rows.map(row =>
    [...row.children].flatMap(cell => {
      const besides = Math.min(100, Number(cell.getAttribute('colspan')) || 1) - 1
      return [(cell.textContent ?? '').replace(/\s+/g, ' ').trim(), ...Array<string>(besides).fill('')]
    }),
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
