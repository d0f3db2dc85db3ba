import { el, escapeXml, wrap } from '../../../shared/office/write-xml'
import { type CellLook, looksIn } from '../../../shared/sheets/cell-looks'
import { ruledLook } from '../../../shared/sheets/conditions'
import { areaOf } from '../../../shared/sheets/formula'
import { formatNumber } from '../../../shared/sheets/number-format'
import { renewResults } from './formulas/results'
import { isNumberCell, storedText, styleOf } from './sheet-xml'
import { WorkbookFile } from './workbook-file'

/** More of a sheet takes its time, and nobody reads it before they say yes. */
const [mostRows, mostColumns] = [300, 60]

/** Its tables as they will look, for a user who is asked about them: the sheets named `first` come before the others. */
export async function workbookPage(bytes: Uint8Array, first: readonly string[]): Promise<string> {
  const book = await WorkbookFile.open(Buffer.from(bytes))
  if (!book) return ''
  const theme = book.file.names.find(name => /theme\/theme\d*\.xml$/i.test(name))
  const looks = looksIn(book.styles.toString(), theme && (await book.file.text(theme)))
  const reckoner = renewResults(book, [])
  const tables = book.sheets.map((sheet, i) => {
    const { xml, name } = sheet
    const view = reckoner.sheets[i]
    const ruled = view && ruledLook(xml.rest, looks.rules, view, reckoner)
    const merged = [...(xml.element('mergeCells') ?? '').matchAll(/\sref="([^"]*)"/g)].map(([, cells = '']) =>
      areaOf(cells),
    )
    const width = Math.min(mostColumns, view?.columns ?? 0)
    const rows = xml.rows.slice(0, mostRows).map(({ number, cells }) => {
      const own = new Map(cells.map(cell => [cell.column, cell]))
      const drawn = Array.from({ length: width }, (_, column) => {
        const area = merged.find(
          ({ left, right, top, bottom }) =>
            column >= left && column <= right && number - 1 >= top && number - 1 <= bottom,
        )
        if (area && (area.left !== column || area.top !== number - 1)) return ''
        const cell = own.get(column)
        const stored = cell ? storedText(cell, book.strings) : ''
        const isNumber = Boolean(stored && cell && isNumberCell(cell))
        const look: CellLook = { ...looks.cells[cell ? styleOf(cell) : 0], ...ruled?.(column, number - 1) }
        const text = isNumber ? (formatNumber(Number(stored), look.format ?? '') ?? stored) : stored
        const span = area && { colspan: area.right - column + 1, rowspan: area.bottom - area.top + 1 }
        return el('td', { ...span, style: cssOf(look, isNumber) || undefined }, escapeXml(text))
      })
      return wrap('tr', ...drawn)
    })
    const title = book.sheets.length > 1 && wrap('h3', escapeXml(name))
    return { isFirst: first.includes(name), html: (title || '') + wrap('table', ...rows) }
  })
  const ordered = tables.toSorted((a, b) => Number(b.isFirst) - Number(a.isFirst))
  return `<!doctype html>${wrap('style', page)}${ordered.map(({ html }) => html).join('')}`
}

/** Short texts stay on one line; the page scrolls. */
const page = `body { margin: 12px; font: 13px sans-serif; color: #1a1a1a; background: #fff }
  table { border-collapse: collapse; margin-bottom: 12px }
  td { padding: 3px 8px; border: 1px solid #ccc; height: 1.3em; white-space: pre; vertical-align: top }`

function cssOf({ fill, color, bold, italic, underline, strike, align }: CellLook, isNumber: boolean): string {
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  return [
    fill && `background: ${fill}`,
    color && `color: ${color}`,
    bold && 'font-weight: bold',
    italic && 'font-style: italic',
    lines && `text-decoration: ${lines}`,
    (align ?? (isNumber && 'right')) && `text-align: ${align ?? 'right'}`,
  ]
    .filter(Boolean)
    .join('; ')
}
