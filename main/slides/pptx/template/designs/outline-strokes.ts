export type Point = readonly [across: number, down: number]

/** The corners of each stroke in an outline, as its file counts them. */
export function strokesIn(outline: string): { corners: Point[]; isClosed: boolean }[] {
  return outline
    .split('a:moveTo')
    .slice(1)
    .map(stroke => ({
      corners: [...stroke.matchAll(/x=\\"(-?\d+)\\" y=\\"(-?\d+)\\"/g)].map(
        ([, x, y]) => [Number(x), Number(y)] as const,
      ),
      isClosed: stroke.includes('a:close'),
    }))
}

/** How far these points reach. */
export function spanOfPoints(points: Point[]) {
  const [across, down] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...across), Math.min(...down)]
  return { x, y, w: Math.max(...across) - x, h: Math.max(...down) - y }
}
