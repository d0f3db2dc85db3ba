// A ground is made of fields: parts without an edge in them.

/** A pixel of the largest group. */
export function mostCommon(pixels: number[], groupOf: (pixel: number) => number): number | undefined {
  const counts = new Map<number, number>()
  let best: number | undefined
  let most = 0
  for (const pixel of pixels) {
    const group = groupOf(pixel)
    const count = (counts.get(group) ?? 0) + 1
    counts.set(group, count)
    if (count > most) [best, most] = [pixel, count]
  }
  return best
}

/** By how much a channel may change from one pixel to the next within a field: gradients and pale shapes are no edges. */
export const softStep = 14

/** Numbers the fields between which there are edges. */
export function fieldsOf(rgba: Uint8ClampedArray, width: number): Int32Array {
  const fields = new Int32Array(rgba.length / 4)
  const step = (a: number, b: number) => Math.abs((rgba[a] ?? 0) - (rgba[b] ?? 0))
  const isAlike = (a: number, b: number) =>
    step(4 * a, 4 * b) <= softStep && step(4 * a + 1, 4 * b + 1) <= softStep && step(4 * a + 2, 4 * b + 2) <= softStep
  // Along the gentle slope of a wave, half of a pixel lies above it and half below: by such steps one would get across.
  const isOnSlope = (i: number) =>
    [4 * i, 4 * i + 1, 4 * i + 2].some(at => {
      const [before, after] = [
        (rgba[at] ?? 0) - (rgba[at - 4 * width] ?? 0),
        (rgba[at + 4 * width] ?? 0) - (rgba[at] ?? 0),
      ]
      const isHalf = before * after > 0 && Math.min(Math.abs(before), Math.abs(after)) > softStep
      return isHalf && Math.abs(before + after) > 3 * softStep
    })
  let count = 0
  for (let start = 0; start < fields.length; start++) {
    if (fields[start]) continue
    fields[start] = ++count
    const open = [start]
    for (let i = open.pop(); i !== undefined; i = open.pop()) {
      const column = i % width
      const around = [column > 0 ? i - 1 : -1, column < width - 1 ? i + 1 : -1, i - width, i + width]
      for (const next of around) {
        if (next < 0 || next >= fields.length || fields[next] || !isAlike(i, next) || isOnSlope(next)) continue
        fields[next] = count
        open.push(next)
      }
    }
  }
  return fields
}
