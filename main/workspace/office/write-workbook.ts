/*
 * Turns separated text into the parts of an Excel package. The text is cut into named tables, and
 * each table becomes a worksheet whose cells are typed one at a time as formula, number, date or
 * plain text. The worksheets add to one shared list of looks and their cells refer to it by
 * position, so the stylesheet has to be made after the last worksheet. The HTML preview and the
 * list of formulas kept as text start from the same cutting, so they see the same cells.
 */
import { csvRows } from '../../../shared/csv'
import { el, escapeXml, namespaces, schemas, wrap } from '../../../shared/office/write-xml'
import { translate } from '../../../shared/texts/translate'
import { ellipsize } from '../../../shared/values'
import { OfficePackage, relationship } from '../../shell/disk/office-package'
import { ToolInputError } from '../tool-failure'
import { isFormula, leadsOut, type NumberAt, reckonedCells } from './formula'

interface Cell {
  /** The format of its number; absent for text. */
  format?: string
  /**
   * A formula without its "=", a number without currency sign or commas, a date as a count of
   * days, or trimmed text.
   */
  value: string
  isFormula?: boolean
}

const workbook = 'xl/workbook.xml'
const main = `${schemas}/spreadsheetml/2006/main`

/** Separated values as an Excel file, in which numbers and dates are what they are. */
export function writeWorkbook(text: string): OfficePackage {
  const file = new OfficePackage()
  // The position in this list is the style number of a cell. Looks are only appended, so numbers
  // already written stay right.
  const looks = ['text General'] // the first is that of empty cells
  const sheets = sheetsIn(text)
  sheets.forEach(({ rows }, i) => {
    file.putXml(sheetPart(i), sheetOf(rows, looks), 'spreadsheetml.worksheet+xml')
  })
  file.putXml('xl/styles.xml', stylesOf(looks), 'spreadsheetml.styles+xml')
  const listed = sheets.map(({ name }, i) => el('sheet', { name, sheetId: i + 1, 'r:id': `sheet${i}` }))
  file.putXml(
    workbook,
    el(
      'workbook',
      { xmlns: main, 'xmlns:r': namespaces.r },
      wrap('sheets', ...listed),
      '<calcPr calcId="0" fullCalcOnLoad="1"/>',
    ),
    'spreadsheetml.sheet.main+xml',
    [
      ...sheets.map((_, i) => relationship(`sheet${i}`, 'worksheet', workbook, sheetPart(i))),
      relationship('styles', 'styles', workbook, 'xl/styles.xml'),
    ],
  )
  file.setRelationships('', [relationship('workbook', 'officeDocument', '', workbook)])
  return file
}

/** Its tables, for a user who is asked about them. */
export function workbookPage(text: string): string {
  const look = `body { margin: 12px; font: 13px sans-serif } table { border-collapse: collapse }
    td { padding: 3px 8px; border: 1px solid #ccc; white-space: pre-wrap }`
  const tables = sheetsIn(text).map(({ name, rows }, _, { length }) => {
    const lines = rows.map(row => wrap('tr', ...row.map(cell => wrap('td', escapeXml(cell)))))
    return (length > 1 ? wrap('h3', escapeXml(name)) : '') + wrap('table', lines.join(''))
  })
  return `<!doctype html>${wrap('style', look)}${tables.join('')}`
}

/** Formulas that become text. */
export function formulasAsText(text: string): string[] {
  const cells = sheetsIn(text).flatMap(({ rows }) => rows.flat())
  // The same two tests on trimmed text decide in `formulaCell`, so the two must change together.
  return cells.map(cell => cell.trim()).filter(cell => cell.startsWith('=') && leadsOut(cell))
}

const sheetPart = (i: number) => `xl/worksheets/sheet${i + 1}.xml`

/** Several sheets stand under their names, as the model reads those of a file. */
function sheetsIn(text: string): { name: string; rows: string[][] }[] {
  // Splitting by a pattern with one group gives the text before the first title, then title and
  // table by turns: "--- X ---" between two tables gives first table, "X", second table. A byte
  // order mark would keep a title on the very first line from matching.
  const [first = '', ...others] = text.replace(/^\ufeff/, '').split(/^--- (?:工作表：)?(.+?) ---\r?\n/m)
  const tables = first.trim() ? [['Sheet1', first]] : []
  for (let i = 0; i < others.length; i += 2) tables.push([others[i] ?? '', others[i + 1] ?? ''])
  const names = new Set<string>()
  return tables.map(([title = '', table = '']) => {
    // Excel refuses these characters in a sheet's name, and an apostrophe at either end. It allows
    // 31 characters, so 28 leave room for an ending such as " 12".
    const plain =
      title
        .replace(/[[\]:*?/\\]|^'|'$/g, ' ')
        .trim()
        .slice(0, 28) || 'Sheet'
    let name = plain
    // Excel ignores case here: after "Sales", a second "sales" becomes "sales 2".
    for (let i = 2; names.has(name.toLowerCase()); i++) name = `${plain} ${i}`
    names.add(name.toLowerCase())
    // The first line alone decides, so a tab further down doesn't split a table with commas.
    const line = table.trim().split('\n', 1)[0] ?? ''
    return { name, rows: csvRows(table.trim(), line.includes('\t') ? '\t' : ',') }
  })
}

function sheetOf(rows: readonly string[][], looks: string[]): string {
  const [first = [], second] = rows
  // Formulas have a format too, so a first row with one is no head. Empty cells don't count
  // against it, but a lone row is never one.
  const hasHead = Boolean(second) && first.every(text => !cellOf(text).format)
  const numbers = numbersIn(rows)
  const widths: number[] = []
  /** Of the last number in each column: a sum below looks like it. */
  const formats: string[] = []
  const written = rows.map((row, i) => {
    const cells = row.map((text, j) => {
      if (!text) return ''
      const cell = cellOf(text)
      // The longest line counts, and a character beyond Latin-1 takes the room of two: "单价A" makes
      // 5.
      const letters = Math.max(...text.split('\n').map(line => line.replace(/[^\x00-\xff]/g, '00').length))
      // A formula's length says nothing about its result. A column of formulas alone leaves a hole
      // here.
      if (!cell.isFormula) widths[j] = Math.max(widths[j] ?? 0, letters)
      const kind = hasHead && i === 0 ? 'bold' : letters > widest || text.includes('\n') ? 'wrap' : 'text'
      // Below "$3.50", a sum is shown as "$"#,##0.00 too. Dates are left out, since a sum or count
      // under them is seldom a date.
      if (cell.format && !cell.isFormula && !cell.format.startsWith('yyyy')) formats[j] = cell.format
      const look = `${kind} ${(cell.isFormula && formats[j]) || (cell.format ?? 'General')}`
      if (!looks.includes(look)) looks.push(look)
      const place = { r: `${columnName(j)}${i + 1}`, s: looks.indexOf(look) }
      if (cell.isFormula) {
        // Programs that don't calculate show this stored result. Without one, the cell has its
        // formula alone.
        const result = numbers(j, i)
        return el(
          'c',
          place,
          wrap('f', escapeXml(cell.value)),
          result !== null && !Number.isNaN(result) && wrap('v', String(result)),
        )
      }
      if (cell.format) return el('c', place, wrap('v', cell.value))
      return el('c', { ...place, t: 'inlineStr' }, wrap('is', el('t', { 'xml:space': 'preserve' }, escapeXml(text))))
    })
    return el('row', { r: i + 1 }, ...cells)
  })
  // `Array.from` visits holes as well, where 8 steps in; `map` would skip them. 20 letters give a
  // width of 22, and 70 give 60, where the text wraps.
  const columns = Array.from(widths, (width = 8, i) =>
    el('col', { min: i + 1, max: i + 1, width: Math.min(widest, Math.max(9, width + 2)), customWidth: 1 }),
  )
  const frozen = '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>'
  return el(
    'worksheet',
    { xmlns: main },
    wrap('sheetViews', el('sheetView', { workbookViewId: 0 }, hasHead && frozen)),
    columns.length > 0 && wrap('cols', ...columns),
    wrap('sheetData', written.join('')),
  )
}

function numbersIn(rows: readonly string[][]): NumberAt {
  return reckonedCells((column, row) => {
    const text = rows[row]?.[column]
    if (!text) return null
    const cell = cellOf(text)
    // Dates count as their day numbers. Text gives undefined, unlike the null of an empty cell.
    return cell.isFormula ? cell.value : cell.format ? Number(cell.value) : undefined
  })
}

/** A column, in letters. Longer texts take several lines. */
const widest = 60

export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  // One is taken off because no letter stands for zero: 26 gives "AA", 701 gives "ZZ".
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}

/** Longer numbers, and those that begin with a zero, are names: of a card, a telephone. */
const number = /^(-?)([$£€¥￥]?)(-?)((?:0|[1-9]\d{0,14}|[1-9]\d{0,2}(?:,\d{3})+)(?:\.(\d{1,10}))?)(%?)$/
const day = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[ T](\d{1,2}):(\d{2})(?::\d{2})?)?$/

export function cellOf(written: string): Cell {
  const text = written.trim()
  if (text.startsWith('=')) return formulaCell(text)
  const [, minus, sign, inner, digits = '', rest = '', percent] = number.exec(text) ?? []
  if (digits) {
    // As many zeros as decimals were written: "$1,234.50" gets "$"#,##0.00 and the value 1234.5.
    const decimals = rest && `.${'0'.repeat(rest.length)}`
    const plain = Number(digits.replaceAll(',', '')) * (minus || inner ? -1 : 1)
    const grouped = digits.includes(',') || sign ? `#,##0${decimals}` : decimals ? `0${decimals}` : '0'
    const format = sign ? `"${sign}"${grouped}` : percent ? `0${decimals}%` : grouped
    // "12.5%" is stored as 0.125. Fifteen digits drop the noise that binary division may leave.
    return { format, value: String(percent ? Number((plain / 100).toPrecision(15)) : plain) }
  }
  const date = day.exec(text)
  const [year = 0, month = 0, date1 = 0, hour = 0, minute = 0] = (date ?? []).slice(1).map(part => Number(part ?? 0))
  const time = Date.UTC(year, month - 1, date1, hour, minute)
  // `Date.UTC` rolls over: 2024-02-30 becomes 1 March, its month differs, and it stays text.
  if (!date || year < 1901 || new Date(time).getUTCMonth() !== month - 1) return { value: text }
  // Days since 1970, moved to Excel's count: "1970-01-02 12:00" is 1.5 + 25569 = 25570.5. UTC
  // keeps the computer's time zone out.
  return { format: date[4] ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd', value: String(time / 86_400_000 + 25_569) }
}

/** Excel opens no file with a broken formula. */
function formulaCell(text: string): Cell {
  if (leadsOut(text)) return { value: text }
  const value = text.slice(1).replace(newer, '_xlfn.$&')
  if (isFormula(text.slice(1))) return { format: 'General', value, isFormula: true }
  // With a cell address or a call in it, a formula was meant, and the error stops the whole file.
  // A line such as "=====" has neither.
  if (!/[A-Z]\$?\d|[A-Z]\(/i.test(text)) return { value: text }
  throw new ToolInputError(translate('公式写得不对：{0}', ellipsize(text, 200)))
}

/**
 * Excel stores these with a prefix, as _xlfn.XLOOKUP, and may not know the bare name when it opens
 * the file.
 */
const newer = /\b(?:XLOOKUP|XMATCH|TEXTJOIN|CONCAT|IFS|SWITCH|MAXIFS|MINIFS)(?=\()/g

function stylesOf(looks: readonly string[]): string {
  // Each kind has four letters and a space, which `slice(5)` cuts off; a new kind must too. Custom
  // formats are numbered from 164.
  const formats = looks.map((look, i) => el('numFmt', { numFmtId: 164 + i, formatCode: look.slice(5) }))
  const cells = looks.map((look, i) => {
    const format = { numFmtId: look.endsWith(' General') ? 0 : 164 + i, applyNumberFormat: 1 }
    const font = { fontId: look.startsWith('bold') ? 1 : 0, fillId: 0, borderId: 0, xfId: 0 }
    return el('xf', { ...format, ...font }, look.startsWith('wrap') && '<alignment vertical="top" wrapText="1"/>')
  })
  const font = '<sz val="11"/><name val="Calibri"/>'
  return el(
    'styleSheet',
    { xmlns: main },
    el('numFmts', { count: formats.length }, ...formats),
    el('fonts', { count: 2 }, wrap('font', font), wrap('font', '<b/>', font)),
    '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
    '<borders count="1"><border/></borders>',
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    el('cellXfs', { count: cells.length }, ...cells),
    '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
  )
}
