import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, PdfFigure, PdfFile } from '../../../shared/slides/jobs'
import { loadPdf } from '../../documents/pdf'
import { findFiguresOnPage } from './find-figures'
import { renderPdfBox, renderPdfPage } from './render'
import { bodyTextSize, type PageText, pdfPageLines } from './text-lines'

const mostFigures = 24
/** Less is a stray mark. */
const leastPixels = 48

export async function findFiguresInPdf(job: JobPayload<'pdf:find'>): Promise<JobResult<'pdf:find'>> {
  const pdf = await openPdfDocument(job)
  const asked = [...new Set(job.pages)].filter(page => page <= pdf.numPages)
  const texts = new Map<number, PageText>()
  for (const page of asked.length > 0 ? asked : Array.from({ length: pdf.numPages }, (_, i) => i + 1)) {
    texts.set(page, await pdfPageLines(await pdf.getPage(page)))
  }
  const bodySize = bodyTextSize([...texts.values()].flatMap(({ lines }) => lines))
  const seen = new Set<string>()
  const found = [...texts].flatMap(([page, text]) =>
    findFiguresOnPage(text, bodySize, seen).map(figure => ({ ...figure, page })),
  )
  const figures: PdfFigure[] = []
  for (const figure of found.slice(0, mostFigures)) {
    const cut = await renderPdfBox(await pdf.getPage(figure.page), figure.box, true)
    if (Math.min(cut.w, cut.h) >= leastPixels) figures.push({ ...figure, ...cut })
  }
  return { pages: pdf.numPages, figures }
}

export async function cutPdfPart(job: JobPayload<'pdf:part'>): Promise<JobResult<'pdf:part'>> {
  const pdf = await openPdfDocument(job)
  return { ...(await renderPdfBox(await pageOf(pdf, job.page), job.box, job.trim)), pages: pdf.numPages }
}

export async function showPdfPage(job: JobPayload<'pdf:page'>): Promise<JobResult<'pdf:page'>> {
  const pdf = await openPdfDocument(job)
  return { ...(await renderPdfPage(await pageOf(pdf, job.page))), pages: pdf.numPages }
}

function pageOf(pdf: PDFDocumentProxy, page: number): Promise<PDFPageProxy> {
  if (page < 1 || page > pdf.numPages) throw new Error(`the PDF has ${pdf.numPages} pages`)
  return pdf.getPage(page)
}

/** A model looks at a page, cuts a part out, and looks at the next. Oldest first. */
const pdfDocumentCache = new Map<string, PDFDocumentProxy>()

async function openPdfDocument({ key, bytes }: PdfFile): Promise<PDFDocumentProxy> {
  const pdf =
    pdfDocumentCache.get(key) ??
    (await loadPdf(bytes).catch((error: Error) => {
      throw error.cause ?? error // a model reads it, so in the reader's own English
    }))
  pdfDocumentCache.set(key, pdf)
  for (const [oldKey, old] of [...pdfDocumentCache].slice(0, -3)) {
    pdfDocumentCache.delete(oldKey)
    await old.destroy()
  }
  return pdf
}
