import type { Box } from './elements'

export const leastBars = 3

/** Upright boxes that stand on one line, or lying ones that begin at one: the longest row of them. */
export function barsAmong<Shape extends Box>(boxes: Shape[], slack = 0): Shape[] {
  const upright = boxes.map(shape => ({ shape, at: shape.x, width: shape.w, length: shape.h, base: shape.y + shape.h }))
  const lying = boxes.map(shape => ({ shape, at: shape.y, width: shape.h, length: shape.w, base: shape.x }))
  const rows = [upright, lying].flatMap(all => {
    const rowOf = ({ base, width }: Bar) =>
      all.filter(other => Math.abs(other.base - base) <= slack && Math.abs(other.width - width) < 3)
    return all.map(rowOf).filter(row => isChart(row, all))
  })
  const [longest = []] = rows.toSorted((one, other) => other.length - one.length)
  return longest.map(({ shape }) => shape)
}

interface Bar {
  at: number
  width: number
  length: number
  base: number
}

/** Windows and cells are all equally long, and what has others on it is a pile, or the shadow of a box. */
function isChart(row: Bar[], all: Bar[]): boolean {
  const isOver = (bar: Bar) => (other: Bar) =>
    other !== bar && Math.abs(other.width - bar.width) < 3 && Math.abs(other.at - bar.at) < 0.5 * bar.width
  const lengths = new Set(row.map(({ length }) => Math.round(length)))
  return lengths.size >= leastBars && row.every(bar => !all.some(isOver(bar)))
}
