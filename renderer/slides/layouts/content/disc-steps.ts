import type { Step } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { StepLook } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { limited, tallest, topIn, withGap } from '../pieces/geometry'
import { finished } from '../pieces/panels'
import { withStep } from '../pieces/shapes'
import { spaced, textAt } from '../pieces/text'
import { arrowBetween, boxAt, type Drawn, fillOf, inkOf } from './step-shapes'

const least = 14

/** What each step is called stands in a disc, with thick arrows between them, and the rest below. */
export function inDiscs(steps: Step[], room: Box, look: StepLook, context: LayoutContext): Drawn | undefined {
  const { m, theme } = context
  const pitch = room.w / steps.length
  const h = Math.min(1.2 * look.h, pitch - 44)
  if (h < 0.7 * look.h) return undefined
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
      h + withGap(16, { h: tallest(tried.texts) }) <= room.h,
  )
  if (!fits) return undefined
  const whole = h + withGap(16, { h: tallest(texts) })
  // A drawing stands near the middle of its page.
  const top = topIn(room, whole, 0.36)
  const shapes = heads.map((head, i) => {
    const [x, fill, text] = [room.x + i * pitch, fillOf(look, i, steps.length), texts[i]]
    const [disc, middle] = [x + (pitch - h) / 2, top + h / 2]
    return withStep(
      i + 1,
      context,
      i > 0 && arrowBetween([disc - pitch + h + 6, middle], [disc - 6, middle], theme.accent, 2, theme),
      finished(boxAt({ x: disc, y: top, w: h, h }, look, fill), theme),
      textAt('Step', head, disc + 0.08 * h, middle - head.h / 2, inkOf(look, fill, theme)),
      text && textAt('Text', text, x + 8, top + h + 16, theme.text),
    )
  })
  return [shapes, top + whole]
}
