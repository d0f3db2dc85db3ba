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
    return { bytes: await withDrawnValues(await pdf.saveDocument(), await pdf.getPermissions()), changes }
  } finally {
    await pdf.destroy()
  }
}
