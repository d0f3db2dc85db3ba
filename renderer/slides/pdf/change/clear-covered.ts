import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { Size } from '../../../../shared/slides/elements'
import { encoded, newCanvas, type Pen } from '../../pictures/canvas'
import { readPdf } from '../read-pdf'
import { drawPart } from '../render'
import type { Matrix } from '../search/boxes'
import { pageDrawings } from '../search/drawings'

type Lib = typeof import('@cantoo/pdf-lib')

/** A picture, the layers that can be put over it, the page on which it stands alone, and where it lies on sheets. */
interface Trial {
  white: string
  black: string
  page: number
  places: Place[]
}

interface Place {
  sheet: number
  /** From a square of 1 by 1. */
  matrix: Matrix
}

/** Pixels of a picture's longer side: some five to a millimetre of paper. */
const sharpness = 1600
/** The strokes of numbers and stamps cover single pixels of a page, and hide no words. Boxes reach further than this. */
const strokes = 'blur(1px)'
/** Of what is seen of a picture at its clearest: a faint one is no covered one. */
const leastSeen = 1 / 16
/** Of 255. */
const leastChange = 8
/** Of 255. Paper is not always quite white. */
const leastInk = 32

/**
 * A print without what nobody sees of its pictures: what lies under something else, or was cut off, could still be taken
 * out of the file. Whether it is seen is tried: each picture is made white, then black, and where the sheet looks the same
 * both times, it is covered.
 */
export async function clearCovered(print: Uint8Array): Promise<Uint8Array> {
  const lib = await import('@cantoo/pdf-lib')
  const [pdf, copy] = [await lib.PDFDocument.load(print, { updateMetadata: false }), await lib.PDFDocument.load(print)]
  const shown = picturesIn(pdf, lib)
  if (shown.length === 0) return print
  const trials = putOnTrial(copy, lib)
  const drawn = await readPdf(await copy.save())
  let isChanged = false
  try {
    for (let sheet = 1; sheet <= pdf.getPageCount(); sheet++) {
      const { layers } = await pageDrawings(await drawn.getPage(sheet), { lines: [] })
      for (const { id, matrix } of layers) trials.find(({ white }) => white === id)?.places.push({ sheet, matrix })
    }
    for (const [i, { names, name, dict }] of shown.entries()) {
      const pen = trials[i] && (await withoutCovered(trials[i], drawn))
      if (!pen) continue
      const { width: Width, height: Height } = pen.canvas
      const picture = { Type: 'XObject', Subtype: 'Image', Width, Height, BitsPerComponent: 8, ColorSpace: 'DeviceRGB' }
      const SMask = dict.get(lib.PDFName.of('SMask'))
      const jpeg = pdf.context.stream(encoded(pen, 'image/jpeg'), { ...picture, Filter: 'DCTDecode', SMask })
      names.set(name, pdf.context.register(jpeg))
      isChanged = true
    }
  } finally {
    await drawn.destroy()
  }
  if (!isChanged) return print
  const kept = new Set(picturesIn(pdf, lib).map(({ ref }) => ref))
  for (const { ref } of shown) if (!kept.has(ref)) pdf.context.delete(ref)
  return pdf.save()
}

/** Wherever a part of the file names one: a picture that stands on several sheets may be covered on one of them alone. */
const picturesIn = ({ context }: PDFDocument, { PDFDict, PDFName, PDFRawStream, PDFRef }: Lib) =>
  context.enumerateIndirectObjects().flatMap(([, object]) => {
    const part = object instanceof PDFRawStream ? object.dict : object
    const resources = part instanceof PDFDict ? part.lookupMaybe(PDFName.of('Resources'), PDFDict) : undefined
    const names = resources?.lookupMaybe(PDFName.of('XObject'), PDFDict)
    return (names?.entries() ?? []).flatMap(([name, ref]) => {
      const picture = context.lookup(ref)
      if (!names || !(ref instanceof PDFRef) || !(picture instanceof PDFRawStream)) return []
      const { dict, contents } = picture
      return dict.get(PDFName.of('Subtype')) === PDFName.of('Image') ? [{ names, name, ref, dict, contents }] : []
    })
  })

/** Gives each picture its layers, and a page at the end of the file. */
function putOnTrial(copy: PDFDocument, lib: Lib): Trial[] {
  const { context, catalog } = copy
  const square = (gray: number) => `${gray} g 0 0 1 1 re f`
  const newLayer = () => context.register(context.obj({ Type: 'OCG', Name: lib.PDFString.of('') }))
  const trials = picturesIn(copy, lib).map(({ names, name, ref, dict, contents }) => {
    const [White, Black] = [newLayer(), newLayer()]
    // Reading a photo takes long, and what lies under it needs only to be covered.
    const plain = dict.has(lib.PDFName.of('SMask')) ? '/Picture Do' : square(0.5)
    const form = context.stream(`${plain} /OC /White BDC ${square(1)} EMC /OC /Black BDC ${square(0)} EMC`, {
      ...{ Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 1, 1] },
      Resources: { XObject: { Picture: ref }, Properties: { White, Black } },
    })
    names.set(name, context.register(form))

    const opaque = dict.clone(context)
    opaque.delete(lib.PDFName.of('SMask'))
    const [width = 1, height = 1] = ['Width', 'Height'].map(side => Number(`${dict.get(lib.PDFName.of(side))}`))
    const page = copy.addPage([width, height])
    page.node.setXObject(lib.PDFName.of('Picture'), context.register(lib.PDFRawStream.of(opaque, contents)))
    page.pushOperators(lib.concatTransformationMatrix(width, 0, 0, height, 0, 0), lib.drawObject('Picture'))
    return { White, Black, page: copy.getPageCount() }
  })
  const OCGs = trials.flatMap(({ White, Black }) => [White, Black])
  catalog.set(lib.PDFName.of('OCProperties'), context.obj({ OCGs, D: { OFF: OCGs } }))
  return trials.map(({ White, Black, page }) => ({ white: idOf(White), black: idOf(Black), page, places: [] }))
}

/** As the reader names objects. */
const idOf = ({ objectNumber }: PDFRef) => `${objectNumber}R`

/** Null where all that it shows is seen. */
async function withoutCovered(trial: Trial, drawn: PDFDocumentProxy): Promise<Pen | null> {
  const page = await drawn.getPage(trial.page)
  const { width: w, height: h } = page.getViewport({ scale: 1 })
  const scale = Math.min(1, sharpness / Math.max(w, h))
  const size = { w: Math.ceil(w * scale), h: Math.ceil(h * scale) }
  const seen = newCanvas(size)
  for (const place of trial.places) seen.drawImage((await seenAt(place, trial, size, drawn)).canvas, 0, 0)
  const small = newCanvas(size)
  small.filter = strokes
  small.drawImage(seen.canvas, 0, 0)
  const { data: near } = pixelsOf(small)
  if (trial.places.length === 0 || near.every((value, i) => value > 0 || i % 4 < 3)) return null

  const picture = await drawPart(page, 1, { x: 0, y: 0, w, h })
  small.filter = 'none'
  small.drawImage(picture.canvas, 0, 0, size.w, size.h)
  if (!pixelsOf(small).data.some((value, i) => value < 255 - leastInk && near[i | 3] === 0)) return null

  // One colour for all that is covered, and one that shows little where a picture fades out.
  const colour = newCanvas({ w: 1, h: 1 })
  colour.drawImage(picture.canvas, 0, 0, 1, 1)
  picture.imageSmoothingEnabled = false
  picture.globalCompositeOperation = 'destination-in'
  picture.drawImage(seen.canvas, 0, 0, w, h)
  picture.globalCompositeOperation = 'destination-over'
  picture.drawImage(colour.canvas, 0, 0, w, h)
  return picture
}

/** The picture's own pixels, opaque where they are seen at this place. */
async function seenAt({ sheet, matrix }: Place, { white, black }: Trial, size: Size, drawn: PDFDocumentProxy) {
  const page = await drawn.getPage(sheet)
  const fromSheet = new DOMMatrix(Array.from(matrix)).inverse()
  const { a, b, c, d, e, f } = new DOMMatrix([size.w, 0, 0, -size.h, 0, size.h]).multiply(fromSheet)
  const drawWith = async (layer: string) => {
    const layers = await drawn.getOptionalContentConfig()
    layers.setVisibility(layer, true)
    const pen = newCanvas(size, '#FFFFFF')
    const shown = { viewport: page.getViewport({ scale: 1 }), transform: [a, b, c, d, e, f] }
    await page.render({ canvas: pen.canvas, ...shown, optionalContentConfigPromise: Promise.resolve(layers) }).promise
    return pen
  }
  const [pen, { canvas }] = [await drawWith(white), await drawWith(black)]
  pen.globalCompositeOperation = 'difference'
  pen.drawImage(canvas, 0, 0)
  const changes = pixelsOf(pen)
  const { data } = changes
  let clearest = 0
  for (let at = 0; at < data.length; at += 4) {
    data[at + 3] = Math.max(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0)
    clearest = Math.max(clearest, data[at + 3] ?? 0)
  }
  const least = Math.max(leastChange, leastSeen * clearest)
  for (let at = 3; at < data.length; at += 4) data[at] = (data[at] ?? 0) > least ? 255 : 0
  pen.putImageData(changes, 0, 0)
  return pen
}

const pixelsOf = (pen: Pen) => pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height)
