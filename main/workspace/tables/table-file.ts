import { fieldsOf, isRecord, jsonIn, valueText } from '../../../shared/basics/values'
import { tablesIn } from '../../../shared/tables/read-tables'
import { withoutWaysOut } from '../sheets/formulas/ways-out'

/**
 * Rows as a .csv file. Excel takes one without a byte-order mark for one in the system's old encoding; where commands
 * run, so do programs that would read the mark as a part of the first title.
 */
export function tableFile(rows: string[][], { commands }: { commands: boolean }): Buffer {
  const text = `${rows.map(row => row.map(quoted).join(',')).join('\n')}\n`
  if (commands) return Buffer.from(text)
  return Buffer.from(`${/[^\x00-\x7f]/.test(text) ? '\ufeff' : ''}${withoutWaysOut(text)}`)
}

const quoted = (cell: string) => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)

/** The table that a value is: lists of cells, objects with the same fields, or lines with separators. Else none. */
export function rowsIn(value: string): string[][] {
  const list = jsonIn(value)
  const rows = Array.isArray(list) ? rowsOf(list) : (tablesIn('result.csv', value)[0]?.rows ?? [])
  return rows.every(row => row.length === rows[0]?.length) ? rows : []
}

function rowsOf(list: unknown[]): string[][] {
  const [first] = list
  if (!isRecord(first)) return list.map(row => [row].flat().map(valueText))
  const titles = Object.keys(first)
  return [titles, ...list.map(row => titles.map(title => valueText(fieldsOf(row)[title])))]
}
