import type { PDFPageProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, ShownPdf } from '../../../../shared/slides/jobs'
import { readPdf } from '../read-pdf'
import { drawPart } from '../render'
import { clearCovered } from './clear-covered'
import { withoutHiddenWords } from './hidden-words'
import { placePdfPages } from './place-pages'

/** What nobody sees on the sheets isn't in the file either. */
export async function finishPrint({ print, pdfs }: JobPayload<'pdf:place'>): Promise<JobResult<'pdf:place'>> {
  // A page of which something is covered is no longer the picture that stands for it, and so stays one.
  let made = await clearCovered(print)
  try {
    made = await placePdfPages({ print: made, pdfs: await Promise.all(pdfs.map(withWholePages)) })
  } catch (error) {
    console.warn('pages of PDFs are printed as pictures:', error)
  }
  return withoutHiddenWords(made)
}

async function withWholePages({ bytes, pages }: ShownPdf): Promise<ShownPdf> {
  const pdf = await readPdf(bytes)
  try {
    const whole = []
    for (const page of pages) if (!(await hasMoreAround(await pdf.getPage(page.number)))) whole.push(page)
    return { bytes, pages: whole }
  } finally {
    await pdf.destroy()
  }
}

/** Who cuts a page only has less of it shown. */
async function hasMoreAround(page: PDFPageProxy): Promise<boolean> {
  const { width: w, height: h } = page.getViewport({ scale: 1 })
  const pen = await drawPart(page, 1, { x: -w, y: -h, w: 3 * w, h: 3 * h })
  pen.fillStyle = '#FFFFFF'
  pen.fillRect(w - 2, h - 2, w + 4, h + 4)
  return pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height).data.some(value => value < 200)
}
