import { fileKind, isWebPage } from '../../shared/formats/file-kinds'
import { separatedRows } from '../../shared/formats/separated-values'
import { escapeXml } from '../../shared/office/write-xml'
import { translate } from '../../shared/texts/translate'
import { docText } from './old-office/doc'
import { pptSlides } from './old-office/ppt'
import { xlsSheets } from './old-office/xls'
import { decodeText, notebookText } from './plain-text'
import type { CellLook } from './sheets/cell-looks'
import { TextBudget } from './text-budget'
import { docxToHtml } from './word/html'
import { isZip } from './zip'

/** The beginning of a sheet. */
export interface SheetStart {
  name: string
  rows: string[][]
  /** The number of each row; by default they are counted. */
  numbers?: number[]
  /** How each cell looks. */
  looks?: (CellLook | undefined)[][]
  /** Of the columns that have one of their own, in letters. */
  widths?: number[]
  /** The first column stands at the right. */
  rightToLeft?: boolean
  hasCharts?: boolean
  /** Number of all rows, when these are not all. */
  total?: number
}

/** A text in the form that it was written for, where that isn't the text itself. */
export interface WrittenText {
  text: string
  notebook?: string | undefined
}

const shownRows = 2000
/** More than is shown of a text: a letter takes up to four. */
const shownBytes = 2_000_000

/** What the preview shows of files. Each gets the ending of the file's name, too. */
export const previews = {
  word: (bytes: Uint8Array, extension: string) =>
    startOfPage(
      fileKind(extension) === 'docx' || isZip(bytes)
        ? docxToHtml(bytes)
        : wordsAsHtml(docText(bytes, new TextBudget())),
    ),
  slides: (bytes: Uint8Array) => pptSlides(bytes),
  workbook,
  table: separatedValues,
  text: writtenText,
}

function workbook(bytes: Uint8Array): SheetStart[] {
  return xlsSheets(bytes, new TextBudget(), shownRows, { isDrawn: true }).map(({ total, ...sheet }) => ({
    ...sheet,
    ...ifMore(total),
  }))
}

/** In characters. A letter of 750 pages is shown whole. */
const shownOfPage = 8_000_000
/** What a tag counts for: elements cost more than words. */
const tagWeight = 50

/** A small file may stand for millions of paragraphs, and the window would stand still while they are put into it. */
function startOfPage(html: string): string {
  let left = shownOfPage
  for (const { 0: piece, index } of html.matchAll(/<[^>]*>|[^<]+/g)) {
    const isTag = piece.startsWith('<')
    const length = isTag ? tagWeight : piece.length
    if (length > left) {
      const hint = translate('文档太长，只显示前面的部分，要看后面的请用系统程序打开')
      return `<p class="pv-hint">${hint}</p>${html.slice(0, isTag ? index : index + left)}`
    }
    left -= length
  }
  return html
}

/** Tabs stand between the cells of tables. */
function wordsAsHtml(text: string): string {
  return text
    .split('\n')
    .map(line => `<p style="white-space: pre-wrap">${escapeXml(line)}</p>`)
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

function writtenText(bytes: Uint8Array, extension: string): WrittenText {
  const start = decodeText(bytes.subarray(0, shownBytes), bytes.length > shownBytes)
  const isCut = bytes.length > shownBytes && isWebPage(extension, start)
  return {
    text: isCut ? decodeText(bytes) : start,
    ...(fileKind(extension) === 'notebook' && { notebook: notebookText(bytes) }),
  }
}
