// Key figures as a company's people draw them: each number in a disc or a box, and what it counts below.
import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { FigureLook } from '../../../../shared/slides/house/form-looks'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { columnsIn, contentTop, isUpright, limited, tallest, withGap } from '../pieces/geometry'
import { finished } from '../pieces/panels'
import { onPlate } from '../pieces/plates'
import { type Layer, rect, withStep } from '../pieces/shapes'
import { plain, spaced, textAt } from '../pieces/text'
import { usualSize } from './open-columns'

/**
 * The smallest size for a number in its shape; if the widest does not fit at this size, there are
 * no figures of this kind.
 */
const least = 24

/** None where a number would be small in its shape. */
export function houseFigures(
  metrics: SlideOf<'metrics'>['metrics'],
  room: Box,
  look: FigureLook,
  context: LayoutContext,
): [shapes: Layer, bottom: number] | undefined {
  const { m } = context
  // A single figure, or a room that is upright, is not drawn in this way.
  if (metrics.length < 2 || isUpright(room)) return undefined
  const isRound = look.shape === 'ellipse'
  const { w, left } = columnsIn(room, metrics.length, 28)
  // Labels and notes shrink together until they hold in their columns and take less than 0.45 of
  // the room's height, which leaves the rest for the shapes.
  const [words, fits] = shrinkToFloor(
    { from: limited(Math.max(look.label.size, usualSize(context)), 16, 24), to: 14, step: 0.5 },
    size => {
      const labels = metrics.map(({ label }) =>
        m.words(label, w, { ...spaced(size, 1.35), bold: look.label.isBold, align: 'c' }),
      )
      const notes = metrics.map(({ note }) => m.words(note, w, { ...spaced(size - 2, 1.4), align: 'c' }))
      return { labels, notes, h: tallest(labels) + withGap(6, { h: tallest(notes) }) }
    },
    ({ labels, notes, h }) => holdWords([...labels, ...notes], m) && h < 0.45 * room.h,
  )
  // Few figures fill their page, as a company's people make them where they have no more to say.
  const usual = limited(0.6 * room.h - words.h - 16, look.h, 1.5 * look.h)
  // With words 60 high in a room of 360, shapes could be 140 high; a look of 100 allows that, as
  // it may grow to 150. A disc is also held to the width of its column, so in one of 120 it is
  // 120.
  const h = Math.min(usual, room.h - words.h - 16, isRound ? w : Infinity)
  // A disc is as wide as it is high, while a box takes the full width of its column.
  const shapeW = Math.min(w, isRound ? h : Math.max(look.w, w))
  const values = metrics.flatMap(({ value }) => plain(value, 'c'))
  // The number grows with its shape but never shrinks below the look's size at the start: 40 in a
  // shape 1.4 times as high begins at 56. All values are measured together, so that the widest
  // sets one size for the row.
  const [style, isLarge] = shrinkToFloor(
    { from: Math.min(look.size * Math.max(1, h / look.h), 0.6 * h), to: least, step: 1 },
    size => ({ ...spaced(size, 1.2), font: look.font, bold: look.isBold }),
    // A disc is narrower where its number stands than in its middle.
    tried => m.width(values, tried) <= (isRound ? 0.8 : 0.86) * shapeW,
  )
  // Shapes under half the height of the look are refused too, as are words that did not fit.
  if (!fits || !isLarge || h < 0.5 * look.h) return undefined
  const whole = h + 16 + words.h
  const top = contentTop(room, whole, context, 0.3)
  const shapes = metrics.map(({ value }, i) => {
    const [label, note] = [words.labels[i], words.notes[i]]
    const box = { x: left(i) + (w - shapeW) / 2, y: top, w: shapeW, h }
    // Colours repeat when there are more figures than fills: with three fills, the fourth figure
    // has the first one again. Where the look gives no ink, the number takes the theme's text
    // colour.
    const [fill, ink = context.theme.text] = [look.fills[i % look.fills.length], look.ink[i % look.ink.length]]
    const paint = { fill, stroke: look.stroke, strokeW: look.strokeW }
    // Corners scale with the height, so a radius of 10 becomes 14 on a box 1.4 times as high.
    const shape = isRound
      ? { t: 'ellipse' as const, ...box, ...paint }
      : rect(box, fill, { ...paint, radius: look.radius && (look.radius * h) / look.h })
    const number = m.text(plain(value, 'c'), shapeW, style)
    return withStep(
      i + 1,
      context,
      finished(shape, context.theme),
      textAt(onPlate, number, box.x, top + (h - number.h) / 2, ink),
      label && textAt('Label', label, left(i), top + h + 16, context.theme.text),
      note && textAt('Note', note, left(i), top + h + 22 + tallest(words.labels), context.theme.muted),
    )
  })
  // The bottom is reckoned with the tallest label and note, so what follows clears every column.
  return [shapes, top + whole]
}
