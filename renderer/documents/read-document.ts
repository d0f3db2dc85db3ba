import { lookUp } from '../../shared/basics/look-up'
import { fileKind, type KindHolding } from '../../shared/formats/file-kinds'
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
import { pptxSlides, type SlideLines, slidesText } from './slides'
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

const readers: Record<KindHolding<'words' | 'files'> | 'notebook', Reader> = {
  pdf: pdfText,
  docx: (bytes, budget) => ({ text: docxText(bytes, budget) }),
  xlsx: (bytes, budget) => ({ text: xlsxText(bytes, budget) }),
  pptx: slidesOf(pptxSlides),
  doc: (bytes, budget) => ({ text: docText(bytes, budget) }),
  xls: (bytes, budget) => ({ text: xlsText(bytes, budget) }),
  ppt: slidesOf(pptSlides),
  odt: openDocumentText,
  ods: openDocumentText,
  odp: openDocumentText,
  rtf: bytes => ({ text: rtfText(bytes) }),
  ofd: ofdText,
  epub: epubText,
  mail,
  zip: archive,
  notebook: bytes => ({ text: notebookText(bytes) ?? decodeText(bytes) }),
}

function slidesOf(read: (bytes: Uint8Array, budget: TextBudget) => SlideLines[]): Reader {
  return (bytes, budget) => {
    const slides = read(bytes, budget)
    return { text: slidesText(slides), pages: slides.length }
  }
}

/**
 * Reads a document by the ending of its name; every other file is read as plain text. The reading may stop once it has
 * more than `enough` characters, and then tells so; without it all of the text is wanted, and too much of it is a failure.
 */
export async function readDocument(name: string, bytes: Uint8Array, enough?: number): Promise<DocumentText> {
  const budget = new TextBudget(enough)
  const found = await read(name, bytes, budget)
  new TextBudget(enough).take(found.text.length)
  return { stopped: budget.isSpent, ...found }
}

async function read(name: string, bytes: Uint8Array, budget: TextBudget): Promise<DocumentText> {
  const reader = lookUp(readers, kindOf(name, bytes))
  return (await reader?.(bytes, budget, name)) ?? { text: decodeText(bytes) }
}

/** Without a known ending by what it holds: names lose their endings on the way. */
function kindOf(name: string, bytes: Uint8Array): string {
  const kind = fileKind(name)
  if (lookUp(readers, kind)) return kind ?? ''
  if (String.fromCharCode(...bytes.subarray(0, 5)) === '%PDF-') return 'pdf'
  const zip = isZip(bytes) && openZip(bytes)
  return (zip && ['docx', 'xlsx', 'pptx'].find(kind => zip.has(mainParts[kind] ?? ''))) || ''
}

const mainParts: Record<string, string> = {
  docx: 'word/document.xml',
  xlsx: 'xl/workbook.xml',
  pptx: 'ppt/presentation.xml',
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
