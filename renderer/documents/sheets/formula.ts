import { columnName, columnOf } from './columns'

/** As Excel has it. */
const longest = 8192
const mostRows = 1_048_576
export const mostColumns = 16_384

const cell = String.raw`\$?[A-Z]{1,3}\$?\d{1,7}`
const name = String.raw`[\p{L}_\\][\p{L}\p{M}\p{N}_.?\\]*`
/** Excel quotes those that begin with a digit, LibreOffice doesn't. */
const sheetName = String.raw`[\p{L}\p{N}_\\][\p{L}\p{M}\p{N}_.?\\]*`
const sheet = String.raw`(?:'(?:[^']|'')+'|(?:\[[^[\]]*\])?${sheetName}(?::${sheetName})?|\[[^[\]]*\])!`
/** The cells that a formula names, in a group, and whatever else might be taken for some. */
const pieces = new RegExp(
  [
    '"(?:[^"]|"")*"|#REF!',
    String.raw`(?:${sheet}|(?<!!))(${cell}(?::${cell})?|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d{1,7}:\$?\d{1,7})(?![\p{L}\d_.(![])`,
    String.raw`(?:\d+(?:\.\d*)?|\.\d+)(?:E[-+]?\d+)?(?![\p{L}\d_])`,
    // What only Excel can read, such as the columns of a table: "Sales[Amount]"
    String.raw`(?:${name})?\[(?:[^[\]']|'.|\[(?:[^[\]']|'.){0,300}\]){0,300}\]`,
    `(?:${sheet})?${name}|'+`,
  ].join('|'),
  'gisu',
)

/** A formula as it reads after it was copied so many columns and rows on. */
export function copiedFormula(formula: string, right: number, down: number): string {
  if (formula.length > longest) return formula
  return formula.replace(pieces, (piece, cells) =>
    cells && isOnSheet(cells) ? piece.slice(0, -cells.length) + movedCells(cells, right, down) : piece,
  )
}

/** "YTD2025" and "Tax2000000" are names: no sheet reaches so far. */
function isOnSheet(cells: string): boolean {
  const places = cells.match(/[A-Z]+|\d+/gi) ?? []
  return places.every(place => (/\d/.test(place) ? Number(place) <= mostRows : columnOf(place) < mostColumns))
}

/** What a "$" holds fast stays. */
function movedCells(cells: string, right: number, down: number): string {
  return cells.replace(/\$?(?:[A-Z]+|\d+)/gi, place => {
    if (place.startsWith('$')) return place
    return /\d/.test(place) ? String(Number(place) + down) : columnName(columnOf(place) + right)
  })
}
