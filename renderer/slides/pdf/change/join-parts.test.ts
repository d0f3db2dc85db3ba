/*
 * Joins real sample files with `joinPdfParts` and opens the result again with `loadPdf`, to see
 * that pages and form values survive. The reader and its worker are replaced by builds that run in
 * Node.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { PdfPart } from '../../../../shared/slides/jobs'
import { loadPdf } from '../../../documents/pdf'
import { formFields } from '../../../documents/pdf-form'
import { joinPdfParts } from './join-parts'

// Outside a browser the PDF reader comes in another build.
const pdfFolder = join(import.meta.dirname, '../../../../node_modules/pdfjs-dist')
vi.mock('pdfjs-dist', () => import('pdfjs-dist/legacy/build/pdf.mjs'))
vi.mock('pdfjs-dist/build/pdf.worker.min.mjs?url', () => ({ default: `${pdfFolder}/legacy/build/pdf.worker.mjs` }))

test('a scan joins others, however it says how its picture is packed', async () => {
  const file = readFileSync(join(import.meta.dirname, '../../../../tests/documents/paper-scanned.pdf'), 'latin1')
  const written = '/Filter[/FlateDecode]/DecodeParms[<</Columns 1>>]/ColorSpace/DeviceRGB'
  // `latin1` maps each byte to one character and back, so the binary parts of the file survive the
  // replacement.
  const scan = file.replace('/Filter/FlateDecode/ColorSpace/DeviceRGB', written)
  // `replace` returns the text as it was if the sample lacks these words, and the test would then
  // try nothing new.
  expect(scan).not.toBe(file)
  const bytes = new Uint8Array(Buffer.from(scan, 'latin1'))
  const joined = await joinPdfParts({ parts: [1, 2].map(() => ({ bytes, ranges: [[1, 1]] })) })
  const pdf = await loadPdf(joined)
  expect(pdf.numPages).toBe(2)
  await pdf.destroy()
})

test('a form that joins others can still be filled', async () => {
  const read = (name: string) => readFileSync(join(import.meta.dirname, '../../../../tests/documents', name))
  // `[1]` has no end, so it takes the pages from the first to the last.
  const parts = ['report.pdf', 'form.pdf'].map(
    (name): PdfPart => ({ bytes: new Uint8Array(read(name)), ranges: [[1]] }),
  )
  const fieldsOf = async (bytes: Uint8Array) => {
    const pdf = await loadPdf(bytes)
    const fields = await formFields(pdf)
    await pdf.destroy()
    // Sorted, since only keys and values count here, not the order of the fields.
    return fields.map(({ key, value }) => [key, value]).sort()
  }
  expect(await fieldsOf(await joinPdfParts({ parts }))).toEqual(await fieldsOf(new Uint8Array(read('form.pdf'))))
})
