import type { PDFDict, PDFDocument, PDFName, PDFRef } from '@cantoo/pdf-lib'
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { encoded, newCanvas, type Pen } from '../../pictures/canvas'
import { readPdf } from '../read-pdf'
import { type Matrix, product } from '../search/boxes'

/** A picture in a print, and the two layers that can be put over it. */
interface Shown extends Size {
  ref: PDFRef
  white: string
  black: string
  /** The page of the trial on which it stands alone. */
  alone: number
}

interface Size {
  width: number
  height: number
}

/** Where a picture, a square of 1 by 1, lies on a sheet. */
interface Place {
  sheet: number
  matrix: Matrix
}

/** Pixels to a point. */
const sharpness = 2
/** Browsers draw nothing on canvases that are longer than twice this. */
const mostPixels = 8000
/** Of what is seen of a picture at its clearest: a faint one is no covered one. */
const leastSeen = 1 / 16
/** Of 255. */
const leastChange = 8
/** Of 255. Paper is not always quite white. */
const leastInk = 32
/** Of a picture's longer side. Boxes over words are larger, and the strokes of a stamp thinner. */
const cell = 1 / 250

/**
 * A print without what nobody sees of its pictures: what lies under something else, or was cut off, could still be taken
 * out of the file. Whether it is seen is tried: each picture is made white, then black, and where the sheet looks the same
 * both times, it is covered.
 */
export async function clearCovered(print: Uint8Array): Promise<Uint8Array> {
  const lib = await import('@cantoo/pdf-lib')
  const [pdf, trial] = await Promise.all([1, 2].map(() => lib.PDFDocument.load(print, { updateMetadata: false })))
  if (!pdf || !trial) return print
  const [copies] = [await setApart(pdf), await setApart(trial)] // they get the same numbers
  const sheets = trial.getPageCount()
  const shown = await withLayers(trial)
  if (shown.length === 0) return print
  const drawn = await readPdf(await trial.save())
  const changed = new Set<PDFRef>()
  try {
    const places = await placesOf(shown, drawn, sheets)
    for (const picture of shown) {
      const found = places.get(picture)
      const cleared = found && (await cleanPicture(picture, found, drawn))
      if (!cleared) continue
      const part = pdf.context.lookup(picture.ref)
      if (!(part instanceof lib.PDFRawStream)) continue
      const { dict } = part
      for (const key of ['Decode', 'DecodeParms', 'Mask', 'Intent']) dict.delete(lib.PDFName.of(key))
      dict.set(lib.PDFName.of('Filter'), lib.PDFName.of('DCTDecode'))
      dict.set(lib.PDFName.of('ColorSpace'), lib.PDFName.of('DeviceRGB'))
      dict.set(lib.PDFName.of('BitsPerComponent'), lib.PDFNumber.of(8))
      pdf.context.assign(picture.ref, lib.PDFRawStream.of(dict, cleared))
      changed.add(picture.ref)
    }
  } finally {
    await drawn.destroy()
  }
  if (changed.size === 0) return print
  for (const { names, name, ref, copy } of copies) {
    if (changed.has(copy)) continue
    names.set(name, ref)
    pdf.context.delete(copy)
  }
  return pdf.save()
}

/** A picture that stands on several sheets may be covered on one alone, so that each gets its own. */
async function setApart(pdf: PDFDocument) {
  const lib = await import('@cantoo/pdf-lib')
  const copies: { names: PDFDict; name: PDFName; ref: PDFRef; copy: PDFRef }[] = []
  const known = new Set<unknown>()
  const visit = (resources: PDFDict | undefined) => {
    const names = resources?.lookupMaybe(lib.PDFName.of('XObject'), lib.PDFDict)
    for (const [name, ref] of names?.entries() ?? []) {
      const object = pdf.context.lookup(ref)
      if (!names || !(ref instanceof lib.PDFRef) || !(object instanceof lib.PDFRawStream)) continue
      const isPicture = object.dict.get(lib.PDFName.of('Subtype')) === lib.PDFName.of('Image')
      if (isPicture && known.has(ref)) {
        const copy = pdf.context.register(lib.PDFRawStream.of(object.dict.clone(pdf.context), object.contents))
        copies.push({ names, name, ref, copy })
        names.set(name, copy)
      } else if (!isPicture && !known.has(ref)) visit(object.dict.lookupMaybe(lib.PDFName.of('Resources'), lib.PDFDict))
      known.add(ref)
    }
  }
  for (const { node } of pdf.getPages()) visit(node.Resources())
  return copies
}

async function withLayers(trial: PDFDocument): Promise<Shown[]> {
  const lib = await import('@cantoo/pdf-lib')
  const { context, catalog } = trial
  const layers: PDFRef[] = []
  const newLayer = () => {
    const layer = context.register(context.obj({ Type: 'OCG', Name: lib.PDFString.of('') }))
    layers.push(layer)
    return layer
  }
  const shown = context.enumerateIndirectObjects().flatMap(([ref, object]): Shown[] => {
    if (!(object instanceof lib.PDFRawStream)) return []
    const { dict, contents } = object
    if (dict.get(lib.PDFName.of('Subtype')) !== lib.PDFName.of('Image')) return []
    const [White, Black, Picture] = [newLayer(), newLayer(), context.register(object)]
    const square = (gray: number) => `${gray} g 0 0 1 1 re f`
    // Reading a photo takes long, and what lies under it needs only to be covered.
    const plain = dict.has(lib.PDFName.of('SMask')) ? '/Picture Do' : square(0.5)
    const form = context.stream(`${plain} /OC /White BDC ${square(1)} EMC /OC /Black BDC ${square(0)} EMC`, {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [0, 0, 1, 1],
      Resources: { XObject: { Picture }, Properties: { White, Black } },
    })
    context.assign(ref, form)
    const opaque = dict.clone(context)
    opaque.delete(lib.PDFName.of('SMask'))
    const [width = 1, height = 1] = ['Width', 'Height'].map(side =>
      dict.lookup(lib.PDFName.of(side), lib.PDFNumber).asNumber(),
    )
    const page = trial.addPage([width, height])
    page.node.setXObject(lib.PDFName.of('Picture'), context.register(lib.PDFRawStream.of(opaque, contents)))
    page.node.set(
      lib.PDFName.of('Contents'),
      context.register(context.stream(`${width} 0 0 ${height} 0 0 cm /Picture Do`)),
    )
    return [{ ref, width, height, white: idOf(White), black: idOf(Black), alone: trial.getPageCount() }]
  })
  catalog.set(lib.PDFName.of('OCProperties'), context.obj({ OCGs: layers, D: { OFF: layers } }))
  return shown
}

/** As the reader names objects. */
const idOf = ({ objectNumber }: PDFRef) => `${objectNumber}R`

async function placesOf(shown: Shown[], drawn: PDFDocumentProxy, sheets: number): Promise<Map<Shown, Place[]>> {
  const { OPS } = await import('pdfjs-dist')
  const byLayer = new Map(shown.map(picture => [picture.white, picture]))
  const places = new Map<Shown, Place[]>()
  for (let sheet = 1; sheet <= sheets; sheet++) {
    const { fnArray, argsArray } = await (await drawn.getPage(sheet)).getOperatorList()
    const stack: Matrix[] = []
    let matrix: Matrix = [1, 0, 0, 1, 0, 0]
    for (const [i, step] of fnArray.entries()) {
      const args = argsArray[i]
      if (step === OPS.save || step === OPS.beginGroup || step === OPS.paintFormXObjectBegin) stack.push(matrix)
      if (step === OPS.restore || step === OPS.endGroup || step === OPS.paintFormXObjectEnd)
        matrix = stack.pop() ?? matrix
      if (step === OPS.transform) matrix = product(matrix, args)
      if (step === OPS.paintFormXObjectBegin && args[0]) matrix = product(matrix, args[0])
      const picture = step === OPS.beginMarkedContentProps && byLayer.get(args[1]?.id)
      if (picture) places.set(picture, [...(places.get(picture) ?? []), { sheet, matrix }])
    }
  }
  return places
}

/** As a JPEG; null where all that it shows is seen. */
async function cleanPicture(picture: Shown, places: Place[], drawn: PDFDocumentProxy): Promise<Uint8Array | null> {
  const { width, height } = picture
  const covered = new Uint8Array(width * height).fill(1)
  const layersWith = async (shown?: string) => {
    const layers = await drawn.getOptionalContentConfig()
    if (shown) layers.setVisibility(shown, true)
    return layers
  }
  for (const { sheet, matrix } of places) {
    const page = await drawn.getPage(sheet)
    const size = page.getViewport({ scale: 1 })
    const scale = Math.min(sharpness, mostPixels / Math.max(size.width, size.height))
    const white = await drawSheet(page, scale, layersWith(picture.white))
    const black = await drawSheet(page, scale, layersWith(picture.black))
    const [{ data: light, width: across, height: down }, { data: dark }] = [pixelsOf(white), pixelsOf(black)]
    const { transform } = page.getViewport({ scale })
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = Array.from(product(transform, matrix))
    const changes = new Uint8Array(across * down)
    for (let at = 0; at < light.length; at++) {
      const change = Math.abs((light[at] ?? 0) - (dark[at] ?? 0))
      if (change > (changes[at >> 2] ?? 0)) changes[at >> 2] = change
    }
    const least = Math.max(leastChange, leastSeen * changes.reduce((most, change) => Math.max(most, change), 0))
    for (let at = 0; at < covered.length; at++) {
      const [u, v] = [((at % width) + 0.5) / width, 1 - (Math.floor(at / width) + 0.5) / height]
      const [x, y] = [Math.floor(a * u + c * v + e), Math.floor(b * u + d * v + f)]
      const isOnSheet = x >= 0 && y >= 0 && x < across && y < down
      if (isOnSheet && (changes[y * across + x] ?? 0) > least) covered[at] = 0
    }
  }
  const cells = coveredCells(covered, picture)
  if (cells.length === 0) return null
  const pen = await drawSheet(await drawn.getPage(picture.alone), 1, layersWith())
  const pixels = pixelsOf(pen)
  if (!cells.some(cell => cell.some(at => hasInk(pixels.data, at)))) return null
  blend(pixels.data, covered)
  pen.putImageData(pixels, 0, 0)
  return encoded(pen, 'image/jpeg')
}

const pixelsOf = (pen: Pen) => pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height)

/** One colour for all that is covered, and the one that shows least where a picture fades out. */
function blend(data: Uint8ClampedArray, covered: Uint8Array): void {
  const count = covered.reduce((sum, one) => sum + one, 0)
  for (const channel of [0, 1, 2]) {
    const sum = covered.reduce((sum, one, at) => sum + one * (data[4 * at + channel] ?? 0), 0)
    for (const [at, one] of covered.entries()) if (one) data[4 * at + channel] = sum / count
  }
}

/** The pixels of each. The strokes of numbers and stamps cover single pixels of a page, and hide no words. */
function coveredCells(covered: Uint8Array, { width, height }: Size): number[][] {
  const side = Math.max(3, Math.round(cell * Math.max(width, height)))
  const steps = Array.from({ length: side * side }, (_, i) => Math.floor(i / side) * width + (i % side))
  const cells = []
  for (let y = 0; y + side <= height; y += side) {
    for (let x = 0; x + side <= width; x += side) {
      const start = y * width + x
      if (steps.every(step => covered[start + step])) cells.push(steps.map(step => start + step))
    }
  }
  return cells
}

const hasInk = (data: Uint8ClampedArray, at: number) =>
  [0, 1, 2].some(channel => (data[4 * at + channel] ?? 0) < 255 - leastInk)

async function drawSheet(
  page: PDFPageProxy,
  scale: number,
  layers: ReturnType<PDFDocumentProxy['getOptionalContentConfig']>,
): Promise<Pen> {
  const viewport = page.getViewport({ scale })
  const pen = newCanvas({ w: viewport.width, h: viewport.height }, '#FFFFFF')
  await page.render({ canvas: pen.canvas, viewport, optionalContentConfigPromise: layers }).promise
  return pen
}
