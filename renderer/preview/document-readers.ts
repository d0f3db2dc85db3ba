import type { CellLook } from '../../shared/sheets/cell-looks'
import { separatedRows } from '../../shared/tables/read-tables'
import { escapeHtml } from '../content/texts/escape-html'
import { docText } from '../documents/old-office/doc'
import { pptSlides } from '../documents/old-office/ppt'
import { xlsSheets } from '../documents/old-office/xls'
import { decodeText } from '../documents/plain-text'
import { TextBudget, TooLarge } from '../documents/text-budget'
import { docxToHtml } from '../documents/word/html'
import { isZip } from '../documents/zip'

/** The beginning of a sheet. */
export interface SheetStart {
  name: string
  rows: string[][]
  /** The number of each row; by default they are counted. */
  numbers?: number[]
  /** How each cell looks. */
  looks?: (CellLook | undefined)[][]
  /** The first column stands at the right. */
  rightToLeft?: boolean
  /** Number of all rows, when these are not all. */
  total?: number
}

const shownRows = 2000

/** What the preview shows of documents, by the ending of their names. */
const documentReaders = {
  docx: docxToHtml,
  doc: (bytes: Uint8Array) => (isZip(bytes) ? docxToHtml(bytes) : wordsAsHtml(docText(bytes, new TextBudget()))),
  pptx: pptSlides,
  xlsx: workbook,
  xls: workbook,
  csv: separatedValues,
  tsv: separatedValues,
}

export type DocumentKind = keyof typeof documentReaders
type DocumentContent<Kind extends DocumentKind> = ReturnType<(typeof documentReaders)[Kind]>

/**
 * What was read of a document, which can't be shown without `content`. There is a `reason` when that is more than "it
 * is damaged".
 */
export interface DocumentReading<Kind extends DocumentKind = DocumentKind> {
  content?: DocumentContent<Kind>
  reason?: string
}

export function readForPreview(kind: DocumentKind, bytes: Uint8Array): DocumentReading {
  try {
    return { content: documentReaders[kind](bytes) }
  } catch (error) {
    if (error instanceof TooLarge) return { reason: error.message }
    console.warn('unreadable document', error)
    return {}
  }
}

function workbook(bytes: Uint8Array): SheetStart[] {
  return xlsSheets(bytes, new TextBudget(), shownRows, { isDrawn: true }).map(({ total, ...sheet }) => ({
    ...sheet,
    ...ifMore(total),
  }))
}

/** Tabs stand between the cells of tables. */
function wordsAsHtml(text: string): string {
  return text
    .split('\n')
    .map(line => `<p style="white-space: pre-wrap">${escapeHtml(line)}</p>`)
    .join('')
}

const ifMore = (total: number) => total > shownRows && { total }

function separatedValues(bytes: Uint8Array): SheetStart[] {
  const text = decodeText(bytes)
  const { end, total } = firstRows(text)
  new TextBudget().take(end)
  return [{ name: '', rows: separatedRows(text.slice(0, end)).rows, ...ifMore(total) }]
}

/** Where the rows end that are shown. The others are only counted: cutting all of them into cells may take seconds. */
function firstRows(text: string): { end: number; total: number } {
  let end = text.length
  let total = 0
  let quoted = false
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    if (code === 0x22 /* " */) quoted = !quoted
    else if (code === 0x0a && !quoted && ++total === shownRows) end = i + 1
  }
  return { end, total: text.endsWith('\n') ? total : total + 1 }
}
