import type { PDFPageProxy } from 'pdfjs-dist'
import type { Box, Size } from '../../../shared/slides/elements'
import type { PageBox, PdfCut, PdfFigure } from '../../../shared/slides/jobs'
import { encoded, labelFont, newCanvas, type Pen } from '../pictures/canvas'
import { cleanCut, findInkBox } from './ink'
import type { FoundFigure } from './search/find-figures'

const sharpest = 4
const mostPixels = 2400
const pageHeight = 1400
/** Pixels around a figure, for the contact sheet: some five lines of text. */
const surroundings = 256

/** A part of a page, sharp enough to fill a slide. `trim`: without the white around it. */
export async function renderPdfBox(page: PDFPageProxy, box: PageBox, trim: boolean): Promise<PdfCut> {
  const part = await drawBox(page, box)
  return cutOut(part, trim ? trimmed(part.pen, wholeOf(part.pen), true) : wholeOf(part.pen))
}

/** A figure as it was found, with its edges where nothing is drawn. */
export async function renderPdfFigure(
  page: PDFPageProxy,
  figure: FoundFigure,
): Promise<Pick<PdfFigure, keyof PdfCut | 'onPage' | 'isDoubtful'>> {
  const { box, room, rotation } = figure
  const part = await drawBox(page, room, rotation, surroundings)
  const { pen, scale, inner } = part
  const across = (x: number) => Math.round(((x - room[0]) / (room[2] - room[0])) * (inner.w - 1))
  const down = (y: number) => Math.round(((y - room[1]) / (room[3] - room[1])) * (inner.h - 1))
  const [left, top] = [across(box[0]), down(box[1])]
  const found = { x: left, y: top, w: across(box[2]) - left + 1, h: down(box[3]) - top + 1 }
  const clean = cleanCut(pen.getImageData(inner.x, inner.y, inner.w, inner.h), found, Math.round(2 * scale))
  const { x, y, ...size } = clean ?? found
  const kept = trimmed(pen, { x: inner.x + x, y: inner.y + y, ...size }, false)
  const cut = cutOut(part, kept)
  return {
    ...cut,
    box: turnedBack(cut.box, rotation - page.rotate + 360),
    onPage: showCutOnPage(pen, kept, trimmed(pen, wholeOf(pen), false)),
    isDoubtful: figure.isDoubtful || !clean,
  }
}

const frame = 2

/** A figure for its sheet: the cut framed and clear, what is `shown` around it pale. One sees what was left out. */
function showCutOnPage({ canvas }: Pen, { x, y, w, h }: Box, shown: Box): Uint8Array {
  const scale = Math.min(500 / shown.w, 364 / shown.h)
  const pen = newCanvas({ w: shown.w * scale + 2 * frame, h: shown.h * scale + 2 * frame })
  pen.translate(frame, frame)
  pen.scale(scale, scale)
  pen.translate(-shown.x, -shown.y)
  pen.drawImage(canvas, 0, 0)
  pen.rect(0, 0, canvas.width, canvas.height)
  pen.rect(x, y, w, h)
  pen.fillStyle = 'rgba(209, 213, 219, 0.6)'
  pen.fill('evenodd')
  pen.strokeStyle = '#2563EB'
  pen.lineWidth = frame / scale
  pen.strokeRect(x - pen.lineWidth / 2, y - pen.lineWidth / 2, w + pen.lineWidth, h + pen.lineWidth)
  return encoded(pen, 'image/png')
}

interface Part {
  pen: Pen
  /** Where it begins on the page, in points. */
  x: number
  y: number
  /** Without what lies around the part. */
  inner: Box
  scale: number
  /** Of the page, in points. */
  size: Size
}

async function drawBox(page: PDFPageProxy, box: PageBox, rotation?: number, around = 0): Promise<Part> {
  const { width, height } = page.getViewport({ scale: 1, rotation })
  const [left, top, right, bottom] = box
  const [w, h] = [Math.max(1, (right - left) * width), Math.max(1, (bottom - top) * height)]
  const scale = Math.min(sharpest, mostPixels / w, mostPixels / h)
  // Whole pixels: the part is drawn as it would be alone.
  const upTo = (edge: number) => Math.floor(Math.min(around, edge * scale))
  const inner = { x: upTo(left * width), y: upTo(top * height), w: Math.round(w * scale), h: Math.round(h * scale) }
  const drawn = {
    x: left * width - inner.x / scale,
    y: top * height - inner.y / scale,
    w: (inner.x + inner.w + upTo((1 - right) * width)) / scale,
    h: (inner.y + inner.h + upTo((1 - bottom) * height)) / scale,
  }
  const pen = await drawPart(page, scale, drawn, rotation)
  return { pen, x: drawn.x, y: drawn.y, inner, scale, size: { w: width, h: height } }
}

function cutOut({ pen, x, y, scale, size }: Part, kept: Box): PdfCut {
  const cut = newCanvas(kept)
  cut.drawImage(pen.canvas, -kept.x, -kept.y)
  const across = (pixels: number) => (x + pixels / scale) / size.w
  const down = (pixels: number) => (y + pixels / scale) / size.h
  const box: PageBox = [across(kept.x), down(kept.y), across(kept.x + kept.w), down(kept.y + kept.h)]
  return { png: encoded(cut, 'image/png'), w: kept.w, h: kept.h, box, scale }
}

const wholeOf = ({ canvas: { width: w, height: h } }: Pen): Box => ({ x: 0, y: 0, w, h })

/** A box on a turned page, as a box on the page that one sees. */
function turnedBack([left, top, right, bottom]: PageBox, degrees: number): PageBox {
  if (degrees % 360 === 0) return [left, top, right, bottom]
  return turnedBack([top, 1 - right, bottom, 1 - left], degrees - 90)
}

/** A whole page under a numbered grid, from which a model reads the box that it wants. */
export async function renderPdfPage(page: PDFPageProxy): Promise<{ png: Uint8Array } & Size> {
  const { width, height } = page.getViewport({ scale: 1 })
  const scale = Math.min(pageHeight / height, (4 * pageHeight) / width) // a banner would outgrow any canvas
  const pen = await drawPart(page, scale, { x: 0, y: 0, w: width, h: height })
  drawGrid(pen)
  return { png: encoded(pen, 'image/png'), w: pen.canvas.width, h: pen.canvas.height }
}

/** `part` is in points. */
async function drawPart(page: PDFPageProxy, scale: number, part: Box, rotation?: number): Promise<Pen> {
  const pen = newCanvas({ w: part.w * scale, h: part.h * scale }, '#FFFFFF')
  const viewport = page.getViewport({ scale, rotation, offsetX: -part.x * scale, offsetY: -part.y * scale })
  await page.render({ canvas: pen.canvas, viewport }).promise
  return pen
}

/** Without the white around what is drawn. `bare`: nor the page's own rules. */
function trimmed(pen: Pen, box: Box, bare: boolean): Box {
  const ink = findInkBox(pen.getImageData(box.x, box.y, box.w, box.h), bare)
  if (!ink) return box
  const pad = Math.round(Math.max(6, 0.012 * Math.min(box.w, box.h)))
  const [x, y] = [Math.max(0, ink.x - pad), Math.max(0, ink.y - pad)]
  const [w, h] = [Math.min(box.w, ink.x + ink.w + pad) - x, Math.min(box.h, ink.y + ink.h + pad) - y]
  return { x: box.x + x, y: box.y + y, w, h }
}

function drawGrid(pen: Pen): void {
  const { width, height } = pen.canvas
  const size = Math.round(0.012 * height)
  pen.font = labelFont(size, 700)
  for (let tenth = 1; tenth < 10; tenth++) {
    const [x, y] = [Math.round((width * tenth) / 10), Math.round((height * tenth) / 10)]
    pen.fillStyle = 'rgba(37, 99, 235, 0.35)'
    pen.fillRect(x, 0, 1, height)
    pen.fillRect(0, y, width, 1)
    pen.fillStyle = '#1D4ED8'
    pen.fillText(`${tenth}0`, x + 3, size + 3)
    pen.fillText(`${tenth}0`, 3, y - 3)
  }
}
