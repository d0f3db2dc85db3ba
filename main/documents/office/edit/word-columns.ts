/*
 * Lets a Word table gain columns without losing its look. The first table in the new text is
 * compared by its heading row with the tables of the xml, and the first that fits is rebuilt from
 * its own cells, with empty ones in the new columns. The words of new columns are not written
 * here: they go back in the text, one line per cell, so the returned xml and text belong together.
 * Null leaves both as they were.
 */
import { textLines, textOf } from '../../../../shared/office/text-lines'
import type { Revisions } from './revisions'
import { runLook } from './word-runs'
import { cellSettings, isTable, tableRows, textWidth } from './word-tables'

const tableEnd = '</w:tbl>'
const plainRows = /<w:tr[ >](?:(?!<w:tr[ >])[\s\S])*?<\/w:tr>/g
const plainCells = /<w:tc[ >](?:(?!<w:tc[ >])[\s\S])*?<\/w:tc>/g

/**
 * Where an edit writes a table anew that only has more columns: the table with these, still empty, and the edit with each
 * cell on its line, as they are read.
 */
export function withNewColumns(xml: string, text: string, revisions?: Revisions): { xml: string; text: string } | null {
  const lines = text.split('\n')
  const at = lines.findIndex(isTable)
  if (at < 0) return null
  const [head = [], , ...rows] = tableRows(lines[at] ?? '').map(cells => cells.map(cell => cell.replaceAll('**', '')))
  let end = 0
  // Each piece stops at a closing tag, so the last `<w:tbl>` in it opens the innermost table
  // closed there. `end` must still be the offset of the piece when `index` is worked out.
  for (const above of xml.split(tableEnd).slice(0, -1)) {
    const start = above.lastIndexOf('<w:tbl>')
    const index = end + start
    end += above.length + tableEnd.length
    if (start < 0) continue // another one lies in it
    const table = xml.slice(index, end)
    const read = textLines(table, 'w').map(({ pieces }) => textOf(pieces))
    const own = Array.from((table.match(plainRows)?.[0] ?? '').matchAll(plainCells), ([cell]) =>
      textLines(cell, 'w')
        .map(({ pieces }) => textOf(pieces))
        .join('\n'),
    )
    let kept = 0
    // Old headings must turn up in their order: with Name, Price before and Name, Qty, Price now,
    // `places` is 0, undefined, 1 and `kept` is 2.
    const places = head.map(cell => (cell === own[kept] ? kept++ : undefined))
    const isSame = kept > 1 && kept === own.length && head.length > kept
    // If the old lines still stand in the text, the table there is another one.
    const wider = isSame && !text.includes(read.join('\n')) && widened(table, places, textWidth(xml, index), revisions)
    if (!wider) continue
    // Short rows are filled up with empty lines, or later cells would slip into the wrong column.
    const cells = [head, ...rows].flatMap(row => head.map((_, column) => row[column] ?? ''))
    return {
      xml: xml.slice(0, index) + wider + xml.slice(end),
      text: [...lines.slice(0, at), ...cells, ...lines.slice(at + 1)].join('\n'),
    }
  }
  return null
}

/** `places` are those of the old columns; new ones have none, and look like the one before them. Null for merged cells. */
function widened(
  table: string,
  places: readonly (number | undefined)[],
  room: number,
  revisions?: Revisions,
): string | null {
  // Places 0, undefined, 1 give models 0, 0, 1; a new column at the very front takes the first old
  // one.
  const models = places.map((_, i) => places.slice(0, i + 1).findLast(place => place !== undefined) ?? 0)
  const columns = table.match(/<w:gridCol\b[^<>]*>/g) ?? []
  const rows = table.match(plainRows) ?? []
  const count = places.filter(place => place !== undefined).length
  const isPlain = !/<w:(?:gridSpan|vMerge|hMerge|gridBefore|gridAfter)\b/.test(table)
  if (!isPlain || [columns, ...rows.map(row => row.match(plainCells) ?? [])].some(({ length }) => length !== count))
    return null
  const widthOf = (column = '') => Number(/w:w="(\d+)/.exec(column)?.[1] ?? 0)
  const width = models.reduce((sum, place) => sum + widthOf(columns[place]), 0)
  // Shrinks but never stretches: columns of 3000, 3000 and 2000 in a room of 6000 give 0.75, so
  // 2250, 2250 and 1500.
  const share = Math.min(1, room / width)
  const wider = table
    .replace(/(?<=<w:tblGrid>)[\s\S]*?(?=<\/w:tblGrid>)/, () => models.map(place => columns[place]).join(''))
    .replace(plainRows, row => {
      const cells = row.match(plainCells) ?? []
      const next = places.map((place, i) =>
        place === undefined ? emptyLike(cells[models[i] ?? 0] ?? '', revisions) : cells[place],
      )
      return row.slice(0, row.search(plainCells)) + next.join('') + row.slice(row.lastIndexOf('</w:tc>') + 7)
    })
  return wider.replace(
    /(<w:(?:gridCol|tcW)\b[^<>]*w:w=")(\d+)(?=")/g,
    (_, start: string, width: string) => start + Math.round(Number(width) * share),
  )
}

function emptyLike(cell: string, revisions?: Revisions): string {
  const size = /<w:tcW\b[^<>]*>/.exec(cell)?.[0] ?? ''
  const [settings = ''] = /(?<=<w:p(?:\s[^<>]*)?>)<w:pPr>[\s\S]*?<\/w:pPr>/.exec(cell) ?? []
  const look = runLook(cell, cell.search(/<w:t[ >]/))
  // A tracked change of the model's paragraph mark must not be copied along.
  const own = settings.replace(/<w:(?:ins|del)\s[^<>]*>/g, '')
  return `<w:tc><w:tcPr>${size}${cellSettings(cell)}${revisions?.mark('cellIns') ?? ''}</w:tcPr><w:p>${own}<w:r>${look}</w:r></w:p></w:tc>`
}
