import { fieldsOf, isRecord, jsonIn, valueText } from '../../../shared/basics/values'
import { tablesIn } from '../../../shared/tables/read-tables'
import { leadsOut } from '../../documents'

/**
 * Rows as a .csv file for Excel. It takes one without a byte-order mark for one in the system's old encoding, and opens
 * only what is separated as in the user's region. Where commands run, so do programs that expect neither.
 */
export function tableFile(rows: string[][], { commands }: { commands: boolean }, region?: string): Buffer {
  const numbers = new Intl.NumberFormat(region)
  const hasCommas = !commands && numbers.format(1.5) === '1,5'
  const separator = hasCommas || (!commands && /-(?:CH|LI)$/.test(numbers.resolvedOptions().locale)) ? ';' : ','
  const written = (cell: string) => {
    const isUnsafe = !commands && /^[=+@-]/.test(cell) && leadsOut(cell) // with an apostrophe before it, it is a text
    const own = isUnsafe ? `'${cell}` : hasCommas && /^-?\d+\.\d+$/.test(cell) ? cell.replace('.', ',') : cell
    return own.includes(separator) || /["\r\n]/.test(own) ? `"${own.replaceAll('"', '""')}"` : own
  }
  const text = `${rows.map(row => row.map(written).join(separator)).join('\n')}\n`
  return Buffer.from(!commands && /[^\x00-\x7f]/.test(text) ? `\ufeff${text}` : text)
}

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
