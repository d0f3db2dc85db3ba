import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, PdfPart } from '../../../../shared/slides/jobs'
import { readPdf } from '../read-pdf'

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
    const bytes = await open[0]?.extractPages(taken)
    if (!bytes) throw new Error('these pages could not be taken out of the PDF')
    const fields = await Promise.all(open.map(pdf => pdf.getFieldObjects()))
    return { bytes, hadFields: fields.some(Boolean) }
  } finally {
    await Promise.all(open.map(pdf => pdf.destroy()))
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

function pagesIn(ranges: PdfPart['ranges'], count: number): number[] {
  const pages = ranges.flatMap(([first, last = count]) => {
    // The reader would look for ever for a page that is no number.
    if (!(first >= 1 && first <= last && last <= count)) throw new Error(`the PDF has ${count} pages`)
    return Array.from({ length: last - first + 1 }, (_, i) => first + i)
  })
  return [...new Set(pages)]
}
