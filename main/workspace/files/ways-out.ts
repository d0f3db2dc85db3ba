import { separatorOf } from '../../../shared/formats/separated-values'

/** Functions that ask a server or another program as soon as the file is open. */
const asking =
  /\b(?:WEBSERVICE|IMAGE|IMPORT(?:DATA|FEED|HTML|RANGE|XML)|DDE|RTD|CALL|REGISTER(?:\.ID)?|EXEC|SQL\.REQUEST)\s*\(/i
/** Cells of other files and programs: "'\\server\[a.xlsx]Sheet1'!A1", "cmd|'/c calc'!A1". */
const elsewhere = /[[\\/:](?:[^[\\/:'!]|'')*'!|\|[^!|]*!/
/** A link that is put together takes cells along to whoever wrote it. */
const filledLink = /\bHYPERLINK\s*\(\s*(?!"(?:#|mailto:|tel:)|(?:"[^"]*"|\$?[A-Z]{1,3}\$?\d+)\s*[,;)])/i

/** Whether a formula leads out of its file. It may have come along with a stranger's text. */
function leadsOut(formula: string): boolean {
  const code = formula.replace(/"(?:[^"]|"")*"/g, '""')
  return asking.test(code) || elsewhere.test(code) || filledLink.test(formula)
}

const formulasUpTo = (ends: string) =>
  new RegExp(String.raw`(^|[,;\t])(?:"([=+@-](?:[^"]|"")*)"|([=+@-][^${ends}\t\r\n]*))`, 'gm')

/** Office programs work out the formulas of separated values, too. With an apostrophe before it, one is a text. */
export function withoutWaysOut(csv: string): string {
  // Between semicolons, commas are a part of a formula.
  const formulas = formulasUpTo(separatorOf(csv) === ',' ? ',;' : ';')
  return csv.replace(formulas, (cell, before: string, quoted?: string, plain = '') => {
    if (!leadsOut(quoted?.replaceAll('""', '"') ?? plain)) return cell
    return quoted === undefined ? `${before}'${plain}` : `${before}"'${quoted}"`
  })
}
