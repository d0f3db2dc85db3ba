// Several pictures on one, so that a model sees many of them for the price of few.
import type { Box, Size } from '../../../shared/slides/elements'
import type { ContactSheet } from '../../../shared/slides/jobs'
import { decodePicture, encoded, labelFont, newCanvas, type Pen } from './canvas'

/** Two to a row, each numbered at its top right. */
export function slideSheet(sheet: ContactSheet): Promise<Uint8Array> {
  const columns = Math.min(2, sheet.images.length)
  const w = 1568 / columns
  const cellOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => ({
    w,
    h: Math.round((w * naturalHeight) / naturalWidth),
  })
  const grid = { type: 'image/jpeg', columns, cellOf, gap: 16, ground: '#5B6573' }
  return compose(sheet, grid, (pen, picture, label, { x, y, h }) => {
    pen.drawImage(picture, x, y, w, h)
    pen.font = labelFont(22, 600)
    const { width } = pen.measureText(label)
    pen.fillStyle = 'rgba(17, 24, 39, 0.82)'
    pen.beginPath()
    pen.roundRect(x + w - width - 30, y + 10, width + 20, 32, 8)
    pen.fill()
    pen.fillStyle = '#FFFFFF'
    pen.fillText(label, x + w - width - 20, y + 27)
  })
}

/** Three or four small ones to a row, each under its name. Those of other proportions take as much room. */
export function overview(sheet: ContactSheet): Promise<Uint8Array> {
  const band = 22
  const cellOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => {
    const scale = Math.sqrt((352 * 198) / (naturalWidth * naturalHeight))
    return { w: Math.round(scale * naturalWidth), h: band + Math.round(scale * naturalHeight) }
  }
  const columns = Math.min(sheet.images.length > 12 ? 4 : 3, sheet.images.length)
  const grid = { type: 'image/jpeg', columns, cellOf, gap: 10, ground: '#E5E7EB' }
  return compose(sheet, grid, (pen, picture, label, { x, y, w, h }) => {
    nameCell(pen, label, 15, { x, y: y + band / 2, w })
    pen.drawImage(picture, x, y + band, w, h - band)
  })
}

function nameCell(pen: Pen, label: string, size: number, { x, y, w }: Omit<Box, 'h'>): void {
  pen.font = labelFont(size, 700)
  pen.fillStyle = '#111827'
  pen.fillText(label.slice(0, 48), x, y, w)
}

const frame = 2

/** A figure for its sheet: the cut framed and clear, what is `shown` around it pale. One sees what was left out. */
export function showCutOnPage({ canvas }: Pen, { x, y, w, h }: Box, shown: Box): Uint8Array {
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

/** Three to a row, each under its name. */
export function figureSheet(sheet: ContactSheet): Promise<Uint8Array> {
  const band = 34
  const grid = {
    type: 'image/png',
    columns: Math.min(3, sheet.images.length),
    cellOf: () => ({ w: 520, h: 380 + band }),
    gap: 14,
    ground: '#E5E7EB',
  }
  return compose(sheet, grid, (pen, picture, label, { x, y, w, h }) => {
    pen.fillStyle = '#FFFFFF'
    pen.fillRect(x, y, w, h)
    const { naturalWidth: width, naturalHeight: height } = picture
    pen.drawImage(picture, Math.round(x + (w - width) / 2), Math.round(y + band + (h - band - height) / 2))
    nameCell(pen, label, 18, { x: x + 10, y: y + band / 2, w: w - 20 })
  })
}

interface Grid {
  /** The type of the pictures that come in. */
  type: string
  columns: number
  /** By the first of the pictures, which are of one size where that matters. */
  cellOf(picture: HTMLImageElement): Size
  gap: number
  ground: string
}

async function compose(
  { images, labels }: ContactSheet,
  { type, columns, cellOf, gap, ground }: Grid,
  drawCell: (pen: Pen, picture: HTMLImageElement, label: string, box: Box) => void,
): Promise<Uint8Array> {
  const pictures = await Promise.all(images.map(bytes => decodePicture(bytes, type)))
  const cell = pictures[0] ? cellOf(pictures[0]) : { w: 0, h: 0 }
  const across = (cells: number) => gap + cells * (cell.w + gap)
  const down = (cells: number) => gap + cells * (cell.h + gap)
  const pen = newCanvas({ w: across(columns), h: down(Math.ceil(pictures.length / columns)) }, ground)
  pen.textBaseline = 'middle'
  for (const [i, picture] of pictures.entries()) {
    drawCell(pen, picture, labels[i] ?? String(i + 1), {
      x: across(i % columns),
      y: down(Math.floor(i / columns)),
      ...cell,
    })
  }
  return encoded(pen, 'image/jpeg')
}
