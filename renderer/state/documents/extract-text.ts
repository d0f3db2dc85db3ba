import { fileExt } from '../../../shared/file-types'
import { pdfText } from './pdf'
import { decodeText, notebookText } from './plain-text'
import { xlsxText } from './sheets'
import { pptxText } from './slides'
import { docxText } from './word'

/** What a document says, with its number of pages or slides where it has any. */
export interface DocumentText {
  text: string
  pages?: number
}

const readers: Record<string, (bytes: Uint8Array) => DocumentText | Promise<DocumentText>> = {
  pdf: pdfText,
  docx: bytes => ({ text: docxText(bytes) }),
  pptx: pptxText,
  potx: pptxText,
  xlsx: bytes => ({ text: xlsxText(bytes) }),
  ipynb: bytes => ({ text: notebookText(bytes) ?? decodeText(bytes) }),
}

/** Reads a document by the ending of its name; every other file is read as plain text. Fails with a text for the user. */
export async function readDocument(name: string, bytes: Uint8Array): Promise<DocumentText> {
  return (await readers[fileExt(name)]?.(bytes)) ?? { text: decodeText(bytes) }
}

export async function extractText(name: string, bytes: Uint8Array): Promise<string> {
  return (await readDocument(name, bytes)).text
}
