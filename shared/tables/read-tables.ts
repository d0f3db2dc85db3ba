import { fileFacts, fileKind } from '../formats/file-kinds'
import { withoutTextMark } from '../sheets/sheet-text'
import { csvRows } from './csv'
import { type NumberStyle, numberStyles } from './numbers'

export interface Table {
  /** The file's, and the sheet's where there are several. */
  name: string
  rows: string[][]
  /** Stands between the cells of a row, if that is no comma. */
  separator?: string
  /** Of each column. Workbooks have none: there, each text may be written in its own way. */
  styles?: NumberStyle[]
}

/** The tables in the text of a file; none in what is no table. */
export function tablesIn(path: string, text: string): Table[] {
  if (fileKind(path) === 'table') {
    const { rows, separator } = separatedRows(text)
    return [{ name: path, rows, separator, styles: numberStyles(rows, separator) }]
  }
  if (fileFacts(path)?.office !== 'xlsx') return []
  // Workbooks are read as text, with tabs between the cells.
  const [, ...sheets] = text.split(/^--- 工作表：(.*) ---$/m)
  return sheets.flatMap((sheet, i) => {
    if (i % 2 === 0) return []
    const rows = sheet.split('\n').map(line => line.split('\t').map(withoutTextMark))
    return { name: sheets.length > 2 ? `${path} (${sheets[i - 1]})` : path, rows, separator: '\t' }
  })
}

/** The rows of a .csv or .tsv file. "sep=;" in the first line is for Excel. */
export function separatedRows(text: string): { rows: string[][]; separator: string } {
  const [mark = '', given] = /^\ufeff?sep=(.)\r?\n/.exec(text) ?? []
  const separator = given ?? separatorOf(text)
  return { rows: csvRows(text.slice(mark.length), separator), separator }
}

/** The text of a file with the mark that tells its separator. */
export const withSeparator = (text: string) =>
  /^\ufeff?sep=/.test(text) ? text : `sep=${separatorOf(text)}\n${text.replace(/^\ufeff/, '')}`

/**
 * What stands equally often in the most of the first lines. Above a table there may be a title; but below the title of a
 * single column, a few words may have semicolons, but no tabs.
 */
export function separatorOf(text: string): string {
  const lines = text.split('\n', 20).map(line => line.replace(/(?<=(?:^|[\t;,|])\s*)"[^"]*"/g, ''))
  const ranks = ['\t', ';', ',', '|'].map(sign => {
    const counts = lines.map(line => line.split(sign).length - 1).filter(Boolean)
    const alike = (count: number) => counts.filter(one => one === count).length
    const usual = counts.reduce((best, count) => (alike(count) > alike(best) ? count : best), 0)
    return { sign, lines: alike(usual), usual }
  })
  const likely = ranks.filter(
    ({ sign, lines: count }) => sign === ',' || count > (sign === '\t' ? 0 : 2) || lines[0]?.includes(sign),
  )
  return likely.reduce((a, b) => ((b.lines - a.lines || b.usual - a.usual) > 0 ? b : a)).sign
}
