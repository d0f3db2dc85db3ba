import { csvRows, decodeText } from '../state/documents/plain-text'
import { xlsxSheets } from '../state/documents/sheets'
import { pptxSlides } from '../state/documents/slides'
import { docxToHtml } from '../state/documents/word-html'

/** The beginning of a sheet. */
export interface SheetStart {
  name: string
  rows: string[][]
  /** Number of all its rows. */
  total: number
}

export const shownRows = 2000

/** What the preview shows of documents, by the ending of their names. */
export const documentReaders = {
  docx: docxToHtml,
  pptx: pptxSlides,
  xlsx: (bytes: Uint8Array) => xlsxSheets(bytes).map(({ name, rows }) => sheetStart(name, rows)),
  csv: (bytes: Uint8Array) => [sheetStart('CSV', csvRows(decodeText(bytes)))],
  tsv: (bytes: Uint8Array) => [sheetStart('TSV', csvRows(decodeText(bytes), '\t'))],
}

export type DocumentKind = keyof typeof documentReaders
export type DocumentContent<Kind extends DocumentKind> = ReturnType<(typeof documentReaders)[Kind]>

function sheetStart(name: string, rows: string[][]): SheetStart {
  return { name, rows: rows.slice(0, shownRows), total: rows.length }
}
