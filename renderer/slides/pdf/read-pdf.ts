import type { PDFDocumentProxy } from 'pdfjs-dist'
import { loadPdf } from '../../documents/pdf'

export function readPdf(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  return loadPdf(bytes).catch((error: Error) => {
    throw error.cause ?? error // a model reads it, so in the reader's own English
  })
}
