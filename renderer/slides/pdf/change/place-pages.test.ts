/*
 * Makes small PDFs in memory, or reads one from disk, has placePdfPages put their pages where a
 * JPEG stands in a print, and reads the result back. printFor builds the print and its job from
 * the source's bytes; the tests then compare text positions, object identity or raw streams.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { degrees, PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { loadPdf } from '../../../documents/pdf'
import { placePdfPages } from './place-pages'

// Outside a browser the PDF reader comes in another build.
const pdfFolder = join(import.meta.dirname, '../../../../node_modules/pdfjs-dist')
vi.mock('pdfjs-dist', () => import('pdfjs-dist/legacy/build/pdf.mjs'))
vi.mock('pdfjs-dist/build/pdf.worker.min.mjs?url', () => ({ default: `${pdfFolder}/legacy/build/pdf.worker.mjs` }))

/** A picture that fills a page, and stands for the first page of another PDF. */
async function printFor(bytes: Uint8Array) {
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .jpeg()
    .toBuffer()
  const pdf = await PDFDocument.create()
  // The JPEG's bytes go in unchanged and are handed over again as picture, since equal bytes mark
  // the place. Filling 100 by 100 points makes positions percentages of the part shown.
  pdf.addPage([100, 100]).drawImage(await pdf.embedJpg(picture), { x: 0, y: 0, width: 100, height: 100 })
  return { print: await pdf.save(), pdfs: [{ bytes, pages: [{ number: 1, picture }] }] }
}

// Unturned, the word starts 40 right and 20 up in a part 200 wide and high: 20 and 10 of 100.
// Turned by 90 it stands 10 across and 100 - 20 = 80 up, and runs downwards.
test.each([
  { turn: 0, at: [20, 10], runs: [1, 0] },
  { turn: 90, at: [10, 80], runs: [0, -1] },
  { turn: 180, at: [80, 90], runs: [-1, 0] },
  { turn: 270, at: [90, 20], runs: [0, 1] },
])('a page turned by $turn° that shows only a part stands where its picture stood', async ({ turn, at, runs }) => {
  const source = await PDFDocument.create()
  const page = source.addPage([600, 800])
  page.drawText('Here', { x: 140, y: 220, size: 10 })
  page.setCropBox(100, 200, 200, 200)
  page.setRotation(degrees(turn))

  const placed = await loadPdf(await placePdfPages(await printFor(await source.save())))
  const { items } = await (await placed.getPage(1)).getTextContent()
  await placed.destroy()
  const [a, b, , , x, y] = items.flatMap(item => ('str' in item && item.str === 'Here' ? item.transform : []))
  expect([x, y].map(Math.round)).toEqual(at)
  expect([a, b].map(Math.sign)).toEqual(runs)
})

test('a page that was filled in stays a picture: its own drawing lacks what was written', async () => {
  const job = await printFor(new Uint8Array(readFileSync('tests/documents/form.pdf')))
  // Identity, not equal content: with nothing to place, the print comes back without being saved
  // anew.
  expect(await placePdfPages(job)).toBe(job.print)
})

test('a page comes without what other pages of its file draw, also where it names that', async () => {
  const source = await PDFDocument.create()
  const { context } = source
  // The empty Resources matter: if a named form has none, it draws with the page's, and no part is
  // dropped.
  const drawing = (text: string) =>
    context.register(
      context.stream(`% ${text}`, { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 9, 9], Resources: {} }),
    )
  const { node } = source.addPage([100, 100])
  // D1 is how D10 begins, so names must be compared whole; a plain text search would keep both.
  node.set(PDFName.of('Resources'), context.obj({ XObject: { D1: drawing('other'), D10: drawing('own') } }))
  node.set(PDFName.of('Contents'), context.register(context.stream('/D10 Do')))
  const placed = await PDFDocument.load(await placePdfPages(await printFor(await source.save())))
  const streams = placed.context.enumerateIndirectObjects().map(([, object]) => object)
  const written = streams.map(object => (object instanceof PDFRawStream ? Buffer.from(object.contents).toString() : ''))
  expect(written.filter(text => text.startsWith('%'))).toEqual(['% own'])
})
