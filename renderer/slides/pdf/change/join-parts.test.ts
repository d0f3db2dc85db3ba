import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { PdfPart } from '../../../../shared/slides/jobs'
import { loadPdf } from '../../../documents/pdf'
import { joinPdfParts } from './join-parts'

// Outside a browser the PDF reader comes in another build.
const pdfFolder = join(import.meta.dirname, '../../../../node_modules/pdfjs-dist')
vi.mock('pdfjs-dist', () => import('pdfjs-dist/legacy/build/pdf.mjs'))
vi.mock('pdfjs-dist/build/pdf.worker.min.mjs?url', () => ({ default: `${pdfFolder}/legacy/build/pdf.worker.mjs` }))

test('a scan joins others, however it says how its picture is packed', async () => {
  const file = readFileSync(join(import.meta.dirname, '../../../../tests/documents/paper-scanned.pdf'), 'latin1')
  const written = '/Filter[/FlateDecode]/DecodeParms[<</Columns 1>>]/ColorSpace/DeviceRGB'
  const scan = file.replace('/Filter/FlateDecode/ColorSpace/DeviceRGB', written)
  expect(scan).not.toBe(file)
  const bytes = new Uint8Array(Buffer.from(scan, 'latin1'))
  const joined = await joinPdfParts({ parts: [1, 2].map(() => ({ bytes, ranges: [[1, 1]] })) })
  expect(joined.hadFields).toBe(false)
  const pdf = await loadPdf(joined.bytes)
  expect(pdf.numPages).toBe(2)
  await pdf.destroy()
})

test('a form among the parts is told of', async () => {
  const form = `%PDF-1.4
    1 0 obj <</Type /Catalog /Pages 2 0 R /AcroForm <</Fields [4 0 R]>>>> endobj
    2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
    3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Annots [4 0 R]>> endobj
    4 0 obj <</Type /Annot /Subtype /Widget /FT /Tx /T (Name) /V (Ada) /Rect [0 0 50 20]>> endobj
    trailer <</Root 1 0 R>>`
  const part: PdfPart = { bytes: new TextEncoder().encode(form), ranges: [[1]] }
  expect((await joinPdfParts({ parts: [part, part] })).hadFields).toBe(true)
})
