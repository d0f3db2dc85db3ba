import type { PDFPageProxy } from 'pdfjs-dist'
import type { Box, Size } from '../../../shared/slides/elements'
import type { PageBox, PdfCut } from '../../../shared/slides/jobs'
import { encoded, labelFont, newCanvas, type Pen } from '../pictures/canvas'
import { findInkBox } from './ink'

const sharpest = 4
const mostPixels = 2400
const pageHeight = 1400

/** A part of a page, sharp enough to fill a slide. `trim`: without the white around it. */
export async function renderPdfBox(
  page: PDFPageProxy,
  [left, top, right, bottom]: PageBox,
  trim: boolean,
): Promise<PdfCut> {
  const { width, height } = page.getViewport({ scale: 1 })
  const [w, h] = [Math.max(1, (right - left) * width), Math.max(1, (bottom - top) * height)]
  const scale = Math.min(sharpest, mostPixels / w, mostPixels / h)
  const whole = await drawPart(page, scale, { x: left * width, y: top * height, w, h })
  const kept = (trim && trimmed(whole)) || { x: 0, y: 0, w: whole.canvas.width, h: whole.canvas.height }
  const cut = newCanvas(kept)
  cut.drawImage(whole.canvas, -kept.x, -kept.y)
  const across = (x: number) => left + x / scale / width
  const down = (y: number) => top + y / scale / height
  const box: PageBox = [across(kept.x), down(kept.y), across(kept.x + kept.w), down(kept.y + kept.h)]
  return { png: await encoded(cut, 'image/png'), w: kept.w, h: kept.h, box, scale }
}

/** A whole page under a numbered grid, from which a model reads the box that it wants. */
export async function renderPdfPage(page: PDFPageProxy): Promise<{ png: Uint8Array } & Size> {
  const { width, height } = page.getViewport({ scale: 1 })
  const scale = Math.min(pageHeight / height, (4 * pageHeight) / width) // a banner would outgrow any canvas
  const pen = await drawPart(page, scale, { x: 0, y: 0, w: width, h: height })
  drawGrid(pen)
  return { png: await encoded(pen, 'image/png'), w: pen.canvas.width, h: pen.canvas.height }
}

/** `part` is in points. */
async function drawPart(page: PDFPageProxy, scale: number, part: Box): Promise<Pen> {
  const pen = newCanvas({ w: part.w * scale, h: part.h * scale }, '#FFFFFF')
  const viewport = page.getViewport({ scale, offsetX: -part.x * scale, offsetY: -part.y * scale })
  // The reader's types know only the canvas of a document.
  await page.render({ canvas: pen.canvas as unknown as HTMLCanvasElement, viewport }).promise
  return pen
}

function trimmed(pen: Pen): Box | null {
  const { width, height } = pen.canvas
  const ink = findInkBox(pen.getImageData(0, 0, width, height))
  if (!ink) return null
  const pad = Math.round(Math.max(6, 0.012 * Math.min(width, height)))
  const [x, y] = [Math.max(0, ink.x - pad), Math.max(0, ink.y - pad)]
  const [w, h] = [Math.min(width, ink.x + ink.w + pad) - x, Math.min(height, ink.y + ink.h + pad) - y]
  return w < width - 2 || h < height - 2 ? { x, y, w, h } : null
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
