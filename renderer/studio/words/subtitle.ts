import type { Box, Context } from '../picture/canvas'
import { sansFontStack } from './fonts'
import { directionOf, writeOutlined } from './outline'
import { wrapTextLines } from './wrap-lines'

const mostRows = 3
/** From row to row, in font sizes. */
const leading = 1.32

/** A line of subtitles as it stands in the picture, in one or more rows. */
export interface SubtitleLayout {
  rows: string[]
  size: number
  /** The baseline of the last row. */
  bottom: number
}

/**
 * It stands at the bottom, above all that is `taken` there. In an upright video it stands higher, clear of what a phone
 * lays over the bottom.
 */
export function layOutSubtitle(context: Context, text: string, taken: Box[]): SubtitleLayout {
  const { width, height } = context.canvas
  const [full, margin] = height > width ? [0.052 * width, 0.16 * height] : [0.05 * height, 0.075 * height]
  const { rows, size } = fittingRows(context, text, full)
  const widest = Math.max(0, ...rows.map(row => context.measureText(row).width))
  const block = { x: (width - widest) / 2, width: widest, height: (leading * (rows.length - 1) + 1.2) * size }
  const lowest = height - margin
  // Letters reach a quarter of their size below their baseline.
  const below = 0.25 * size
  const top = freePlace({ ...block, y: lowest + below - block.height }, taken, 0.4 * size)
  return { rows, size, bottom: top === undefined ? lowest : top + block.height - below }
}

export function drawSubtitle(context: Context, { rows, size, bottom }: SubtitleLayout): void {
  context.font = fontOf(size)
  context.direction = directionOf(rows.join(' '))
  context.textAlign = 'center'
  context.fillStyle = '#ffffff'
  for (const [i, row] of rows.entries()) {
    writeOutlined(context, row, context.canvas.width / 2, bottom - (rows.length - 1 - i) * leading * size, size)
  }
}

function fontOf(size: number): string {
  return `600 ${size}px ${sansFontStack}`
}

/** A long text gets smaller, and the smaller it is, the more rows it may have. */
function fittingRows(context: Context, text: string, full: number): { rows: string[]; size: number } {
  const room = 0.86 * context.canvas.width
  for (let scale = 1; ; scale *= 0.95) {
    const size = full * scale
    context.font = fontOf(size)
    const rows = wrapTextLines(context, text, room)
    const fits = rows.length * scale ** 2 <= mostRows && rows.every(row => context.measureText(row).width <= room)
    if (fits || scale < 0.2) return { rows, size }
  }
}

/** The top of the lowest place above whatever is in the way. Nothing when there is none. */
function freePlace(box: Box, taken: Box[], gap: number): number | undefined {
  let { y } = box
  const isInTheWay = (other: Box) =>
    other.y < y + box.height + gap &&
    y - gap < other.y + other.height &&
    other.x < box.x + box.width &&
    box.x < other.x + other.width
  for (let other = taken.find(isInTheWay); other; other = taken.find(isInTheWay)) y = other.y - gap - box.height - 1
  return y < 0 ? undefined : y
}
