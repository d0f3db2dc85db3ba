/*
 * Places a house's strings and holes on a board of another size and returns them with it in
 * drawing order, or the board alone.
 */
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Hanger } from '../../../../shared/slides/house/chart-look'
import { overlapOf, rightOf } from './geometry'
import { type Layer, layers, line } from './shapes'

/** The board as the house hangs its own, unless what stands above it is in the way. */
export function hung(board: Layer, box: Box, hangers: Hanger[] | undefined, others: SlideElement[]): SlideElement[] {
  // Insets count from the nearer side, so they hold for any width, while `from` stays a height on
  // the page.
  const placed = hangers?.map(one => ({ ...one, x: one.isAtRight ? rightOf(box) - one.inset : box.x + one.inset }))
  // One blocked string is enough to drop them all. So is a board that starts 4 or less below
  // `from`, as hardly any string would show. Lines and paths don't block.
  const isFree = placed?.every(({ x, from }) => {
    const path = { x: x - 1, y: from, w: 2, h: box.y - from }
    return path.h > 4 && !others.some(one => one.t !== 'line' && one.t !== 'path' && overlapOf(one, path).h > 4)
  })
  if (!placed || !isFree) return layers(board)
  // The strings end 2 inside the board, which is drawn over their ends, so no gap shows.
  const strings = placed.map(({ x, from, color, width }) => line([x, from], [x, box.y + 2], color, width))
  const holes = placed.map(
    ({ x, hole }): Layer =>
      hole && {
        ...{ t: 'ellipse', x: x - hole.size / 2, y: box.y + hole.down - hole.size / 2, w: hole.size, h: hole.size },
        fill: hole.fill,
      },
  )
  return layers(strings, board, holes)
}
