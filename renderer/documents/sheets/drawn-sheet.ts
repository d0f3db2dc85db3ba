import { attributeOf } from '../../../shared/office/xml'
import type { CellLook } from '../../../shared/sheets/cell-looks'
import { ruledLook } from '../../../shared/sheets/conditions'
import { areaOf } from '../../../shared/sheets/formula'
import { formatNumber } from '../../../shared/sheets/number-format'
import { Reckoner, type SheetCells } from '../../../shared/sheets/reckon'
import type { Sheet } from './xlsx'

interface Looks {
  cells: CellLook[]
  rules: CellLook[]
}

/** Its texts as the cells show them, each with its look, also that of conditions. */
export function drawnSheet(
  { cells = new Map(), ...sheet }: Sheet,
  looks: Looks,
  xml: string,
  since1904: boolean,
): Sheet {
  const width = sheet.rows.reduce((most, row) => Math.max(most, row.length), 0)
  const view: SheetCells = {
    name: sheet.name,
    columns: width,
    rows: sheet.numbers.at(-1) ?? 0,
    at: (column, row) => cells.get(row + 1)?.[column]?.value ?? null,
  }
  const rest = xml.includes('<conditionalFormatting') ? xml.replace(/<sheetData>[\s\S]*<\/sheetData>/, '') : ''
  const ruled = rest ? ruledLook(rest, looks.rules, view, new Reckoner([view])) : undefined
  const widths: number[] = []
  for (const [, attributes = ''] of xml.matchAll(/<col(\s[^<>]*?)\/?>/g)) {
    const [min = 0, max = 0, letters = 0] = ['min', 'max', 'width'].map(name => Number(attributeOf(attributes, name)))
    for (let column = min; letters > 0 && column <= Math.min(max, width); column++) widths[column - 1] = letters
  }
  const spans = new Map<string, number>()
  for (const [, cells = ''] of xml.matchAll(/<mergeCell\s[^<>]*?ref="([^"]*)"/g)) {
    const { left, right, top } = areaOf(cells)
    if (right > left) spans.set(`${left} ${top}`, right - left + 1)
  }
  /** One record for all cells that look alike. */
  const known = new Map<string, CellLook>()
  const drawn = sheet.rows.map((texts, i) => {
    const number = sheet.numbers[i] ?? 0
    return Array.from({ length: width }, (_, column) => {
      const cell = cells.get(number)?.[column]
      const own = looks.cells[cell?.style ?? 0]
      const isNumber = typeof cell?.value === 'number'
      const text = isNumber && !since1904 ? formatNumber(cell.value as number, own?.format ?? '') : null
      if (text !== null) texts[column] = text
      const span = spans.get(`${column} ${number - 1}`)
      const look = {
        ...(isNumber && { align: 'right' }),
        ...own,
        ...ruled?.(column, number - 1),
        ...(span && { span }),
      }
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
