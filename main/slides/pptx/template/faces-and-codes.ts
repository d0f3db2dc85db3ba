import type { Picture } from '../../../../desktop'

/** Of a grid over the picture. */
const points = 96

/**
 * A photograph, or a code to be read with a phone: in small on a cover or a last page, these are of whoever gave the talk. A
 * logo has few colours.
 */
export function showsSpeaker({ bgra, width, height }: Picture): boolean {
  const step = Math.max(1, Math.floor(Math.max(width, height) / points))
  const colors = new Map<number, number>()
  let [count, plain, turns, rows] = [0, 0, 0, 0]
  for (let y = 0; y < height; y += step, rows++) {
    let wasDark: boolean | undefined
    for (let x = 0; x < width; x += step) {
      const at = 4 * (y * width + x)
      const [blue = 0, green = 0, red = 0, opacity = 0] = bgra.subarray(at, at + 4)
      if (opacity < 128) continue
      count++
      const color = ((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)
      colors.set(color, (colors.get(color) ?? 0) + 1)
      const [least, most] = [Math.min(red, green, blue), Math.max(red, green, blue)]
      if (most > 90 && least < 165) continue
      plain++
      const isDark = most <= 90
      if (wasDark !== undefined && isDark !== wasDark) turns++
      wasDark = isDark
    }
  }
  const isCode = Math.abs(width / height - 1) < 0.1 && plain > 0.85 * count && turns > 7 * rows
  return isCode || colorsOfMost([...colors.values()], 0.9 * count) > 35
}

function colorsOfMost(counts: number[], most: number): number {
  let left = most
  const after = counts.toSorted((a, b) => b - a).findIndex(count => (left -= count) <= 0)
  return after + 1
}
