import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import type { Size } from '../../../shared/slides/elements'
import type { JobPayload, JobResult, PdfFigure, PdfFile, PdfPart } from '../../../shared/slides/jobs'
import { loadPdf } from '../../documents/pdf'
import { fillFields, formFields } from '../../documents/pdf-form'
import { withDrawnValues } from './drawn-values'
import { renderPdfBox, renderPdfFigure, renderPdfPage } from './render'
import { contentOf, type PageContent } from './search/drawings'
import { findFigures } from './search/find-figures'
import { stamped } from './stamp'

const mostFigures = 24
/** Less is a stray mark. */
const leastPixels = 48

export async function findFiguresInPdf(job: JobPayload<'pdf:find'>): Promise<JobResult<'pdf:find'>> {
  const pdf = await openPdfDocument(job)
  const asked = [...new Set(job.pages)].filter(page => page <= pdf.numPages)
  const contents = new Map<number, PageContent>()
  for (const page of asked.length > 0 ? asked : Array.from({ length: pdf.numPages }, (_, i) => i + 1)) {
    contents.set(page, await contentOf(await pdf.getPage(page), contents.get(page - 1)))
  }
  const { figures: found, missed } = findFigures(contents)
  const figures: PdfFigure[] = []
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

export async function joinPdfParts({ parts: given }: JobPayload<'pdf:join'>): Promise<JobResult<'pdf:join'>> {
  const open: PDFDocumentProxy[] = []
  const parts = given.map(part => ({ ...part, bytes: withPlainFilters(part.bytes) }))
  try {
    for (const { bytes } of parts) open.push(await readPdf(bytes))
    let before = 0
    const taken = parts.map(({ bytes, ranges }, i) => {
      const document = i === 0 ? null : bytes.slice() // the reader wants a buffer that holds nothing else
      const wanted = pagesIn(ranges, open[i]?.numPages ?? 0)
      const pages = wanted.toSorted((a, b) => a - b)
      const pageIndices = pages.map(page => before + wanted.indexOf(page)) // where each of them goes
      before += wanted.length
      return { document, includePages: pages.map(page => page - 1), pageIndices }
    })
    const joined = await open[0]?.extractPages(taken)
    if (!joined) throw new Error('these pages could not be taken out of the PDF')
    return joined
  } finally {
    await Promise.all(open.map(pdf => pdf.destroy()))
  }
}

export async function pdfPageSizes({ bytes }: JobPayload<'pdf:sizes'>): Promise<JobResult<'pdf:sizes'>> {
  const pdf = await readPdf(bytes)
  try {
    const sizes: Size[] = []
    while (sizes.length < pdf.numPages) {
      const { width: w, height: h } = (await pdf.getPage(sizes.length + 1)).getViewport({ scale: 1 })
      sizes.push({ w, h })
    }
    return sizes
  } finally {
    await pdf.destroy()
  }
}

export async function stampPdfPages({ bytes, stamps }: JobPayload<'pdf:stamp'>): Promise<JobResult<'pdf:stamp'>> {
  const pdf = await readPdf(bytes)
  try {
    return await stamped(pdf, stamps, bytes.length)
  } finally {
    await pdf.destroy()
  }
}

/**
 * Scanners and many programs write "/Filter [/DCTDecode]" for how a picture is packed. The reader can show that, but takes no
 * such page out. Blanks for the brackets mean the same, and leave everything in its place.
 */
function withPlainFilters(bytes: Uint8Array): Uint8Array {
  const plain = bytes.slice()
  const text = new TextDecoder('latin1').decode(bytes)
  for (const { index } of text.matchAll(/\/Filter\s*\[\s*\/\w+\s*\]/g)) {
    const from = Math.max(0, index - longestSettings)
    const around = text.slice(from, index + longestSettings)
    const [start, end] = [around.lastIndexOf(' obj', index - from), around.indexOf('stream', index - from)]
    if (start < 0 || end < 0) continue
    const lists = around.slice(start, end).matchAll(/\/(?:Filter|DecodeParms)\s*\[[^[\]]*\]/g)
    for (const { index: at, 0: list } of lists) {
      for (const bracket of [list.indexOf('['), list.length - 1]) plain[from + start + at + bracket] = 0x20
    }
  }
  return plain
}

/** Bytes of what a PDF says of one picture. */
const longestSettings = 2000

export async function fillPdfForm({ bytes, edits }: JobPayload<'pdf:fill'>): Promise<JobResult<'pdf:fill'>> {
  const pdf = await readPdf(bytes)
  try {
    const fields = await formFields(pdf)
    if (fields.length === 0) return null
    const changes = fillFields(pdf, fields, edits)
    const values = changes.flatMap(({ key, to }) => {
      const { kind, places } = fields.find(field => field.key === key) ?? { places: [] }
      return kind === 'text' || kind === 'list' ? places.map(({ id, rect }) => ({ id, rect, text: to })) : []
    })
    const filled = await withDrawnValues(await pdf.saveDocument(), bytes.length, values)
    if (await areDrawn(pdf, new Set(fields.flatMap(({ places }) => places.map(({ page }) => page + 1)))))
      keepDrawn(filled)
    return { bytes: filled, changes }
  } finally {
    await pdf.destroy()
  }
}

/** Whether the file shows by itself what stood in its fields. */
async function areDrawn(pdf: PDFDocumentProxy, pages: ReadonlySet<number>): Promise<boolean> {
  const found = await Promise.all([...pages].map(async page => (await pdf.getPage(page)).getAnnotations()))
  return found.flat().every(({ fieldValue, hasAppearance }) => hasAppearance || !fieldValue?.length)
}

/** A form may ask every program to draw its fields anew. Some have no font for their letters and ticks, and show none. */
function keepDrawn(bytes: Uint8Array): void {
  const asked = '/NeedAppearances true'
  for (const { index } of new TextDecoder('latin1').decode(bytes).matchAll(new RegExp(asked, 'g'))) {
    bytes.set(new TextEncoder().encode('null'), index + asked.length - 4)
  }
}

function pagesIn(ranges: PdfPart['ranges'], count: number): number[] {
  const pages = ranges.flatMap(([first, last = count]) => {
    // The reader would look for ever for a page that is no number.
    if (!(first >= 1 && first <= last && last <= count)) throw new Error(`the PDF has ${count} pages`)
    return Array.from({ length: last - first + 1 }, (_, i) => first + i)
  })
  return [...new Set(pages)]
}

function pageOf(pdf: PDFDocumentProxy, page: number): Promise<PDFPageProxy> {
  if (page < 1 || page > pdf.numPages) throw new Error(`the PDF has ${pdf.numPages} pages`)
  return pdf.getPage(page)
}

/** A model looks at a page, cuts a part out, and looks at the next. Oldest first. */
const pdfDocumentCache = new Map<string, PDFDocumentProxy>()

async function openPdfDocument({ key, bytes }: PdfFile): Promise<PDFDocumentProxy> {
  const pdf = pdfDocumentCache.get(key) ?? (await readPdf(bytes))
  pdfDocumentCache.set(key, pdf)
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
