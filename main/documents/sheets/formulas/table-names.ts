/*
 * Turns references to tables in a formula into plain cell areas. The formula is cut into pieces, a
 * table's piece is looked up by its name, and its brackets are worked out into columns and rows. A
 * reference that can't be resolved stays as it was written.
 */
import { type Area, piecesOf } from '../../../../shared/sheets/formula'
import { cellsText } from '../../../../shared/sheets/references'
import type { NamedTable } from '../workbook-file'

/** Has a formula say "C2:C9" for "Sales[Amount]". `row`: its own one, from 0. */
export function withoutTableNames(formula: string, row: number, tables: readonly NamedTable[]): string {
  const pieces = formula.includes('[') ? piecesOf(formula) : null
  const written = pieces?.map(({ kind, text }) => {
    const at = text.indexOf('[')
    const table = kind === 'other' && tables.find(({ name }) => name.toLowerCase() === text.slice(0, at).toLowerCase())
    const area = table && areaIn(table, text.slice(at + 1, -1), row)
    return area ? `'${table.sheet.replaceAll("'", "''")}'!${cellsText(area)}` : text
  })
  return written?.join('') ?? formula
}

function areaIn({ area, columns, heads, totals }: NamedTable, inner: string, row: number): Area | undefined {
  // "[#This Row],[Amount]" gives two words, a bare "Amount" one, and empty brackets none. An
  // apostrophe makes the next character a plain one, so it can't close a bracket.
  const inBrackets = [...inner.matchAll(/\[((?:[^[\]']|'.)*)\]/gs)].map(([, word = '']) => word)
  const words = (inBrackets.length > 0 ? inBrackets : inner ? [inner] : []).map(word =>
    word.startsWith('#') ? word : word.replace(/'(.)/gs, '$1'),
  )
  const rows = words.filter(word => word.startsWith('#')).map(word => word.toLowerCase())
  const places = words
    .filter(word => !word.startsWith('#'))
    .map(word => columns.findIndex(column => column.toLowerCase() === word.toLowerCase()))
  if (places.includes(-1)) return
  // For a table in A1:C10 with one heading row and one totals row, these are the rows 1 to 8, from
  // 0; with Amount as its third column that gives C2:C9.
  const data = { top: area.top + heads, bottom: area.bottom - totals }
  const parts: Record<string, { top: number; bottom: number }> = {
    '#all': area,
    '#data': data,
    '#headers': { top: area.top, bottom: area.top + heads - 1 },
    '#totals': { top: area.bottom, bottom: area.bottom },
    '#this row': { top: row, bottom: row },
  }
  const spans = rows.length > 0 ? rows.flatMap(name => parts[name] ?? []) : [data]
  // Row words that aren't known add no span; with none left the reference stays untouched.
  if (spans.length === 0) return
  return {
    left: area.left + (places.length > 0 ? Math.min(...places) : 0),
    right: places.length > 0 ? area.left + Math.max(...places) : area.right,
    top: Math.min(...spans.map(span => span.top)),
    bottom: Math.max(...spans.map(span => span.bottom)),
  }
}
