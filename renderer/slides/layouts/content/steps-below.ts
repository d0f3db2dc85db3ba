// Steps below each other, each as wide as the page, with its text beside what it is called.
import type { Step } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { holdWords, reserve, shrinkToFloor } from '../pieces/fit'
import { boxHeight, contentTop, tallest } from '../pieces/geometry'
import { panelAt } from '../pieces/panels'
import { arrow, type Layer, withStep } from '../pieces/shapes'
import { heading, plain, spaced, textAt } from '../pieces/text'
import { nameSize } from './open-columns'
import { leastSize, type Tried } from './step-shapes'

/** For the arrows between them. */
const gap = 24
/**
 * Free at the left and right edge of a box; one and a half of it parts a name from its text, which
 * makes the 3.5 in the width of the texts.
 */
const inset = 20

/**
 * What one look of these steps has different from another. Positions stay with `stepsBelow`, which
 * hands over each box finished.
 */
interface StepPaint {
  boxAt(box: Box): Layer
  head: string
  text: string
  arrow: string
}

/**
 * Returns undefined if the words don't fit even at the floor, so that the caller can take another
 * form. Otherwise it gives the boxes, the height at which the last one ends and the size of the
 * names.
 */
export function stepsBelow(steps: Step[], room: Box, paint: StepPaint, context: LayoutContext): Tried | undefined {
  const { m } = context
  const count = steps.length
  // With 440 of room, four steps and three gaps of 24 between them, each step may take 92.
  const most = (room.h - (count - 1) * gap) / count
  const measure = (size: number) => {
    const style = { ...heading, ...spaced(size, 1.25) }
    const names = m.width(
      steps.flatMap(({ label }) => plain(label)),
      style,
    )
    // Names take the width of the longest with some in reserve, but no more than 40% of the room;
    // beyond that they wrap.
    const headW = Math.min(0.4 * room.w, names / reserve + 2)
    const textW = room.w - headW - 3.5 * inset
    const heads = steps.map(({ label }) => m.words(label, headW, style))
    // Texts are two smaller than the names but stop at 12: names of 20 go with 18, names of 13
    // with 12.
    const texts = steps.map(({ text }) => m.words(text, textW, spaced(Math.max(leastSize, size - 2), 1.3)))
    return { headW, heads, texts, needed: tallest([...heads, ...texts]) + 16 }
  }
  const [{ headW, heads, texts, needed }, fits] = shrinkToFloor(
    { from: Math.min(24, nameSize(context)), to: leastSize, step: 0.5 },
    measure,
    tried => tried.needed <= most && holdWords([...tried.heads, ...tried.texts], m),
  )
  if (!fits) return undefined
  const h = boxHeight(needed, most)
  const whole = count * h + (count - 1) * gap
  const first = contentTop(room, whole, context)
  const boxes = heads.map((head, i) => {
    const [y, text] = [first + i * (h + gap), texts[i]]
    // The arrows run down the middle of the names' column, not of the whole box.
    const x = room.x + inset + headW / 2
    const middle = (block: { h: number }) => y + (h - block.h) / 2
    return withStep(
      i + 1,
      context,
      i > 0 && arrow([x, y - gap + 3], [x, y - 3], paint.arrow, 2),
      paint.boxAt({ ...room, y, h }),
      textAt('Step', head, room.x + inset, middle(head), paint.head),
      text && textAt('Text', text, room.x + headW + 2.5 * inset, middle(text), paint.text),
    )
  })
  return [boxes, first + whole, heads[0]?.size ?? 0]
}

export function inPanelsBelow(steps: Step[], room: Box, context: LayoutContext): Tried | undefined {
  const { theme } = context
  const paint: StepPaint = {
    boxAt: box => panelAt(box, theme, 12),
    head: theme.accent,
    text: theme.text,
    arrow: theme.accent,
  }
  return stepsBelow(steps, room, paint, context)
}
