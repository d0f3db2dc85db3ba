/*
 * Renames a sheet and rewrites what refers to it: formulas in cells and in the rest of each sheet,
 * links, charts, tables, pivot sources, defined names and the workbook's own list. Throughout, the
 * old name is recognised by sheet.name, which is therefore replaced only after all of them.
 */
import { el, escapeXml } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { piecesOf } from '../../../../shared/sheets/formula'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { freeName } from '../write-workbook'

/** With all that speaks of it. */
export async function renameSheet(book: WorkbookFile, sheet: Sheet, wanted: string): Promise<void> {
  // The sheet itself is left out, so its present name doesn't count as taken when only the case
  // changes.
  const others = book.sheets.filter(other => other !== sheet)
  const name = freeName(wanted, new Set(others.map(other => other.name.toLowerCase())))
  const isMeant = (written: string) => written.toLowerCase() === sheet.name.toLowerCase()
  const renamed = (formula: string) => {
    const pieces = piecesOf(formula)?.map(piece => {
      const sheets = ('sheet' in piece && piece.sheet?.split(':')) || [] // "Jan:Dec" are several
      if (!sheets.some(isMeant)) return piece.text
      const next = sheets.map(one => (isMeant(one) ? name : one)).join(':')
      // The new name is always quoted, with its own quotes doubled: for List renamed to It's,
      // List:Sum!B6 becomes 'It''s:Sum'!B6.
      return `'${next.replaceAll("'", "''")}'${piece.text.slice(piece.text.lastIndexOf('!'))}`
    })
    // A formula that can't be taken apart stays as it was.
    return pieces?.join('') ?? formula
  }
  const inFormula = /(<(?:\w+:)?(?:f|formula[12]?|\w+Formula)(?:\s[^<>]*)?>)([^<]*)(?=<)/g
  const inLink = /(<hyperlink\s[^<>]*?\slocation=")([^"]*)/g
  const change = (xml: string) =>
    [inFormula, inLink].reduce(
      (xml, pattern) => xml.replace(pattern, (_, start, text) => start + escapeXml(renamed(decodeEntities(text)))),
      xml,
    )
  for (const { xml } of book.sheets) {
    for (const cell of xml.rows.flatMap(({ cells }) => cells)) cell.inner = change(cell.inner)
    xml.changeRest(change)
  }
  for (const part of book.file.names) {
    if (!/(?:charts\/chart[^/]*|tables\/table[^/]*|pivotCacheDefinition\d*)\.xml$/i.test(part)) continue
    const xml = await book.file.text(part)
    // A pivot source holds the bare name, not a formula, so it is escaped for XML but not quoted.
    const next = change(xml).replace(/(<worksheetSource\s(?:[^<>]*\s)?sheet=")([^"]*)/g, (all, start, source) =>
      isMeant(decodeEntities(source)) ? start + escapeXml(name) : all,
    )
    if (next !== xml) book.file.putXml(part, next)
  }
  book.changeNames(renamed)
  book.xml = book.xml.replace(/<sheet\s([^<>]*)>/g, (all, attributes) =>
    attributeOf(attributes, 'name') === sheet.name
      ? all.replace(/(\s)name="[^"]*"/, (_, space) => `${space}${el('x', { name }).slice(3, -2)}`)
      : all,
  )
  sheet.name = name
  await book.readTables()
}
