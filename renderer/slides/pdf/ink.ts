import type { Box } from '../../../shared/slides/elements'

type Picture = Pick<ImageData, 'data' | 'width' | 'height'>

const isInk = ({ data, width }: Picture, x: number, y: number) => {
  const at = (y * width + x) * 4
  return Math.min(data[at] ?? 255, data[at + 1] ?? 255, data[at + 2] ?? 255) < 238
}

/**
 * Moves the edges of a cut to where nothing is drawn: a little inwards if that will do, else outwards, as far as the picture
 * goes. Null when an edge cuts through something wherever it is.
 */
export function cleanCut(picture: Picture, box: Box, give: number): Box | null {
  const sides = { left: box.x, top: box.y, right: box.x + box.w - 1, bottom: box.y + box.h - 1 }
  const steps = [0, ...Array.from({ length: give }, (_, i) => i + 1)]
  const outwards = Array.from({ length: Math.max(picture.width, picture.height) }, (_, i) => -i - 1)
  const crosses = {
    left: (x: number) => hasInk(picture, x, x, sides.top, sides.bottom),
    right: (x: number) => hasInk(picture, x, x, sides.top, sides.bottom),
    top: (y: number) => hasInk(picture, sides.left, sides.right, y, y),
    bottom: (y: number) => hasInk(picture, sides.left, sides.right, y, y),
  }
  // A cut that has grown may cross something new.
  for (const side of ['top', 'bottom', 'left', 'right', 'top', 'bottom'] as const) {
    const inwards = side === 'left' || side === 'top' ? 1 : -1
    const most = side === 'left' || side === 'right' ? picture.width : picture.height
    const places = [...steps, ...outwards].map(step => sides[side] + step * inwards)
    const clean = places.find(place => place >= 0 && place < most && !crosses[side](place))
    if (clean === undefined) return null
    sides[side] = clean
  }
  return { x: sides.left, y: sides.top, w: sides.right - sides.left + 1, h: sides.bottom - sides.top + 1 }
}

function hasInk(picture: Picture, left: number, right: number, top: number, bottom: number): boolean {
  for (let y = top; y <= bottom; y++) for (let x = left; x <= right; x++) if (isInk(picture, x, y)) return true
  return false
}

/** Where a row of a picture has ink, from the first to the last. */
interface Row {
  y: number
  left: number
  right: number
}

/** What is drawn on a white picture. `bare`: without stray rules at its top and bottom. Null when nothing is. */
export function findInkBox(picture: Picture, bare: boolean): Box | null {
  const { width, height } = picture
  const rows = Array.from({ length: height }, (_, y): Row | null => {
    let [left, right] = [0, (width - 1) & ~1]
    while (left < width && !isInk(picture, left, y)) left += 2
    while (right > left && !isInk(picture, right, y)) right -= 2
    return left < width ? { y, left, right } : null
  })
  if (!rows.some(Boolean)) return null
  const first = (rows: (Row | null)[]) => (bare ? firstInk(rows, picture) : rows.findIndex(Boolean))
  const top = first(rows)
  const bottom = Math.max(top, height - 1 - first(rows.toReversed()))
  const inside = rows.slice(top, bottom + 1).filter(row => row !== null)
  const left = Math.min(...inside.map(row => row.left))
  const right = Math.max(...inside.map(row => row.right))
  return { x: left, y: top, w: Math.min(width, right + 2) - left, h: Math.min(height, bottom + 2) - top }
}

/**
 * A thin line with a gap behind it is the page's, such as the rule under its head. There may be two. One that comes back
 * in between, as long as before, belongs to a table.
 */
function firstInk(rows: (Row | null)[], picture: Picture): number {
  const thin = Math.max(3, 0.0035 * rows.length)
  const last = rows.findLastIndex(Boolean)
  let first = rows.findIndex(Boolean)
  for (let rule = 0; rule < 2; rule++) {
    const end = rows.indexOf(null, first)
    const next = end < 0 ? -1 : rows.findIndex((row, y) => row && y > end)
    if (end - first > thin || next - end < Math.max(8, 0.006 * rows.length)) break
    const line = rows[first]
    if (rows.some((row, y) => y > next + thin && y < last - thin && row && line && isSameLine(row, line, picture)))
      break
    first = next
  }
  return first
}

function isSameLine({ y, left, right }: Row, other: Row, picture: Picture): boolean {
  if (Math.abs(left - other.left) > 4 || Math.abs(right - other.right) > 4) return false
  for (let x = left; x <= right; x += 8) if (!isInk(picture, x, y)) return false
  return true
}
