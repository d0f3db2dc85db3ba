/*
 * Sets points under headings in columns and warns when the words do not fit. The columns are
 * measured before they are placed: `headedColumns` settles size, grid and height first, and hands
 * back a function that draws them at whatever top the caller then picks from that height. The
 * framework layout uses the same result to put its bands above and below.
 */
import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { headingOver } from '../pieces/fit'
import { tallest, topIn } from '../pieces/geometry'
import { fillGrid, levelled, type NamedWords } from '../pieces/grid'
import { bar, layers, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { bulletParas, spaced } from '../pieces/text'

const pad = 16
/** From a column's top to its heading. */
const aboveWords = 28

export const layoutComparison: Layout<'comparison'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 26, context)
  const { h, fits, at } = headedColumns(slide.columns, room, title, context)
  if (!fits) context.warn('too much text in the columns — fewer or shorter words')
  return { els: layers(title, at(topIn(room, h, 0.36))) }
}

/** Points below a heading each, side by side in boxes. */
export function headedColumns(
  columns: SlideOf<'comparison'>['columns'],
  room: Box,
  title: SlideElement[],
  context: LayoutContext,
) {
  const { m, theme } = context
  // A tick tells which one is better. Some have one already.
  const isTold = columns.some(column => !column.good)
  // A good column gets a tick only if some other column is not good, since a tick on every one
  // would tell nothing. The pattern needs a first character that is no tick, so an empty heading
  // stays empty. The no-break space keeps the tick on the line of the first word.
  const headingOf = ({ heading = '', good }: (typeof columns)[number]) =>
    good && isTold && /^[^✓✔✅☑]/u.test(heading) ? `✓\u00a0${heading}` : heading
  // The callback measures all columns at one size. What a box needs is 28 above the words, the
  // tallest column and 16 below: words 100 high need 144.
  const [{ measured, needed, most, ...grid }, fits] = fillGrid(
    { title, room, count: columns.length, perRow: columns.length, gap: { w: 24, h: 20 } },
    (size, width, perRow) => {
      const w = width - 2 * pad
      const headStyle = headingOver(size, columns.map(headingOf), w, context)
      const pointStyle = spaced(size, 1.36)
      const words = columns.map((column): NamedWords[] => [
        ['Heading', m.words(headingOf(column), w, headStyle), column.good ? theme.accent : theme.text],
        ['Points', m.text(bulletParas(column.points, theme.accent, Math.round(size * 0.6)), w, pointStyle), theme.text],
      ])
      const measured = levelled(words, perRow, 8)
      const texts = measured.flatMap(one => one.texts)
      return { measured, texts, needed: aboveWords + tallest(measured) + pad }
    },
    context,
  )
  // Boxes are no higher than their words need, and no higher than the grid allows.
  const h = Math.min(most, needed)
  return {
    h: grid.heightWith(h),
    fits,
    /** As they stand below the top of them all. */
    boxes: columns.map((_, i) => grid.boxAt(i, 0, h)),
    /** On a slide that builds, the first appears on click `step`. */
    at: (top: number, step = 1) =>
      columns.flatMap(({ good }, i) => {
        const box = grid.boxAt(i, top, h)
        return withStep(
          step + i,
          context,
          rect(box, theme.surface, { radius: 12, ...(good && { stroke: theme.accent, strokeW: 1.5 }) }),
          bar({ x: box.x + pad, y: box.y + pad, w: 24, h: 3 }, good ? theme.accent : theme.muted),
          measured[i]?.at(box, box.y + aboveWords),
        )
      }),
  }
}
