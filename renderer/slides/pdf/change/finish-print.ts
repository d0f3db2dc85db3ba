import type { PDFPageProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, ShownPdf } from '../../../../shared/slides/jobs'
import { newCanvas } from '../../pictures/canvas'
import { readPdf } from '../read-pdf'
import { clearCovered } from './clear-covered'
import { hidesWords, withoutHiddenWords } from './hidden-words'
import { placePdfPages } from './place-pages'

/** What nobody sees on the sheets isn't in the file either. */
export async function finishPrint({ print, pdfs }: JobPayload<'pdf:place'>): Promise<JobResult<'pdf:place'>> {
  // A page of which something is covered is no longer the picture that stands for it, and so stays one.
  const cleared = await clearCovered(await withoutHiddenWords(print))
  try {
    return await placePdfPages({ print: cleared, pdfs: await Promise.all(pdfs.map(withWholePages)) })
  } catch (error) {
    console.warn('pages of PDFs are printed as pictures:', error)
    return cleared
  }
}

async function withWholePages({ bytes, pages }: ShownPdf): Promise<ShownPdf> {
  const pdf = await readPdf(bytes)
  try {
    const whole = []
    for (const page of pages) {
      const source = await pdf.getPage(page.number)
      if (!(await hasMoreAround(source)) && !(await hidesWords(source))) whole.push(page)
    }
    return { bytes, pages: whole }
  } finally {
    await pdf.destroy()
  }
}

/** Who cuts a page only has less of it shown. */
async function hasMoreAround(page: PDFPageProxy): Promise<boolean> {
  const { width: w, height: h } = page.getViewport({ scale: 1 })
  const pen = newCanvas({ w: 3 * w, h: 3 * h }, '#FFFFFF')
  await page.render({ canvas: pen.canvas, viewport: page.getViewport({ scale: 1, offsetX: w, offsetY: h }) }).promise
  pen.fillStyle = '#FFFFFF'
  pen.fillRect(w - 2, h - 2, w + 4, h + 4)
  return pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height).data.some(value => value < 200)
}
