/*
 * Draws steps as a flow of discs that hold the labels, with the longer texts beneath. One row is
 * tried first, and two only if that fails and there are more than four steps. Each try fixes the
 * size of the discs from the room, then shrinks the letters until labels and texts fit, and gives
 * undefined if they do not.
 */
import type { Step } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { StepLook } from '../../../../shared/slides/house/form-looks'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { limited, tallest, topIn, withGap } from '../pieces/geometry'
import { finished } from '../pieces/panels'
import { withStep } from '../pieces/shapes'
import { spaced, textAt } from '../pieces/text'
import { arrowBetween, boxAt, type Drawn, fillOf, inkOf, rowGap, wayDown } from './step-shapes'

/**
 * Letters below this size make a row count as not fitting.
 */
const least = 14

/** From a disc to the words under it. */
const below = 14

/** What each step is called stands in a disc, with thick arrows between them, and the rest below. Many stand in two rows. */
export function inDiscs(steps: Step[], room: Box, look: StepLook, context: LayoutContext): Drawn | undefined {
  return inRows(1, steps, room, look, context) ?? (steps.length > 4 ? inRows(2, steps, room, look, context) : undefined)
}

/**
 * Discs may be up to 1.2 times as high as the look has them, but not under 0.7 times. With a look
 * of 120 in a room 840 wide, six steps have a pitch of 140 and discs of 96; seven would get 76,
 * less than 84, and so go to two rows of at most four.
 */
function inRows(rows: number, steps: Step[], room: Box, look: StepLook, context: LayoutContext): Drawn | undefined {
  const { m, theme } = context
  const perRow = Math.ceil(steps.length / rows)
  const pitch = room.w / perRow
  const most = (room.h - (rows - 1) * rowGap) / rows
  // The 44 kept between discs leaves an arrow at least 32 long after its gap of 6 at either end.
  const h = Math.min(1.2 * look.h, pitch - 44, rows > 1 ? 0.62 * most : Infinity)
  if (h < 0.7 * look.h) return undefined
  // A label of one line may take 0.9 of the disc's height, but one of several lines only 0.62, as
  // a disc narrows above and below its middle. Texts may run to three lines.
  const [{ heads, texts }, fits] = shrinkToFloor(
    { from: limited(look.size, 16, 22), to: least, step: 0.5 },
    size => ({
      heads: steps.map(({ label }) =>
        m.words(label, 0.84 * h, { ...spaced(size, 1.2), bold: look.isBold, align: 'c' }),
      ),
      texts: steps.map(({ text }) => m.words(text, pitch - 16, { ...spaced(size, 1.3), align: 'c' })),
    }),
    tried =>
      holdWords([...tried.heads, ...tried.texts], m) &&
      tried.heads.every(head => head.h < (head.h < 1.5 * head.line ? 0.9 : 0.62) * h) &&
      tried.texts.every(text => text.h < 3.5 * text.line) &&
      h + withGap(below, { h: tallest(tried.texts) }) <= most,
  )
  if (!fits) return undefined
  const rowH = h + withGap(below, { h: tallest(texts) })
  const whole = rows * rowH + (rows - 1) * rowGap
  // A drawing stands near the middle of its page.
  const first = topIn(room, whole, 0.36)
  const shapes = heads.map((head, i) => {
    const [x, top] = [room.x + (i % perRow) * pitch, first + Math.floor(i / perRow) * (rowH + rowGap)]
    const [disc, middle, text] = [x + (pitch - h) / 2, top + h / 2, texts[i]]
    const fill = fillOf(look, i, steps.length)
    // The first step of a later row is reached by a path from under the middle of the last column
    // above to the top of its own disc.
    const [end, start] = [room.x + (perRow - 0.5) * pitch, x + pitch / 2]
    return withStep(
      i + 1,
      context,
      i % perRow > 0
        ? arrowBetween([disc - pitch + h + 6, middle], [disc - 6, middle], theme.accent, 2, theme)
        : i > 0 && wayDown([end, top - rowGap], [start, top], theme.arrow?.fill ?? theme.accent, 3),
      finished(boxAt({ x: disc, y: top, w: h, h }, look, fill), theme),
      textAt('Step', head, disc + 0.08 * h, middle - head.h / 2, inkOf(look, fill, theme)),
      text && textAt('Text', text, x + 8, top + h + below, theme.text),
    )
  })
  return [shapes, first + whole]
}
