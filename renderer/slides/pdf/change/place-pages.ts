import type { PDFPageLeaf, TransformationMatrix } from '@cantoo/pdf-lib'
import type { PDFPageProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, ShownPdf } from '../../../../shared/slides/jobs'
import { readPdf } from '../read-pdf'
import { joinPdfParts } from './join-parts'

/**
 * A print in which JPEG pictures stand for pages of PDFs gets the pages themselves, so that their words stay words. A
 * browser prints a JPEG's bytes as they are: by them it is found, wherever it stands. One that it had to cut or to colour
 * stays a picture.
 */
export async function placePdfPages({ print, pdfs }: JobPayload<'pdf:place'>): Promise<JobResult<'pdf:place'>> {
  const lib = await import('@cantoo/pdf-lib')
  const pdf = await lib.PDFDocument.load(print, { updateMetadata: false })
  const streams = pdf.context
    .enumerateIndirectObjects()
    .flatMap(([ref, object]) => (object instanceof lib.PDFRawStream ? { ref, bytes: object.contents } : []))
  const placed = []
  const parts = []
  for (const { bytes, pages } of pdfs) {
    const found = (await plainPages({ bytes, pages })).flatMap(({ picture, ...page }) => {
      const refs = streams.filter(({ bytes }) => isSame(bytes, picture)).map(({ ref }) => ref)
      return refs.length > 0 ? { ...page, refs } : []
    })
    if (found.length === 0) continue
    placed.push(...found)
    parts.push({ bytes, ranges: found.map(({ number }): [number, number] => [number, number]) })
  }
  if (placed.length === 0) return print

  const taken = await lib.PDFDocument.load(await joinPdfParts({ parts }), { password: '' })
  for (const { node } of taken.getPages()) {
    node.delete(lib.PDFName.of('Annots')) // they may lead to all other pages
    keepOwnParts(node, lib)
  }
  const drawings = await pdf.embedPages(
    taken.getPages(),
    placed.map(({ box }) => box),
    placed.map(({ matrix }) => matrix),
  )
  for (const [i, { ref: Page }] of drawings.entries()) {
    const sheet = pdf.context.formXObject(
      [
        ...[lib.setFillingGrayscaleColor(1), lib.rectangle(0, 0, 1, 1), lib.fill()],
        // Pages begin with these, and would get what the print has drawn with before.
        ...[lib.setFillingGrayscaleColor(0), lib.setStrokingGrayscaleColor(0), lib.setLineWidth(1)],
        ...[lib.setLineCap(0), lib.setLineJoin(0), lib.setDashPattern([], 0)],
        lib.drawObject('Page'),
      ],
      { BBox: [0, 0, 1, 1], Group: { S: 'Transparency' }, Resources: { XObject: { Page } } },
    )
    for (const ref of placed[i]?.refs ?? []) pdf.context.assign(ref, sheet)
  }
  // Whoever has the file read aloud would hear only what the browser has noted there, and it saw pictures.
  for (const key of ['StructTreeRoot', 'MarkInfo']) pdf.catalog.delete(lib.PDFName.of(key))
  return pdf.save()
}

/** Some programs name the parts of all pages in each of them, and what another page shows may be meant for nobody. */
function keepOwnParts(page: PDFPageLeaf, lib: typeof import('@cantoo/pdf-lib')): void {
  const [resources, contents] = [page.Resources(), page.Contents()]
  const [kind, own] = [lib.PDFName.of('XObject'), lib.PDFName.of('Resources')]
  const parts = resources?.lookupMaybe(kind, lib.PDFDict)
  if (!resources || !parts) return
  const streams =
    contents instanceof lib.PDFArray ? contents.asArray().map(ref => page.context.lookup(ref)) : [contents]
  const written = streams.map(stream =>
    stream instanceof lib.PDFRawStream ? new TextDecoder('latin1').decode(lib.decodePDFRawStream(stream).decode()) : '',
  )
  const names = written.join('\n').match(/(?<=\/)[^\s/<>[\](){}%]+/g) ?? []
  const named = new Set(names.map(name => lib.PDFName.of(name)))
  const kept = parts.clone(page.context)
  for (const [name, ref] of parts.entries()) {
    const part = page.context.lookup(ref)
    const isForm =
      part instanceof lib.PDFRawStream && part.dict.get(lib.PDFName.of('Subtype')) === lib.PDFName.of('Form')
    if (!named.has(name)) kept.delete(name)
    else if (isForm && !part.dict.has(own)) return // it draws with those of the page
  }
  const changed = resources.clone(page.context)
  changed.set(kind, kept)
  page.set(own, changed)
}

/**
 * Those that are no more than their own drawing, and where it goes. What people have filled in, signed or marked lies over
 * it, and which of its layers are hidden stands elsewhere in the file.
 */
async function plainPages({ bytes, pages }: ShownPdf) {
  const pdf = await readPdf(bytes)
  try {
    const layers = [...(await pdf.getOptionalContentConfig())]
    if (layers.some(([, { visible }]) => !visible)) return []
    const seen = await Promise.all(pages.map(async page => ({ ...page, proxy: await pdf.getPage(page.number) })))
    const notes = await Promise.all(seen.map(({ proxy }) => proxy.getAnnotations()))
    return seen
      .filter((_, i) => notes[i]?.every(({ subtype }) => subtype === 'Link'))
      .map(({ proxy, ...page }) => ({ ...page, ...placeOf(proxy) }))
  } finally {
    await pdf.destroy()
  }
}

/** What is seen of a page, and how it comes to stand upright where a picture would: in a square of 1 by 1. */
function placeOf(page: PDFPageProxy) {
  const [left = 0, bottom = 0, right = 0, top = 0] = page.view
  const { width, height, transform } = page.getViewport({ scale: 1 })
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = transform // to pixels, from the top
  const matrix: TransformationMatrix = [a / width, -b / height, c / width, -d / height, e / width, 1 - f / height]
  return { box: { left, bottom, right, top }, matrix }
}

const isSame = (one: Uint8Array, other: Uint8Array) =>
  one.length === other.length && one.every((byte, i) => byte === other[i])
