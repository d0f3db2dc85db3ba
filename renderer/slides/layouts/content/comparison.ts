import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fill } from '../pieces/fit'
import { columnsIn, tallest, topIn } from '../pieces/geometry'
import { bar, layers, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { bulletParas, heading, spaced, textAt, titleSize } from '../pieces/text'

const pad = 22
/** From a column's top to its points, without the heading itself. */
const aboveWords = 46

export const layoutComparison: Layout<'comparison'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 26, context)
  const { h, fits, at } = headedColumns(slide.columns, room, title, context)
  if (!fits) context.warn('too much text in the columns')
  return { els: layers(title, at(topIn(room, h, 0.36))) }
}

export interface HeadedColumns {
  h: number
  fits: boolean
  /** The middle of each. */
  middles: number[]
  /** On a slide that builds, the first appears on click `step`. */
  at(top: number, step?: number): SlideElement[]
}

/** Points below a heading each, side by side in boxes. */
export function headedColumns(
  columns: SlideOf<'comparison'>['columns'],
  room: Box,
  title: SlideElement[],
  context: LayoutContext,
): HeadedColumns {
  const { m, theme } = context
  const { w, left } = columnsIn(room, columns.length, 24)
  const inner = w - 2 * pad
  // A tick tells which one is better. Some have one already.
  const isTold = columns.some(column => !column.good)
  const headingOf = ({ heading = '', good }: (typeof columns)[number]) =>
    good && isTold && /^[^✓✔✅☑]/u.test(heading) ? `✓ ${heading}` : heading
  const [{ measured, headH, pointsH }, fits] = fill({
    sizes: { from: Math.min(22, context.contentFrame.size ?? 19, titleSize(title)), to: 12 },
    title,
    measure(size) {
      const headSize = size < 16 ? Math.min(17, size + 6) : Math.max(19, size + 1)
      const measured = columns.map(column => ({
        good: column.good,
        head: m.words(headingOf(column), inner, { ...heading, ...spaced(headSize, 1.36) }),
        points: m.text(bulletParas(column.points, theme.accent, Math.round(size * 0.6)), inner, spaced(size, 1.36)),
      }))
      const headH = Math.max(26, tallest(measured.map(({ head }) => head)))
      return { measured, headH, pointsH: tallest(measured.map(({ points }) => points)) }
    },
    heightOf: ({ headH, pointsH }) => aboveWords + headH + pointsH + pad,
    most: room.h,
  })
  const h = Math.min(room.h, aboveWords + headH + Math.max(pointsH, 60) + pad)
  return {
    h,
    fits,
    middles: columns.map((_, i) => left(i) + w / 2),
    at: (y, step = 1) =>
      measured.flatMap(({ good, head, points }, i) => {
        const x = left(i) + pad
        const outline = good && { stroke: theme.accent, strokeW: 1.5 }
        return withStep(
          step + i,
          context,
          rect({ x: left(i), y, w, h }, theme.surface, { radius: 12, ...outline }),
          bar({ x, y: y + pad, w: 24, h: 3 }, good ? theme.accent : theme.muted),
          textAt('Heading', { ...head, h: headH }, x, y + aboveWords - 12, good ? theme.accent : theme.text),
          textAt('Points', points, x, y + aboveWords + headH, theme.text),
        )
      }),
  }
}
