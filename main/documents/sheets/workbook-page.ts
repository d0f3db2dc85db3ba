import { lineRuns } from '../../../shared/edits/line-runs'
import { el, escapeXml, wrap } from '../../../shared/office/write-xml'
import { attributeOf } from '../../../shared/office/xml'
import { type CellLook, looksIn } from '../../../shared/sheets/cell-looks'
import { ruledLook } from '../../../shared/sheets/conditions'
import { formatNumber } from '../../../shared/sheets/number-format'
import { linesBetween } from '../../../shared/sheets/sheet-text'
import { lettersTooMany, mergedAreas, widthOf } from './cells/cell-room'
import { renewResults } from './formulas/results'
import { isNumberCell, storedText, styleOf } from './sheet-xml'
import { WorkbookFile } from './workbook-file'

/** More of a sheet takes its time, and nobody reads it before they say yes. */
const [mostRows, mostColumns] = [300, 60]

/**
 * Its tables as they will look, for a user who is asked about them: the sheets named `first` come before the others. Cells
 * that looked otherwise in the `old` file are marked, as are the names of new sheets, and the first mark is the target
 * "changed". What the cells of its row are called stays in view beside it.
 */
export async function workbookPage(bytes: Uint8Array, first: readonly string[], old?: Uint8Array): Promise<string> {
  const before = new Map(old && (await drawnSheets(old)).map(sheet => [sheet.name, sheet]))
  const tables = (await drawnSheets(bytes)).map(sheet => {
    const { name, start } = sheet
    const title = old && !before.has(name) ? start.replace('<h3', '<h3 class="changed"') : start
    const html = `${title}${withNames(withMarks(before.get(name) ?? sheet, sheet), sheet.widths).join('')}</table>`
    return { isFirst: first.includes(name), html }
  })
  const ordered = tables.toSorted((a, b) => Number(b.isFirst) - Number(a.isFirst))
  const html = ordered.map(({ html }) => html).join('')
  return `<!doctype html>${wrap('style', page)}${html.replace(/<(?:td|h3) class="changed"/, '$& id="changed"')}`
}

const cellsOf = (row = '') => row.replace('</tr>', '').split(/(?=<td)/)

/** With the first words of the first marked row, and all that stands above and below them, as names of the rows. */
function withNames(rows: readonly string[], widths: readonly number[]): string[] {
  const marked = cellsOf(rows.find(row => row.includes('<td class="changed"')))
  const at = marked.findIndex(cell => /^<td(?! class)[^<>]*>[^<]*\p{L}/u.test(cell))
  const isLeft = at > 0 && at < marked.findIndex(cell => cell.startsWith('<td class="changed"'))
  const isWhole = marked.length === widths.length + 1
  if (!isLeft || !isWhole || (widths[at - 1] ?? 0) > widestName) return [...rows]
  return rows.map(row => {
    const cells = cellsOf(row)
    if (cells.length !== marked.length) return row
    return `${cells.map((cell, i) => (i === at ? cell.replace(/^<td(?! class)/, '<td class="name"') : cell)).join('')}</tr>`
  })
}

function withMarks(old: DrawnSheet, { rows: drawn, rules, plain }: DrawnSheet): string[] {
  // The colour that a rule gives a whole row only follows from the cell that changed.
  const [before, after] = old.rules === rules ? [old.plain, plain] : [old.rows, drawn]
  let [i, j] = [0, 0]
  let gone: readonly string[] = []
  return lineRuns(before, after).flatMap(({ t, count }) => {
    if (t !== '+') {
      gone = t === '-' ? before.slice(i, i + count) : []
      i += count
      if (t === '-') return []
    }
    const start = j
    j += count
    if (t === ' ') return drawn.slice(start, j)
    return after.slice(start, j).map((row, at) => {
      const old = cellsOf(gone.length === count ? gone[at] : '') // else nobody can say which row was which
      const same = staying(old, cellsOf(row))
      const marked = cellsOf(drawn[start + at]).map((cell, column) =>
        column === 0 || same[column] ? cell : cell.replace('<td', '<td class="changed"'),
      )
      return `${marked.join('')}</tr>`
    })
  })
}

/** Which cells of a row are as they were. Where a column came in or went, others stand in another place. */
function staying(old: readonly string[], cells: readonly string[]): boolean[] {
  const plain = (cell: string) => cell.replace(/ colspan="\d+"| data-cut="1"/g, '').replace('<td></td>', '<td/>')
  const [before, after] = [old.map(plain), cells.map(plain)]
  if (before.length < 2 || before.length === after.length)
    return after.map((cell, i) => cell === (before[i] ?? '<td/>'))
  const same = lineRuns(before, after).flatMap(({ t, count }) =>
    t === '-' ? [] : Array<boolean>(count).fill(t === ' '),
  )
  return same.map((one, i) => one || /^<td[^<>]*\/>$/.test(after[i] ?? ''))
}

interface DrawnSheet {
  name: string
  /** What stands before its rows. */
  start: string
  rows: string[]
  /** Of its columns, against the size of the letters. */
  widths: number[]
  /** The rows without the looks that its rules give them. */
  plain: string[]
  rules: string
}

async function drawnSheets(bytes: Uint8Array): Promise<DrawnSheet[]> {
  const book = await WorkbookFile.open(Buffer.from(bytes))
  if (!book) return []
  const theme = book.file.names.find(name => /theme\/theme\d*\.xml$/i.test(name))
  const looks = looksIn(book.styles.toString(), theme && (await book.file.text(theme)))
  const usualSize = book.styles.sizeOf(0)
  const reckoner = renewResults(book, [])
  return book.sheets.map((sheet, i) => {
    const { xml, name } = sheet
    const view = reckoner.sheets[i]
    const ruled = view && ruledLook(xml.rest, looks.rules, view, reckoner)
    const merged = mergedAreas(xml)
    const width = Math.min(mostColumns, view?.columns ?? 0)
    let above = 0
    const drawn = xml.rows.slice(0, mostRows).flatMap(({ number, attributes, cells }) => {
      const empty = linesBetween(above, number).map(() => {
        const row = wrap('tr', '<td></td>'.repeat(width))
        return { row, plain: row }
      })
      above = number
      const cellAt = new Map(cells.map(cell => [cell.column, cell]))
      const boxes = Array.from({ length: width }, (_, column) => {
        const area = merged.find(
          ({ left, right, top, bottom }) =>
            column >= left && column <= right && number - 1 >= top && number - 1 <= bottom,
        )
        if (area && (area.left !== column || area.top !== number - 1)) return { ruled: '', plain: '' }
        const cell = cellAt.get(column)
        const stored = cell ? storedText(cell, book.strings) : ''
        const isNumber = Boolean(stored && cell && isNumberCell(cell))
        const own = looks.cells[cell ? styleOf(cell) : 0]
        const look: CellLook = { ...own, ...ruled?.(column, number - 1) }
        const isTooLong = cell && !area && lettersTooMany(cell, xml, book) > 0
        const text = isNumber ? (formatNumber(Number(stored), look.format ?? '') ?? stored) : stored
        const span = area && { colspan: area.right - column + 1, rowspan: area.bottom - area.top + 1 }
        const isCut = text && !look.wraps && cellAt.get((area?.right ?? column) + 1)?.inner // else it runs over the next cell
        const boxOf = (look: CellLook = {}) => {
          const box = { ...span, 'data-cut': isCut ? 1 : undefined, style: cssOf(look, isNumber) || undefined }
          return el('td', box, isTooLong ? '###' : escapeXml(text))
        }
        return { ruled: boxOf(look), plain: boxOf(own) }
      })
      const height = Number(attributeOf(attributes, 'ht')) / usualSize
      const rowOf = (cells: string[]) => el('tr', { style: height > 0 && `height: ${height.toFixed(2)}em` }, ...cells)
      return [...empty, { row: rowOf(boxes.map(({ ruled }) => ruled)), plain: rowOf(boxes.map(({ plain }) => plain)) }]
    })
    const columns = Array.from({ length: width }, (_, column) => (widthOf(xml, column).width || 1) * letterWidth)
    const whole = columns.reduce((sum, one) => sum + one, 0)
    const title = book.sheets.length > 1 && wrap('h3', escapeXml(name))
    const sizes = columns.map(one => el('col', { style: `width: ${one.toFixed(1)}em` }))
    return {
      name,
      start: `${title || ''}<table style="width: ${whole.toFixed(1)}em">${sizes.join('')}`,
      widths: columns,
      rows: drawn.map(({ row }) => row),
      plain: drawn.map(({ plain }) => plain),
      rules: [...xml.rest.matchAll(/<cfRule\b[^<>]*>/g)].join(''),
    }
  })
}

/** Of a digit, against the size of the letters: columns are so many digits wide. */
const letterWidth = 0.56

/** A wider column would hide what changed. */
const widestName = 20

const page = `body { margin: 12px; font: 13px sans-serif; color: #1a1a1a; background: #fff }
  table { border-collapse: collapse; table-layout: fixed; margin-bottom: 12px }
  td { padding: 0 3px; border: 1px solid #ccc; height: 1.4em; line-height: 1.3; white-space: pre; vertical-align: bottom }
  h3 { width: fit-content }
  [data-cut] { overflow: hidden }
  .changed { border: 2px solid #1a7f37; scroll-margin: 7em ${widestName + 1}em }
  .name { position: sticky; left: -2px; background: #fff; box-shadow: inset 0 0 0 .5px #ccc }`

function cssOf(look: CellLook, isNumber: boolean): string {
  const { fill, color, bold, italic, underline, strike, align, vertical, scale, wraps } = look
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  return [
    fill && `background: ${fill}`,
    color && `color: ${color}`,
    bold && 'font-weight: bold',
    italic && 'font-style: italic',
    scale && `font-size: ${scale.toFixed(2)}em`,
    wraps && 'white-space: pre-wrap',
    lines && `text-decoration: ${lines}`,
    vertical && `vertical-align: ${vertical}`,
    (align ?? (isNumber && 'right')) && `text-align: ${align ?? 'right'}`,
  ]
    .filter(Boolean)
    .join('; ')
}
