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
