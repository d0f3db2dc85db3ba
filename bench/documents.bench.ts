/*
 * Races our readers of docx, xlsx and xls files against mammoth and SheetJS, and compares how many
 * letters or cells each side finds, so that a reader which skips content does not merely look
 * fast. The docx and xlsx files are made here from strings of XML that archive zips, and the xls
 * file is made from the xlsx one. Each file is built once, before its race, and both sides read
 * the same bytes.
 */
import { strToU8, zipSync } from 'fflate'
import mammoth from 'mammoth'
import { read, utils, write } from 'xlsx'
import { xlsSheets } from '../renderer/documents/old-office/xls'
import { xlsxSheets } from '../renderer/documents/sheets/xlsx'
import { TextBudget } from '../renderer/documents/text-budget'
import { docxText } from '../renderer/documents/word/text'
import { ms, race, row, times } from './measure'

/**
 * Goes into the XML as it stands, so the ampersand is already escaped; a reader should give back a
 * single &.
 */
const words = '收入增长 Revenue grew by 12 &amp; 15 % in the quarter. '

/** The text of large documents, beside the libraries that most programs read them with. */
export async function main(): Promise<void> {
  const document = wordDocument(20_000)
  const texts = { ours: docxText(document), theirs: await mammothText(document) }
  const word = await race(5, { ours: () => void docxText(document), theirs: () => mammothText(document) })
  row('Text of a Word file, 20,000 paragraphs', ms(word.ours), `${times(word.ours, word.theirs)} mammoth`, '1')
  row('  letters found', '', `${times(lettersIn(texts.ours), lettersIn(texts.theirs))} mammoth`, '1')

  const workbook = sheet(50_000, 10)
  const cells = { ours: cellsOf(xlsxSheets(workbook)[0]?.rows ?? []), theirs: cellsOf(sheetJsRows(workbook)) }
  const excel = await race(3, { ours: () => void xlsxSheets(workbook), theirs: () => void sheetJsRows(workbook) })
  row('An Excel file of 500,000 cells', ms(excel.ours), `${times(excel.ours, excel.theirs)} SheetJS`, '1')
  row('  cells found', '', `${times(cells.ours, cells.theirs)} SheetJS`, '1')

  // SheetJS reads the new workbook and writes it in the old format, so both hold the same cells.
  // The 50,000 rows fit, as a sheet of that format ends at 65,536.
  const old = new Uint8Array(write(read(workbook), { type: 'array', bookType: 'biff8' }))
  // Each read gets a budget of its own, so no run starts with what an earlier one left.
  const oldRows = () => xlsSheets(old, new TextBudget())[0]?.rows ?? []
  const before = await race(3, { ours: () => void oldRows(), theirs: () => void sheetJsRows(old) })
  row('The same as Excel 97 wrote it', ms(before.ours), `${times(before.ours, before.theirs)} SheetJS`, '1')
  row('  cells found', '', `${times(cellsOf(oldRows()), cellsOf(sheetJsRows(old)))} SheetJS`, '1')
}

async function mammothText(bytes: Uint8Array): Promise<string> {
  // Buffer.from copies the bytes, and that copy is part of mammoth's time.
  return (await mammoth.extractRawText({ buffer: Buffer.from(bytes) })).value
}

function sheetJsRows(bytes: Uint8Array): unknown[][] {
  const { Sheets, SheetNames } = read(bytes)
  // With header 1 each row comes as an array and the first row counts as data, which gives cellsOf
  // the same shape as our rows.
  return utils.sheet_to_json(Sheets[SheetNames[0] ?? ''], { header: 1 })
}

/**
 * White space is left out, so that different breaks between paragraphs do not change the count.
 */
const lettersIn = (text: string) => text.replace(/\s/g, '').length
/**
 * Empty strings and undefined are gaps and do not count; a zero does.
 */
const cellsOf = (rows: unknown[][]) => rows.flat().filter(cell => cell !== '' && cell !== undefined).length

function archive(entries: Record<string, string>): Uint8Array {
  return zipSync(Object.fromEntries(Object.entries(entries).map(([name, text]) => [name, strToU8(text)])))
}

/**
 * Declares only the main part by name; sheet adds its further parts to the result.
 */
const types = (main: string, type: string) =>
  `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/${main}" ContentType="application/vnd.openxmlformats-officedocument.${type}.main+xml"/></Types>`
const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const relations = (id: string, target: string, type: string) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="${id}" Type="${office}/${type}" Target="${target}"/></Relationships>`

function wordDocument(paragraphs: number): Uint8Array {
  // Two runs a paragraph, one bold and one plain, so a reader has to join them: 20,000 paragraphs
  // hold the words 40,000 times.
  const paragraph = `<w:p><w:pPr><w:jc w:val="left"/></w:pPr><w:r><w:rPr><w:b/></w:rPr><w:t xml:space="preserve">${words}</w:t></w:r><w:r><w:t>${words}</w:t></w:r></w:p>`
  return archive({
    '[Content_Types].xml': types('word/document.xml', 'wordprocessingml.document'),
    '_rels/.rels': relations('r1', 'word/document.xml', 'officeDocument'),
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${paragraph.repeat(paragraphs)}</w:body></w:document>`,
  })
}

function sheet(rows: number, columns: number): Uint8Array {
  const cell = (row: number, column: number) => {
    // Column 2 of row 7 becomes C7. One letter is enough for up to 26 columns.
    const place = `${String.fromCharCode(65 + column)}${row}`
    // Odd columns hold numbers, even ones an index into the shared strings: in row 107, column 3
    // holds 321 and column 2 points to string 7.
    return column % 2 ? `<c r="${place}"><v>${row * column}</v></c>` : `<c r="${place}" t="s"><v>${row % 100}</v></c>`
  }
  const lines = Array.from({ length: rows }, (_, i) => {
    // Rows count from 1 in a sheet, the array from 0.
    const cells = Array.from({ length: columns }, (_, column) => cell(i + 1, column))
    return `<row r="${i + 1}">${cells.join('')}</row>`
  })
  const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
  // As many strings as row % 100 can point to, 0 to 99.
  const strings = Array.from({ length: 100 }, (_, i) => `<si><t>${words}${i}</t></si>`)
  // The parts name one another: the relations lead to the workbook, and its r1 leads to the sheet.
  // The closing tag of the types is replaced to declare the sheet and the strings as well.
  return archive({
    '[Content_Types].xml': types('xl/workbook.xml', 'spreadsheetml.sheet').replace(
      '</Types>',
      '<Override PartName="/xl/worksheets/sheet1.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml"/><Override PartName="/xl/sharedStrings.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sharedStrings+xml"/></Types>',
    ),
    '_rels/.rels': relations('r1', 'xl/workbook.xml', 'officeDocument'),
    'xl/_rels/workbook.xml.rels': relations('r1', 'worksheets/sheet1.xml', 'worksheet'),
    'xl/workbook.xml': `<workbook xmlns="${main}" xmlns:r="${office}"><sheets><sheet name="Data" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/sharedStrings.xml': `<sst xmlns="${main}">${strings.join('')}</sst>`,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${main}"><sheetData>${lines.join('')}</sheetData></worksheet>`,
  })
}
