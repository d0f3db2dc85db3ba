/** A step of a path, in points of the page. */
export type PathSegment =
  | ['M' | 'L', x: number, y: number]
  | ['Q', x1: number, y1: number, x: number, y: number]
  | ['C', x1: number, y1: number, x2: number, y2: number, x: number, y: number]
  | ['Z']

/** The box of all points, control points too. */
export function pathBounds(segments: readonly PathSegment[]): { x: number; y: number; w: number; h: number } {
  const numbers = segments.flatMap(([, ...coordinates]) => coordinates)
  if (numbers.length === 0) return { x: 0, y: 0, w: 0, h: 0 }
  const [x, w] = extent(numbers.filter((_, i) => i % 2 === 0))
  const [y, h] = extent(numbers.filter((_, i) => i % 2 === 1))
  return { x, y, w, h }
}

/** Where a path ends, and as far as its curves swing out between these points. */
export function pointsOn(segments: readonly PathSegment[]): [x: number, y: number][] {
  let from: [number, number] = [0, 0]
  return segments.flatMap(([, ...at]) => {
    const steps = at.length > 2 ? curveSteps : at.slice(0, 1).map(() => 1)
    const points = steps.map(t =>
      [0, 1].map(side => between([from[side] ?? 0, ...at.filter((_, i) => i % 2 === side)], t)),
    )
    const ends = points.map(([x = 0, y = 0]): [number, number] => [x, y])
    from = ends.at(-1) ?? from
    return ends
  })
}

const curveSteps = Array.from({ length: 8 }, (_, i) => (i + 1) / 8)

/** On the curve that these numbers pull, from the first to the last of them. */
function between(numbers: number[], share: number): number {
  const [first = 0, ...others] = numbers
  const next = others.map((number, i) => (numbers[i] ?? 0) * (1 - share) + number * share)
  return others.length > 0 ? between(next, share) : first
}

function extent(values: number[]): [from: number, length: number] {
  const from = values.reduce((a, b) => Math.min(a, b))
  return [from, values.reduce((a, b) => Math.max(a, b)) - from]
}

export function movedPath(segments: readonly PathSegment[], across: number, down: number): PathSegment[] {
  return segments.map(([letter, ...at]) => [letter, ...at.map((n, i) => n + (i % 2 ? down : across))] as PathSegment)
}

/** The path as SVG writes it. */
export function pathData(segments: readonly PathSegment[]): string {
  return segments.map(([letter, ...coordinates]) => [letter, ...coordinates.map(twoDecimals)].join(' ')).join(' ')
}

export function twoDecimals(value: number): number {
  return Math.round(value * 100) / 100
}
