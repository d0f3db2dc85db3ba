// Steps whose numbers stand in a company's shapes, often on a line, with the words of each below.
import type { Step } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { CountedLook, StepLook } from '../../../../shared/slides/house/form-looks'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { boxHeight, columnsIn, contentTop, limited, tallest, withGap } from '../pieces/geometry'
import { inkOn, insetOf, outlineBelow, panelAt, withoutEdge } from '../pieces/panels'
import { countedAs, onPlate } from '../pieces/plates'
import { slantedShape } from '../pieces/ready-made'
import { line, withStep } from '../pieces/shapes'
import { plain, spaced, subheadColor, subheadStyle, textAt } from '../pieces/text'
import { areShortOnesWhole, boxAt, fillOf, finishedStep, inkOf, leastSize, paintOf, type Tried } from './step-shapes'

/**
 * Draws each step as a counted mark with its label and text below, on a card if the look has cards
 * and the theme is not open. Sizes come first: the mark from the look and the room, then the
 * largest letters that still fit under it. Gives the shapes, their bottom and the size of the
 * labels, or undefined where even the least size does not fit.
 */
export function countedSteps(
  steps: Step[],
  room: Box,
  largest: number,
  look: StepLook,
  { w: usualW, isCentred, one, font, rail }: CountedLook,
  context: LayoutContext,
): Tried | undefined {
  const { m, theme } = context
  const count = steps.length
  const { w, left } = columnsIn(room, count, 20)
  const isOnCards = !!look.hasCards && !theme.isOpen
  const inset = isOnCards ? insetOf(theme, 16) : 0
  const inner = w - 2 * inset
  const align = isCentred && !isOnCards ? ('c' as const) : undefined
  // A mark is at least 32 high and at most a quarter of the room: in a room 360 high, a look of
  // 120 comes down to 90.
  const markH = limited(look.h, 32, 0.25 * room.h)
  // Marks with a tip fill their column. Others keep the proportions of the look as their height
  // changes, but never outgrow the column.
  const markW = look.tip > 0 ? w : Math.min(w, (usualW * markH) / look.h)
  const [between, pad] = [isOnCards ? 20 : 14, isOnCards ? 18 : 0]
  const measure = (size: number) => {
    const heads = steps.map(({ label }) =>
      m.words(label, inner, { ...subheadStyle(theme), ...spaced(size, 1.3), align }),
    )
    // Texts are two sizes smaller than labels, though not below the least size: labels of 18 go
    // with texts of 16 if that is allowed.
    const texts = steps.map(({ text }) =>
      m.words(text, inner, { ...spaced(Math.max(leastSize, size - 2), 1.4), stress: theme.accent, align }),
    )
    return { heads, texts, wordsH: tallest(heads) + withGap(6, { h: tallest(texts) }) }
  }
  const [{ heads, texts, wordsH }, fits] = shrinkToFloor(
    { from: limited(largest, 16, 22), to: leastSize, step: 0.5 },
    measure,
    tried =>
      areShortOnesWhole(tried.heads) &&
      holdWords([...tried.heads, ...tried.texts], m) &&
      markH + between + tried.wordsH + 2 * pad <= room.h,
  )
  if (!fits) return undefined
  const needed = wordsH + 2 * pad
  // The card may grow beyond what its words need, within what the mark and the gap leave of the
  // room. Without cards the words take just their own height.
  const cardH = isOnCards ? boxHeight(needed, room.h - markH - between) : needed
  const whole = markH + between + cardH
  const top = contentTop(room, whole, context)
  // On a card the mark is inset like the words, unless it is too wide for that: in a column of 200
  // with an inset of 16, a mark of 190 starts at 10, so that it ends with the column.
  const markAt = (i: number): Box => ({
    x: left(i) + (isCentred ? (w - markW) / 2 : isOnCards ? Math.min(inset, w - markW) : 0),
    y: top,
    w: markW,
    h: markH,
  })
  const drawn = heads.map((head, i) => {
    const [box, fill, text] = [markAt(i), fillOf(look, i, count), texts[i]]
    // The number takes at most half the height of its mark: in one 60 high, a look of 40 gives 30,
    // and a look without a size gives 27.
    const size = Math.min(look.size || 0.45 * markH, 0.5 * markH)
    const number = m.text(plain(countedAs(i, { one }), 'c'), markW, { ...spaced(size, 1.2), font, bold: look.isBold })
    const y = top + markH + between
    const ink = inkOn(0, theme)
    return withStep(
      i + 1,
      context,
      finishedStep(markIn(box, look, fill, i), look, theme),
      textAt(onPlate, number, box.x, top + (markH - number.h) / 2, inkOf(look, fill, theme)),
      isOnCards && panelAt({ x: left(i), y, w, h: cardH }, 0, withoutEdge(theme), 12, outlineBelow(fill, look)),
      textAt('Step', head, left(i) + inset, y + pad, isOnCards ? ink.head : subheadColor(theme)),
      text && textAt('Text', text, left(i) + inset, y + pad + tallest(heads) + 6, isOnCards ? ink.text : theme.text),
    )
  })
  // The rail joins the middles of the first and last marks. It belongs to no step, so it is not
  // tied to a click, and it comes before the steps in the result to lie behind their marks.
  const middle = top + markH / 2
  const [first, last] = [markAt(0), markAt(count - 1)]
  const axis = rail && {
    ...line([first.x + markW / 2, middle], [last.x + markW / 2, middle], rail.color, rail.w),
    dash: rail.dash,
  }
  return [[axis, drawn], top + whole, heads[0]?.size ?? 0]
}

/**
 * Without a tip the mark is the plain box of the look. Otherwise the depth of the point follows
 * the height: a tip of 0.4 on a mark 60 high is 24 deep. A flat start changes the first mark
 * alone.
 */
function markIn(box: Box, look: StepLook, fill: string | undefined, i: number): SlideElement {
  if (look.tip === 0) return boxAt(box, look, fill)
  const shape = (i === 0 && look.hasFlatStart) || look.shape === 'homePlate' ? 'homePlate' : 'chevron'
  return { ...slantedShape(shape, box, look.tip * box.h), ...paintOf(look, fill), name: 'Step' }
}
