/*
 * Answers three jobs on a PDF: finding its figures, cutting a box out of a page, and showing a
 * page whole. Each opens the document through a small cache shared by all three, draws with the
 * render functions, and returns the page count with its result. The search first reads the
 * contents of the pages, then looks for figures in all of them together, and only then draws what
 * it found.
 */
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, PdfFigure, PdfFile } from '../../../shared/slides/jobs'
import { loadPdf } from '../../documents/pdf'
import { renderPdfBox, renderPdfFigure, renderPdfPage } from './render'
import { contentOf, type PageContent } from './search/drawings'
import { findFigures } from './search/find-figures'

const mostFigures = 24
/** Less is a stray mark. */
const leastPixels = 48

export async function findFiguresInPdf(job: JobPayload<'pdf:find'>): Promise<JobResult<'pdf:find'>> {
  const pdf = await openPdfDocument(job)
  const asked = [...new Set(job.pages)].filter(page => page <= pdf.numPages)
  const contents = new Map<number, PageContent>()
  // If no asked page is left after the filter, the whole document is read.
  for (const page of asked.length > 0 ? asked : Array.from({ length: pdf.numPages }, (_, i) => i + 1)) {
    contents.set(page, await contentOf(await pdf.getPage(page)))
  }
  const { figures: found, missed } = findFigures(contents)
  const figures: PdfFigure[] = []
  // Drawing stops at the limit: of 30 found, 24 are drawn and 6 come back in `left` by page and
  // label.
  for (const figure of found.slice(0, mostFigures)) {
    const { page, kind, label, caption } = figure
    const cut = await renderPdfFigure(await pdf.getPage(page), figure)
    if (Math.min(cut.w, cut.h) >= leastPixels) figures.push({ ...cut, page, kind, label, caption })
    else missed.push({ page, label })
  }
  const scans = [...contents].filter(([, { isScan }]) => isScan).map(([page]) => page)
  const left = found.slice(mostFigures).map(({ page, label }) => ({ page, label }))
  return { pages: pdf.numPages, figures, missed, left, scans }
}

export async function cutPdfPart(job: JobPayload<'pdf:part'>): Promise<JobResult<'pdf:part'>> {
  const pdf = await openPdfDocument(job)
  return { ...(await renderPdfBox(await pageOf(pdf, job.page), job.box, job.trim)), pages: pdf.numPages }
}

export async function showPdfPage(job: JobPayload<'pdf:page'>): Promise<JobResult<'pdf:page'>> {
  const pdf = await openPdfDocument(job)
  return { ...(await renderPdfPage(await pageOf(pdf, job.page))), pages: pdf.numPages }
}

/**
 * Pages count from 1. The error names the page count, so the caller can choose again.
 */
function pageOf(pdf: PDFDocumentProxy, page: number): Promise<PDFPageProxy> {
  if (page < 1 || page > pdf.numPages) throw new Error(`the PDF has ${pdf.numPages} pages`)
  return pdf.getPage(page)
}

/** A model looks at a page, cuts a part out, and looks at the next. Oldest first. */
const pdfDocumentCache = new Map<string, PDFDocumentProxy>()

async function openPdfDocument({ key, bytes }: PdfFile): Promise<PDFDocumentProxy> {
  const pdf = pdfDocumentCache.get(key) ?? (await readPdf(bytes))
  pdfDocumentCache.set(key, pdf)
  // All but the last three entries go. The map keeps the order of first insertion, so setting a
  // held key again does not make it newer. An entry is deleted before the wait, so that nobody is
  // handed a document while it is being destroyed.
  for (const [oldKey, old] of [...pdfDocumentCache].slice(0, -3)) {
    pdfDocumentCache.delete(oldKey)
    await old.destroy()
  }
  return pdf
}

function readPdf(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  return loadPdf(bytes).catch((error: Error) => {
    throw error.cause ?? error // a model reads it, so in the reader's own English
  })
}
