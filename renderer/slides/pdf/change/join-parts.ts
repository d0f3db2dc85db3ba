/*
 * Joins chosen pages of several PDFs into one. Each part is opened to learn its page count, and
 * the first opened document then takes out the pages of them all, so `open` and `parts` must keep
 * the same order.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, PdfPart } from '../../../../shared/slides/jobs'
import { readPdf } from '../read-pdf'

export async function joinPdfParts({ parts }: JobPayload<'pdf:join'>): Promise<JobResult<'pdf:join'>> {
  const open: PDFDocumentProxy[] = []
  try {
    for (const { bytes } of parts) open.push(await readPdf(bytes))
    let before = 0
    const taken = parts.map(({ bytes, ranges }, i) => {
      const document = i === 0 ? null : bytes.slice() // the reader wants a buffer that holds nothing else
      const wanted = pagesIn(ranges, open[i]?.numPages ?? 0)
      const pages = wanted.toSorted((a, b) => a - b)
      // Pages are listed in ascending order, their targets in the order asked for: with 2 pages
      // before, a wish for 3, then 1 gives pages 1, 3 and targets 3, 2.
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

function pagesIn(ranges: PdfPart['ranges'], count: number): number[] {
  const pages = ranges.flatMap(([first, last = count]) => {
    // The reader would look for ever for a page that is no number.
    if (!(first >= 1 && first <= last && last <= count)) throw new Error(`the PDF has ${count} pages`)
    return Array.from({ length: last - first + 1 }, (_, i) => first + i)
  })
  // A page named twice is taken once, where it was first named.
  return [...new Set(pages)]
}
