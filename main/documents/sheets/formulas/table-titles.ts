/*
 * Carries new column headings of a table from its cells to the formulas, names and table part that
 * repeat them. For each table with a change in its heading row, titlesIn settles the titles, old
 * and new ones are paired by position, and withTitles swaps them wherever a formula speaks of that
 * table. The pairing needs the old columns, so the tables are read again only at the end.
 */
import { escapeXml } from '../../../../shared/office/write-xml'
import { decodeEntities } from '../../../../shared/office/xml'
import { piecesOf } from '../../../../shared/sheets/formula'
import { type Cell, isTextCell, type Row, setText, storedText } from '../sheet-xml'
import { type NamedTable, usualXml, type WorkbookFile } from '../workbook-file'

/**
 * The titles of what Excel calls a table stand in its cells and in its own part. Where the two differ, Excel takes the file
 * for a damaged one. Formulas that speak of a column by its title follow.
 */
export async function renewTitles(book: WorkbookFile, changed: ReadonlySet<Cell>): Promise<void> {
  for (const table of book.tables) {
    const sheet = book.sheets.find(({ name }) => name === table.sheet)
    const row = sheet?.xml.findRow(table.area.top + 1)
    if (table.heads === 0 || !row?.cells.some(cell => changed.has(cell))) continue
    const titles = titlesIn(row, table, book)
    const renamed = new Map(table.columns.flatMap((old, i) => (titles[i] === old ? [] : [[old, titles[i] ?? old]])))
    if (renamed.size === 0) continue
    const follow = (formula: string, isInTable = false) => withTitles(formula, table.name, renamed, isInTable)
    // Decoded before the swap and escaped after it, so titles are compared as plain text. The
    // prefix of a tag is optional, as rules in an extension have one.
    const inElements = (xml: string, names: string, isInTable = false) =>
      xml.replace(
        new RegExp(`(<(?:\\w+:)?(?:${names})(?:\\s[^<>]*)?>)([^<]*)(?=<)`, 'g'),
        (_, start, text) => start + escapeXml(follow(decodeEntities(text), isInTable)),
      )
    for (const { xml } of book.sheets) {
      for (const cell of xml.rows.flatMap(({ cells }) => cells)) cell.inner = inElements(cell.inner, 'f')
      xml.changeRest(rest => inElements(rest, 'f|formula[12]?'))
    }
    book.changeNames(formula => follow(formula))
    let column = 0
    const xml = usualXml(await book.file.text(table.part))
    // The tableColumn elements are matched to the titles by their order, not by their old names; a
    // line break becomes _x000a_.
    const titled = xml.replace(/(<tableColumn\s(?:[^<>]*?\s)?name=)"[^"]*"/g, (all, start) => {
      const title = titles[column++]
      return title === undefined ? all : `${start}"${escapeXml(title).replace(/\n/g, '_x000a_')}"`
    })
    book.file.putXml(table.part, inElements(titled, 'calculatedColumnFormula|totalsRowFormula', true))
  }
  await book.readTables()
}

/** Each has to be a text of its own. */
function titlesIn(row: Row, { area, columns }: NamedTable, { strings }: WorkbookFile): string[] {
  const taken = new Set<string>()
  return columns.map((_, i) => {
    const column = area.left + i
    const cell: Cell = row.cells.find(cell => cell.column === column) ?? { column, attributes: '', inner: '' }
    const stored = storedText(cell, strings)
    let title = stored || `Column${i + 1}`
    // Compared without case: "Amount" and "amount" become "Amount" and "amount2". An empty third
    // heading becomes "Column3" if that is still free.
    for (let number = 2; taken.has(title.toLowerCase()); number++) title = `${stored || 'Column'}${number}`
    taken.add(title.toLowerCase())
    // A heading such as the number 2024 is turned into a text, even if its title stays the same.
    if (!isTextCell(cell) || title !== stored) setText(cell, title)
    if (!row.cells.includes(cell)) row.cells.push(cell)
    return title
  })
}

/** In "Sales[[#This Row],[Amount]]", and in the table's own formulas without its name. */
function withTitles(formula: string, table: string, renamed: ReadonlyMap<string, string>, isInTable: boolean): string {
  const pieces = piecesOf(formula)?.map(({ kind, text }) => {
    const name = text.slice(0, text.indexOf('['))
    const isMeant = kind === 'other' && (name ? name.toLowerCase() === table.toLowerCase() : isInTable)
    if (!isMeant) return text
    return text.replace(/(\[@?)((?:[^[\]'@]|'.)+)(?=\])/gs, (all, start, written) => {
      // The lookup needs the title without its escapes, and the new one gets its own: "Cost #" is
      // written as "Cost '#".
      const next = renamed.get(written.replace(/'(.)/gs, '$1'))
      return next === undefined ? all : start + next.replace(/[[\]#'@]/g, "'$&")
    })
  })
  return pieces?.join('') ?? formula
}
