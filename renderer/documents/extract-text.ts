import { fileExt } from '../../shared/basics/file-types'
import { lookUp } from '../../shared/basics/look-up'
import { type SlideLines, slidesText } from '../../shared/office/slides-text'
import { translate } from '../../shared/texts/translate'
import { epubText } from './epub'
import { innerTexts } from './inner-texts'
import { mailText } from './mail'
import { ofdText } from './ofd'
import { docText } from './old-office/doc'
import { pptSlides } from './old-office/ppt'
import { xlsText } from './old-office/xls'
import { openDocumentText } from './open-document'
import { pdfText } from './pdf'
import { decodeText, notebookText } from './plain-text'
import { rtfText } from './rtf'
import { xlsxText } from './sheets/xlsx'
import { pptxSlides } from './slides'
import { TextBudget } from './text-budget'
import { docxText } from './word/text'
import { filesInZip, isZip, openZip } from './zip'

/** What a document says, with its number of pages or slides where it has any. */
export interface DocumentText {
  text: string
  pages?: number
  /** There is more that was not read. */
  stopped?: boolean
}

type Reader = (bytes: Uint8Array, budget: TextBudget, name: string) => DocumentText | Promise<DocumentText>

const readers: Record<string, Reader> = {
  pdf: pdfText,
  docx: (bytes, budget) => ({ text: docxText(bytes, budget) }),
  pptx: slidesOf(pptxSlides),
  potx: slidesOf(pptxSlides),
  xlsx: (bytes, budget) => ({ text: xlsxText(bytes, budget) }),
  odt: openDocumentText,
  ods: openDocumentText,
  odp: openDocumentText,
  doc: (bytes, budget) => ({ text: docText(bytes, budget) }),
  ppt: slidesOf(pptSlides),
  pps: slidesOf(pptSlides),
  xls: (bytes, budget) => ({ text: xlsText(bytes, budget) }),
  // Of WPS, under names of its own
  wps: (bytes, budget) => ({ text: docText(bytes, budget) }),
  et: (bytes, budget) => ({ text: xlsText(bytes, budget) }),
  dps: slidesOf(pptSlides),
  rtf: bytes => ({ text: rtfText(bytes) }),
  eml: mail,
  msg: mail,
  zip: archive,
  ofd: ofdText,
  epub: epubText,
  ipynb: bytes => ({ text: notebookText(bytes) ?? decodeText(bytes) }),
}

/**
 * Reads a document by the ending of its name; every other file is read as plain text. The reading may stop once it has
 * more than `enough` characters, and then tells so. Fails with a text for the user.
 */
export async function readDocument(name: string, bytes: Uint8Array, enough?: number): Promise<DocumentText> {
  const budget = new TextBudget(enough)
  const text = await read(name, bytes, budget)
  return { stopped: budget.isSpent, ...text }
}

async function read(name: string, bytes: Uint8Array, budget: TextBudget): Promise<DocumentText> {
  const reader = lookUp(readers, fileExt(name)) ?? lookUp(readers, kindOf(bytes))
  return (await reader?.(bytes, budget, name)) ?? { text: decodeText(bytes) }
}

/** By what it holds: names lose their endings on the way. */
function kindOf(bytes: Uint8Array): string {
  if (String.fromCharCode(...bytes.subarray(0, 5)) === '%PDF-') return 'pdf'
  const zip = isZip(bytes) && openZip(bytes)
  return (zip && ['docx', 'xlsx', 'pptx'].find(kind => zip.has(mainParts[kind] ?? ''))) || ''
}

const mainParts: Record<string, string> = {
  docx: 'word/document.xml',
  xlsx: 'xl/workbook.xml',
  pptx: 'ppt/presentation.xml',
}

function slidesOf(read: (bytes: Uint8Array, budget: TextBudget) => SlideLines[]): Reader {
  return (bytes, budget) => {
    const slides = read(bytes, budget)
    return { text: slidesText(slides), pages: slides.length }
  }
}

async function mail(bytes: Uint8Array, budget: TextBudget, name: string): Promise<DocumentText> {
  return { text: await mailText(name, bytes, budget, textWithin(budget)) }
}

async function archive(bytes: Uint8Array, budget: TextBudget, name: string): Promise<DocumentText> {
  const files = filesInZip(bytes)
  const texts = await innerTexts(name, files, budget, textWithin(budget))
  const path = `${name}/${files[0]?.name}`
  if (files[0] && !name.includes('/'))
    texts.unshift(translate('压缩包里的文件（路径是压缩包的路径加上文件名，比如 {0}）：', path))
  return { text: texts.join('\n\n') }
}

const textWithin = (budget: TextBudget) => async (path: string, file: Uint8Array) =>
  (await read(path, file, budget)).text

/** All of the text, or a failure when that is too much for a page to hold. */
export async function extractText(name: string, bytes: Uint8Array): Promise<string> {
  const { text } = await readDocument(name, bytes)
  new TextBudget().take(text.length)
  return text
}
