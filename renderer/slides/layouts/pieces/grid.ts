import type { Box, Size, SlideElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { type Fitted, fill, orLarger, type WordsSet } from './fit'
import { columnsIn, sum, tallest, withGap } from './geometry'
import { type TextBlock, textAt } from './text'

interface GridPlan {
  title: SlideElement[]
  room: Box
  count: number
  /** The most. */
  perRow: number
  gap: Size
}

/** Boxes of one size. */
interface Grid {
  /** The height that there is for each. */
  most: number
  heightWith(h: number): number
  boxAt(i: number, top: number, h: number): Box
}

export type NamedWords = [name: string, words: TextBlock, color: string]

/** What is written in boxes: in a row of them, all first texts begin on one line, and so do the second. */
export function levelled(boxes: NamedWords[][], perRow: number, gap: number) {
  return boxes.map((box, i) => {
    const row = boxes.slice(i - (i % perRow), i - (i % perRow) + perRow)
    const heights = box.map((_, k) => withGap(gap, { h: tallest(row.flatMap(one => one[k]?.[1] ?? [])) }))
    const topOf = (k: number) => sum(heights.slice(0, k))
    return {
      h: sum(heights) - gap,
      texts: box.map(([, words]) => words),
      at: ({ x, w }: Box, y: number) =>
        box.map(([name, words, color], k) => textAt(name, words, x + (w - words.w) / 2, y + topOf(k), color)),
    }
  })
}

/** Fewer stand in a row where that makes their letters larger. */
export function fillGrid<Words extends WordsSet>(
  plan: GridPlan,
  measure: (size: number, w: number, perRow: number, most: number) => Words,
  context: LayoutContext,
): Fitted<Words & Grid> {
  const { title, room, count, gap } = plan
  const rows = Math.ceil(count / plan.perRow)
  const perRow = Math.ceil(count / rows)
  const { w, left } = columnsIn(room, perRow, gap.w)
  const most = (room.h - (rows - 1) * gap.h) / rows
  const grid: Grid = {
    most,
    heightWith: h => rows * (h + gap.h) - gap.h,
    boxAt(i, top, h) {
      const row = Math.floor(i / perRow)
      const missing = Math.max(0, (row + 1) * perRow - count)
      return { x: left((i % perRow) + missing / 2), y: top + row * (h + gap.h), w, h }
    },
  }
  const [words, ...fitted] = fill(title, most, size => measure(size, w, perRow, most), context)
  const filled: Fitted<Words & Grid> = [{ ...words, ...grid }, ...fitted]
  return perRow > 2 ? orLarger(filled, () => fillGrid({ ...plan, perRow: perRow - 1 }, measure, context)) : filled
}
