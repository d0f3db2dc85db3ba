// Some houses hang their boards from a bar: on strings, with a hole at the end of each.
import type { Box } from '../../../../shared/slides/elements'
import type { Hanger } from '../../../../shared/slides/house/chart-look'
import { bottomOf, middleAcross, middleDown, rightOf } from '../../layouts/pieces/geometry'
import type { DrawnShape } from './drawn-shapes'

const widestString = 3
const largestHole = 16

/** What this board hangs on, if it has a string near each of its sides. */
export function hangersOf(board: Box, shapes: DrawnShape[]): Hanger[] | undefined {
  const found = shapes.flatMap((string): Hanger | [] => {
    const color = string.w < 1 ? string.stroke : string.fill
    const x = middleAcross(string)
    const end = bottomOf(string)
    const isHolding = string.y < board.y - 4 && end > board.y + 1 && end < board.y + 0.3 * board.h
    const isUpright = string.w <= widestString && string.h > 8 && !string.words && !string.isArrow
    if (!color || !isUpright || !isHolding || x < board.x || x > rightOf(board)) return []
    const hole = shapes.find(
      one =>
        one.shape === 'ellipse' &&
        !!one.fill &&
        Math.max(one.w, one.h) <= largestHole &&
        Math.abs(middleAcross(one) - x) < widestString &&
        Math.abs(middleDown(one) - end) < largestHole,
    )
    const isAtRight = x > middleAcross(board)
    return {
      isAtRight,
      inset: isAtRight ? rightOf(board) - x : x - board.x,
      from: string.y,
      color,
      width: string.w < 1 ? (string.strokeW ?? 1) : string.w,
      hole: hole?.fill ? { fill: hole.fill, size: hole.w, down: middleDown(hole) - board.y } : undefined,
    }
  })
  return found.length === 2 && found.some(({ isAtRight }) => isAtRight) && found.some(({ isAtRight }) => !isAtRight)
    ? found
    : undefined
}
