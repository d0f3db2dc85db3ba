/*
 * Fills in a PDF form and returns the new bytes with the changes and the overfull fields, or null
 * where the file has no fields.
 */
import type { JobPayload, JobResult } from '../../../../shared/slides/jobs'
import { fillFields, formFields } from '../../../documents/pdf-form'
import { readPdf } from '../read-pdf'
import { withDrawnValues } from './drawn-values'
import { breakLines } from './field-lines'

export async function fillPdfForm({ bytes, edits }: JobPayload<'pdf:fill'>): Promise<JobResult<'pdf:fill'>> {
  const pdf = await readPdf(bytes)
  try {
    const fields = await formFields(pdf)
    if (fields.length === 0) return null
    const changes = fillFields(pdf, fields, edits)
    // Has to come before `saveDocument`: the broken lines go into the annotation storage, which is
    // what gets saved.
    const full = await breakLines(pdf, fields)
    return { bytes: await withDrawnValues(await pdf.saveDocument(), await pdf.getPermissions()), changes, full }
  } finally {
    await pdf.destroy()
  }
}
