import type { PageViewport, PDFPageProxy } from 'pdfjs-dist'
import type { TextItem } from 'pdfjs-dist/types/src/display/api'
import { encoded } from '../../pictures/canvas'
import { readPdf } from '../read-pdf'
import { drawPart } from '../render'
import { product } from '../search/boxes'

/** Pixels to a point: enough to tell that there are letters. */
const sharpness = 1.5
/** 200 to an inch. */
const forPrint = 200 / 72
/** Browsers draw nothing on canvases that are longer than twice this. */
const mostPixels = 8000
/** Of 255. Letters differ by more from what is behind them. Small dark ones are not read on black. */
const leastChange = (ground: number, high: number) => (ground < 64 && high < 60 ? 32 : 8)
/** Of a letter's height: a gap between words of a line is smaller. */
const widestGap = 1.5
/** Of a letter's height. Each letter has something there. */
const middle = 0.65

/** A print in which sheets with words that nobody sees are pictures: such words could still be copied. */
export async function withoutHiddenWords(print: Uint8Array): Promise<Uint8Array> {
  const drawn = await readPdf(print)
  const pictures = new Map<number, Uint8Array>()
  try {
    for (let number = 1; number <= drawn.numPages; number++) {
      const page = await drawn.getPage(number)
      if (await hidesWords(page)) pictures.set(number - 1, encoded((await draw(page, forPrint)).pen, 'image/jpeg'))
    }
  } finally {
    await drawn.destroy()
  }
  if (pictures.size === 0) return print
  const lib = await import('@cantoo/pdf-lib')
  const pdf = await lib.PDFDocument.load(print, { updateMetadata: false })
  for (const [index, picture] of pictures) {
    const page = pdf.getPage(index)
    for (const key of ['Annots', 'Contents', 'Resources']) page.node.delete(lib.PDFName.of(key))
    page.drawImage(await pdf.embedJpg(picture), { x: 0, y: 0, ...page.getSize() })
  }
  // Only what is still on a sheet comes along.
  const made = await lib.PDFDocument.create({ updateMetadata: false })
  for (const page of await made.copyPages(pdf, pdf.getPageIndices())) made.addPage(page)
  made.setTitle(pdf.getTitle() ?? '')
  return made.save()
}

async function hidesWords(page: PDFPageProxy): Promise<boolean> {
  const { items } = await page.getTextContent()
  const words = items.filter((item): item is TextItem => 'str' in item && /[\p{L}\p{N}]/u.test(item.str))
  if (words.length === 0) return false
  const { pen, viewport } = await draw(page, sharpness)
  const pixels = pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height)
  return words.some(word => isHidden(word, viewport, pixels))
}

async function draw(page: PDFPageProxy, sharpest: number) {
  const { width: w, height: h } = page.getViewport({ scale: 1 })
  const scale = Math.min(sharpest, mostPixels / Math.max(w, h))
  return { pen: await drawPart(page, scale, { x: 0, y: 0, w, h }), viewport: page.getViewport({ scale }) }
}

/** Where a part of it stands, there is but one colour. */
function isHidden({ str, transform, width }: TextItem, viewport: PageViewport, pixels: ImageData): boolean {
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = Array.from(product(viewport.transform, transform))
  const [wide, high, length] = [Math.hypot(a, b), Math.hypot(c, d), Math.floor(width * viewport.scale)]
  const colourAt = (right: number, up: number) => {
    const column = Math.floor(x + (a / wide) * right + (c / high) * up)
    const row = Math.floor(y + (b / wide) * right + (d / high) * up)
    const at = 4 * (row * pixels.width + column)
    return column >= 0 && column < pixels.width ? pixels.data.subarray(at, at + 3) : []
  }
  const heights = Array.from({ length: Math.ceil(middle * high) }, (_, up) => up)
  const depths = Array.from({ length: str.includes('_') ? Math.ceil(0.3 * high) : 0 }, (_, down) => -down)
  let empty = 0
  for (let right = 1; right < length; right++) {
    const before = colourAt(right - 1, 0)
    const isSame = (colour: ArrayLike<number>) =>
      colour.length === 3 && before.every((value, i) => Math.abs(value - (colour[i] ?? 0)) < leastChange(value, high))
    // A line to write on lies below the letters. Below the edge of a box it stays otherwise.
    const isLine = isSame(colourAt(right, -0.4 * high)) && depths.some(up => !isSame(colourAt(right, up)))
    empty = !isLine && heights.every(up => isSame(colourAt(right, up))) ? empty + 1 : 0
    if (empty >= Math.min(length - 1, widestGap * high)) return true
  }
  return false
}
