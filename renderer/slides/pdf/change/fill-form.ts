import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult } from '../../../../shared/slides/jobs'
import { fillFields, formFields } from '../../../documents/pdf-form'
import { readPdf } from '../read-pdf'
import { withDrawnValues } from './drawn-values'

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
    const filled = await withDrawnValues(pdf, bytes.length, values)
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
