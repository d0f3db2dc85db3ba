import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fill, houseShare } from '../pieces/fit'
import { boxHeight, columnsIn, contentTop, isUpright, limited, tallest } from '../pieces/geometry'
import { panelAt } from '../pieces/panels'
import { bar, layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { bulletParas, heading, paragraph, spaced, subheadColor, textAt } from '../pieces/text'
import { largestWords, pointsApart, usualSize } from './open-columns'

export const layoutComparison: Layout<'comparison'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 26, context)
  const { h, isOpen, fits, at } = headedColumns(slide.columns, room, title, context)
  if (!fits) context.warn('too much text in the columns')
  // Words on the page itself begin where all others of the house do, however few they are.
  const top =
    context.frame && isOpen && !isUpright(room) ? room.y : contentTop(room, h, context, isOpen ? 0.2 : undefined)
  return { els: layers(title, at(top)) }
}

export interface HeadedColumns {
  h: number
  /** They stand on the page itself. */
  isOpen: boolean
  fits: boolean
  /** Of their points. */
  size: number
  /** The middle of each that is in the first row. */
  middles: number[]
  /** On a slide that builds, the first appears on click `step`. */
  at(top: number, step?: number): SlideElement[]
}

/** Points below a heading each, side by side in the boxes of the house. */
export function headedColumns(
  columns: SlideOf<'comparison'>['columns'],
  room: Box,
  title: SlideElement[],
  context: LayoutContext,
): HeadedColumns {
  const { m, frame, theme } = context
  // In low boxes, words stand nearer to their edges.
  const [pad, gap] = theme.isOpen ? [0, 40] : [Math.round(limited(0.1 * room.h, 12, 22)), 24]
  // From a column's top to its points, without the heading itself. On a template, no dash is over it.
  const aboveWords = frame ? pad + 12 : 46
  // On a company's page, a single text is no list.
  const areTexts = !!frame && columns.every(({ points }) => points.length === 1)
  const rows = isUpright(room) ? columns.length : 1
  const { w, left } = columnsIn(room, columns.length / rows, gap)
  const most = (room.h - (rows - 1) * gap) / rows
  const inner = w - 2 * pad
  const [{ measured, headH, pointsH }, fits] = fill({
    sizes: { from: context.frame ? Math.max(18, Math.round(usualSize(context))) : 19, to: 12 },
    title,
    measure(size) {
      const measured = columns.map(column => ({
        good: column.good,
        head: m.words(headingOf(column, columns), inner, {
          ...heading,
          ...spaced(size < 16 ? Math.min(17, size + 6) : Math.max(19, size + 1), 1.36),
        }),
        points: m.text(
          areTexts
            ? column.points.map(point => paragraph(point, theme.accent))
            : bulletParas(column.points, theme.accent, Math.round(size * pointsApart)),
          inner,
          spaced(size, 1.36),
        ),
      }))
      const headH = Math.max(26, tallest(measured.map(({ head }) => head)))
      return { measured, headH, pointsH: tallest(measured.map(({ points }) => points)) }
    },
    heightOf: ({ headH, pointsH }) => aboveWords + headH + pointsH + pad,
    most,
    isInTemplate: !!context.frame,
    mostSize: largestWords(context),
    ...(context.frame && theme.isOpen && { house: usualSize(context), share: houseShare }),
  })

  const needed = Math.min(most, aboveWords + headH + Math.max(pointsH, 60) + pad)
  const h = frame && !theme.isOpen ? boxHeight(needed, most) : needed
  const columnAt = (top: number, step: number, i: number, { good, head, points }: (typeof measured)[number]) => {
    const [column, y] = rows > 1 ? [left(0), top + i * (h + gap)] : [left(i), top]
    const x = column + pad
    const color = frame ? subheadColor(theme) : good ? theme.accent : theme.text
    return withStep(
      step + i,
      context,
      panelAt({ x: column, y, w, h }, theme, frame ? 0 : 12, good && { stroke: theme.accent, strokeW: 1.5 }),
      !frame && bar({ x, y: y + pad, w: 24, h: 3 }, good ? theme.accent : theme.muted),
      textAt('Heading', { ...head, h: headH }, x, y + aboveWords - 12, color),
      textAt(areTexts ? 'Card Text' : 'Points', points, x, y + aboveWords + headH, theme.text),
    )
  }
  return {
    h: rows * h + (rows - 1) * gap,
    isOpen: !!theme.isOpen,
    fits,
    size: measured[0]?.points.size ?? 0,
    middles: columns.slice(0, Math.ceil(columns.length / rows)).map((_, i) => left(i) + w / 2),
    at: (top, step = 1) => measured.flatMap((column, i) => columnAt(top, step, i, column)),
  }
}

/** A tick tells which one is better. Some have one already. */
export function headingOf(
  { heading = '', good }: { heading?: string; good?: boolean },
  columns: { good?: boolean }[],
): string {
  const isTold = !!good && columns.some(column => !column.good)
  return isTold && /^[^✓✔✅☑]/u.test(heading) ? `✓ ${heading}` : heading
}
