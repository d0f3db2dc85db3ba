import { fileExt } from '../../shared/basics/file-types'
import { lookUp } from '../../shared/basics/look-up'
import { isCompoundFile } from '../../shared/office/compound-file'
import { translate } from '../../shared/texts/translate'
import { epubText } from './epub'
import { innerTexts } from './inner-texts'
import { mailText } from './mail'
import { ofdText } from './ofd'
import { type DocumentText, officeReaders } from './office/office-readers'
import { readInThread } from './office/read-in-thread'
import { pdfText } from './pdf'
import { decodeText, notebookText } from './plain-text'
import { rtfText } from './rtf'
import { TextBudget } from './text-budget'
import { filesInZip, isZip, openZip } from './zip'

type Reader = (bytes: Uint8Array, budget: TextBudget, name: string) => DocumentText | Promise<DocumentText>

const readers: Record<string, Reader> = {
  ...officeReaders,
  pdf: pdfText,
  rtf: bytes => ({ text: rtfText(bytes) }),
  eml: mail,
  msg: mail,
  zip: archive,
  ofd: ofdText,
  epub: epubText,
  ipynb: bytes => ({ text: notebookText(bytes) ?? decodeText(bytes) }),
}

/** In bytes. Larger ones would hold up the page: it needs a second for each 30,000 rows of a workbook. */
const mostHere = 100_000

/**
 * Reads a document by the ending of its name; every other file is read as plain text. The reading may stop once it has
 * more than `enough` characters, and then tells so. Fails with a text for the user.
 */
export async function readDocument(name: string, bytes: Uint8Array, enough?: number): Promise<DocumentText> {
  const kind = kindOf(name, bytes)
  const isOffice = lookUp(officeReaders, kind) && (isZip(bytes) || isCompoundFile(bytes)) // not a web page called .xls
  if (isOffice && bytes.length > mostHere) return await readInThread(kind, bytes, enough)
  const budget = new TextBudget(enough)
  const text = await read(name, bytes, budget)
  return { stopped: budget.isSpent, ...text }
}

async function read(name: string, bytes: Uint8Array, budget: TextBudget): Promise<DocumentText> {
  const reader = lookUp(readers, kindOf(name, bytes))
  return (await reader?.(bytes, budget, name)) ?? { text: decodeText(bytes) }
}

/** Without a known ending by what it holds: names lose their endings on the way. */
function kindOf(name: string, bytes: Uint8Array): string {
  if (lookUp(readers, fileExt(name))) return fileExt(name)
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

/** All of the text, or a failure when that is too much for a page to hold. */
export async function extractText(name: string, bytes: Uint8Array): Promise<string> {
  const { text } = await readDocument(name, bytes)
  new TextBudget().take(text.length)
  return text
}
