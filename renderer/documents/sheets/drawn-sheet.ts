/*
 * Prepares a sheet for drawing: it formats the numbers, gives each row looks for the full width of
 * the sheet, and finds column widths, merged cells and direction in the sheet's XML. The texts are
 * replaced in the rows that were passed in, and the returned sheet shares those rows.
 */
import { attributeOf } from '../../../shared/office/xml'
import type { CellLook } from './cell-looks'
import { columnOf } from './columns'
import { formatNumber } from './number-format'
import type { Sheet } from './xlsx'

/** Its texts as the cells show them, each with its look. */
export function drawnSheet(
  { cells = new Map(), ...sheet }: Sheet,
  looks: CellLook[],
  xml: string,
  since1904: boolean,
): Sheet {
  const width = sheet.rows.reduce((most, row) => Math.max(most, row.length), 0)
  const widths: number[] = []
  for (const [, attributes = ''] of xml.matchAll(/<col(\s[^<>]*?)\/?>/g)) {
    const [min = 0, max = 0, letters = 0] = ['min', 'max', 'width'].map(name => Number(attributeOf(attributes, name)))
    // Columns count from 1 in the file. A range may run on to the last possible column, so it is
    // cut at the widest row.
    for (let column = min; letters > 0 && column <= Math.min(max, width); column++) widths[column - 1] = letters
  }
  /** By the cell where each begins. */
  const spans = new Map<string, number>()
  for (const [, left = '', top, right = ''] of xml.matchAll(/<mergeCell\s[^<>]*?ref="([A-Z]+)(\d+):([A-Z]+)/g)) {
    const span = columnOf(right) - columnOf(left) + 1
    // B2:D2 gives 3 - 1 + 1 = 3. A merge within one column is not kept.
    if (span > 1) spans.set(`${columnOf(left)} ${top}`, span)
  }
  /** One record for all cells that look alike. */
  const known = new Map<string, CellLook>()
  const drawn = sheet.rows.map((texts, i) => {
    const number = sheet.numbers[i] ?? 0
    return Array.from({ length: width }, (_, column) => {
      const cell = cells.get(number)?.[column]
      const own = looks[cell?.style ?? 0]
      const value = cell?.number
      const text = value === undefined || since1904 ? null : formatNumber(value, own?.format ?? '')
      // Otherwise the text that the row already has stays.
      if (text !== null) texts[column] = text
      const span = spans.get(`${column} ${number}`)
      // `own` comes after the alignment of numbers, so that a style's `align` wins.
      const look = {
        ...(value !== undefined && { align: 'right' }),
        ...own,
        ...(span && { span }),
      }
      // Used up by now; left in, it would keep cells that look alike from sharing a record.
      delete look.format
      const key = JSON.stringify(look)
      if (key === '{}') return undefined
      if (!known.has(key)) known.set(key, look)
      return known.get(key)
    })
  })
  const rightToLeft = /<sheetView\s[^<>]*\brightToLeft="(?:1|true)"/.test(xml)
  return { ...sheet, looks: drawn, widths, ...(rightToLeft && { rightToLeft }) }
}
