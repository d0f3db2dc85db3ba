import type { Box } from '../../../shared/slides/elements'

/** What is drawn on a white picture, without stray rules at its top and bottom. Null when nothing is. */
export function findInkBox({ data, width, height }: Pick<ImageData, 'data' | 'width' | 'height'>): Box | null {
  const isInk = (x: number, y: number) => {
    const at = (y * width + x) * 4
    return Math.min(data[at] ?? 255, data[at + 1] ?? 255, data[at + 2] ?? 255) < 238
  }
  const rows = Array.from({ length: height }, (_, y) => {
    let [left, right] = [0, (width - 1) & ~1]
    while (left < width && !isInk(left, y)) left += 2
    while (right > left && !isInk(right, y)) right -= 2
    return left < width ? { left, right } : null
  })
  const inked = rows.map(Boolean)
  if (!inked.includes(true)) return null
  const top = firstInk(inked)
  const bottom = Math.max(top, height - 1 - firstInk(inked.toReversed()))
  const inside = rows.slice(top, bottom + 1).filter(row => row !== null)
  const left = Math.min(...inside.map(row => row.left))
  const right = Math.max(...inside.map(row => row.right))
  return { x: left, y: top, w: Math.min(width, right + 2) - left, h: Math.min(height, bottom + 2) - top }
}

/** A thin line with a gap behind it is the page's, such as the rule under its head. There may be two. */
function firstInk(rows: boolean[]): number {
  let first = rows.indexOf(true)
  for (let rule = 0; rule < 2; rule++) {
    const end = rows.indexOf(false, first)
    const next = end < 0 ? -1 : rows.indexOf(true, end)
    if (end - first > Math.max(3, 0.0035 * rows.length) || next - end < Math.max(8, 0.006 * rows.length)) break
    first = next
  }
  return first
}
