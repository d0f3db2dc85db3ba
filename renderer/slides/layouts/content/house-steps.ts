// Steps as a company's people draw them on their own slides.
import type { Step } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { StepLook } from '../../../../shared/slides/house/form-looks'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { boxHeight, columnsIn, contentTop, isUpright, limited, tallest, withGap } from '../pieces/geometry'
import { leastBeside } from '../pieces/long-lines'
import { inkOn, outlineBelow, panelAt, withoutEdge } from '../pieces/panels'
import { slantedShape } from '../pieces/ready-made'
import { withStep } from '../pieces/shapes'
import { upToTitle } from '../pieces/slide-title'
import { spaced, type TextBlock, textAt, titleSize } from '../pieces/text'
import { countedSteps } from './counted-steps'
import { nameSize, usualSize } from './open-columns'
import {
  areMereBoxes,
  areShortOnesWhole,
  arrowBetween,
  boxAt,
  type Drawn,
  fillOf,
  finishedStep,
  inkOf,
  leastSize,
  paintOf,
  rowGap,
  type Tried,
  wayDown,
} from './step-shapes'
import { inPanelsBelow, stepsBelow } from './steps-below'

/** None where these words don't go into the company's shapes. */
export function houseSteps(steps: Step[], room: Box, title: SlideElement[], context: LayoutContext): Drawn | undefined {
  const { steps: look } = context.theme
  // Undefined leaves the steps to another layout: that goes for a theme without a look for steps,
  // for fewer than two steps and for an upright room.
  if (!look || steps.length < 2 || isUpright(room)) return undefined
  const largest = titleSize(title)
  const { counted } = look
  // As many per row as there are steps means a single row. A counted look has no second row: asked
  // for fewer per row, it puts its steps into panels below each other instead.
  const tryIn = (perRow: number, room: Box) => {
    if (counted)
      return perRow < steps.length
        ? inPanelsBelow(steps, room, context)
        : countedSteps(steps, room, largest, look, counted, context)
    return look.tip > 0
      ? inArrows(steps, perRow, room, look, context)
      : inBoxes(steps, perRow, room, largest, look, context)
  }
  // Only the attempt with fewer per row gets the higher room that `upToTitle` returns; the single
  // row is tried in the room as it came.
  return inBestRows(steps.length, room, upToTitle(room, title, context), tryIn, areMereBoxes(look), context)
}

/**
 * Steps that would be small beside each other on the bare page of a company: framed, and in two rows, where arrows between
 * mere words would lead from nowhere to nowhere.
 */
export function inPlainBoxes(
  steps: Step[],
  room: Box,
  title: SlideElement[],
  context: LayoutContext,
): Drawn | undefined {
  // Four steps make two rows of two, five make three and two, and six make two rows of three.
  if (steps.length < 4 || steps.length > 6) return undefined
  const { accent, text } = context.theme
  const look: StepLook = {
    shape: 'box',
    fills: [],
    stroke: accent,
    strokeW: 1.5,
    h: Infinity,
    tip: 0,
    gap: 0,
    ink: text,
    isBold: true,
    align: 'c',
    size: 0,
  }
  const perRow = Math.ceil(steps.length / 2)
  // Steps that don't fit leave `bottom` undefined. Names below 16 are turned down as well, even
  // where the boxes would fit.
  const [boxes, bottom, size = 0] =
    inBoxes(steps, perRow, upToTitle(room, title, context), titleSize(title), look, context) ?? []
  return bottom === undefined || size < 16 ? undefined : [boxes, bottom]
}

/** `size`: of the names of steps, none for steps that don't fit. */
export const areSmall = (size = 0, context: LayoutContext) => size < 0.85 * leastBeside(usualSize(context)) + 2

/** Steps in a single row may leave the foot of the page bare. */
export const isLow = (bottom: number, { y, h }: Box) => bottom - y < 0.7 * h

/**
 * Steps whose names would be smaller in one row than a house writes stand in two, where they are clearly larger. So do boxes
 * that would leave much of the page bare.
 */
export function inBestRows(
  count: number,
  room: Box,
  higher: Box,
  tryIn: (perRow: number, room: Box) => Tried | undefined,
  areBoxes: boolean,
  context: LayoutContext,
): Drawn | undefined {
  const row = tryIn(count, room)
  // Only boxes count as leaving the page bare: in a room 380 high, a row of them that ends less
  // than 266 below its top does.
  const isBare = !!row && areBoxes && isLow(row[1], room)
  // A single row that didn't fit has no size, which `areSmall` takes as 0. Up to three steps are
  // never split, so for them a row that fails means undefined.
  const rows = count > 3 && (isBare || areSmall(row?.[2], context)) ? tryIn(Math.ceil(count / 2), higher) : undefined
  const size = row?.[2] ?? 0
  // Names of 14 in one row give way to 22 in two, but not to 15, as 1.1 × 14 = 15.4. If the single
  // row is bare, equally large names are enough, provided that the rows reach further down.
  // Without a single row, its size is 0 and rows that fit win.
  const areBetter = !!rows && (rows[2] >= 1.1 * size || (isBare && rows[2] >= size && rows[1] > row[1]))
  const [shapes, bottom] = (areBetter ? rows : row) ?? []
  return bottom === undefined ? undefined : [shapes, bottom]
}

/** An odd step would leave a hole in the second of two rows: better `below` each other, if that costs the words little. */
export function withoutHole(
  steps: Step[],
  perRow: number,
  rows: Tried | undefined,
  below: () => Tried | undefined,
): Tried | undefined {
  // Five steps at three per row leave two in the second row, so there is a hole; six leave none. A
  // single row never has one, since `perRow` then equals the count.
  const isHoled = perRow < steps.length && steps.length % perRow > 0
  // The list is measured only for a hole, as its result would be dropped otherwise.
  const long = isHoled ? below() : undefined
  // Where the rows didn't fit, the list is compared with 0 and wins if it fits at all.
  return long && long[2] >= 0.9 * (rows?.[2] ?? 0) ? long : rows
}

/** What each step is called stands in its arrow, and the rest below. */
function inArrows(steps: Step[], perRow: number, room: Box, look: StepLook, context: LayoutContext): Tried | undefined {
  const { m, theme } = context
  const count = steps.length
  const rows = Math.ceil(count / perRow)
  // The 32 between rows has to match the step from row to row in `top` below, or the rows would
  // end elsewhere than the height checked here.
  const heightWith = (h: number) => rows * h + (rows - 1) * 32
  const isOnCards = !!look.hasCards && !theme.isOpen && steps.some(({ text }) => text?.trim())
  const [between, pad] = isOnCards ? [14, 14] : [16, 0]
  const measure = (size: number) => {
    const usual = limited(look.h, 2.6 * size, 4.5 * size)
    // Each arrow reaches into the next by its tip, less the gap, so the arrows together are wider
    // than the room. With 880 for four arrows, a tip of 20 and a gap of 4, each is (880 + 3 × 16)
    // / 4 = 232 wide at a pitch of 216, and 3 × 216 + 232 = 880.
    const widthWith = (tip: number) => (room.w + (perRow - 1) * (tip - look.gap * usual)) / perRow
    // A tip takes at most a fifth of the width an arrow would have without one, so that narrow
    // arrows keep room for their names.
    const tip = Math.min(look.tip * usual, 0.2 * widthWith(0))
    const [w, pitch] = [widthWith(tip), widthWith(tip) - tip + look.gap * usual]
    // Names keep clear of the notch on the left and the tip on the right, with 4 to spare on
    // either side. The drawing below uses the same margins, so change both together.
    const heads = steps.map(({ label }) =>
      m.words(label, w - 2 * tip - 8, { ...spaced(size, 1.2), bold: look.isBold, align: 'c' }),
    )
    const align = look.isCentredBelow && !isOnCards ? ('c' as const) : undefined
    const style = { ...spaced(Math.max(leastSize, size - 1), 1.35), stress: theme.accent, align }
    const inset = isOnCards ? limited(0.06 * pitch, 8, 12) : 12
    const texts = steps.map(({ text }) => m.words(text, pitch - (isOnCards ? 16 : 0) - 2 * inset, style))
    return { heads, texts, tip, w, pitch, inset, h: Math.max(usual, tallest(heads) + 16) }
  }
  // One size is sought for all arrows, so the longest name decides. Names may take two lines at
  // most, and all rows together with the words below them have to fit the room.
  const [{ heads, texts: small, tip, w, pitch, inset, h }, fits] = shrinkToFloor(
    { from: limited(look.size || 20, 16, 20), to: leastSize, step: 0.5 },
    measure,
    tried =>
      holdWords([...tried.heads, ...tried.texts], m) &&
      areShortOnesWhole(tried.heads) &&
      tried.heads.every(head => head.h < 2.5 * head.line) &&
      heightWith(tried.h + withGap(between + 2 * pad, { h: tallest(tried.texts) })) <= room.h,
  )
  if (!fits) return undefined
  const cardW = pitch - 16
  const most = room.h - h - between
  // Only a single row has spare height below its arrows for larger words. Several rows keep the
  // size at which their total height was checked.
  const texts =
    rows === 1 ? largerTexts(small, pitch - (isOnCards ? 16 : 0) - 2 * inset, most - 2 * pad, context) : small
  const wordsH = tallest(texts) + 2 * pad
  // Cards grow beyond their words only in a single row, for the same reason: taller ones in
  // several rows could leave the room.
  const cardH = isOnCards && rows === 1 ? boxHeight(wordsH, most) : wordsH
  const needed = h + withGap(between, { h: cardH })
  const start = contentTop(room, heightWith(needed), context)
  const shapes = heads.map((head, i) => {
    const [x, fill, text] = [room.x + (i % perRow) * pitch, fillOf(look, i, count), texts[i]]
    const top = start + Math.floor(i / perRow) * (needed + 32)
    // A flat first arrow has no notch, so its name may begin 4 from its edge rather than behind
    // the depth of a tip.
    const isFlat = i === 0 && look.hasFlatStart
    const left = isFlat ? x + 4 : x + tip + 4
    return withStep(
      i + 1,
      context,
      finishedStep(
        {
          ...slantedShape(isFlat ? 'homePlate' : (look.shape as 'chevron'), { x, y: top, w, h }, tip),
          ...paintOf(look, fill),
          name: 'Step',
        },
        look,
        theme,
      ),
      textAt(
        'Label',
        { ...head, valign: 'middle', w: x + w - tip - 4 - left },
        left,
        top + (h - head.h) / 2,
        inkOf(look, fill, theme),
      ),
      isOnCards &&
        panelAt({ x, y: top + h + between, w: cardW, h: cardH }, 0, withoutEdge(theme), 8, outlineBelow(fill, look)),
      text && textAt('Text', text, x + inset, top + h + between + pad, isOnCards ? inkOn(0, theme).text : theme.text),
    )
  })
  // Names were all measured in one size, so the first stands for all when `inBestRows` compares
  // attempts.
  return [shapes, start + heightWith(needed), heads[0]?.size ?? 0]
}

/** They needn't be as small as the names that have to go into arrows. */
function largerTexts(texts: TextBlock[], w: number, most: number, context: LayoutContext): TextBlock[] {
  // The size that already fits is the lower end of the search, so words never shrink here. If even
  // that size breaks the limits of 80% of the height and five lines, the texts come back as they
  // were.
  const { m } = context
  const to = texts[0]?.size ?? leastSize
  const [larger, fits] = shrinkToFloor(
    { from: Math.max(to, Math.min(18, usualSize(context))), to, step: 0.5 },
    size => texts.map(({ paras, ...style }) => m.text(paras, w, { ...style, ...spaced(size, 1.35) })),
    tried => holdWords(tried, m) && tried.every(({ h, line }) => h <= 0.8 * most && h < 5.5 * line),
  )
  return fits ? larger : texts
}

/**
 * Draws the boxes in rows, or hands the same shapes and colours to `stepsBelow` where the last row
 * would have a hole. `paint` works by index, so a step keeps its fill and ink in either
 * arrangement.
 */
function inBoxes(
  steps: Step[],
  perRow: number,
  room: Box,
  largest: number,
  look: StepLook,
  context: LayoutContext,
): Tried | undefined {
  const { theme } = context
  const fill = (i: number) => fillOf(look, i, steps.length)
  const ink = (i: number) => inkOf(look, fill(i), theme)
  const boxOf = (box: Box, i: number) => finishedStep(boxAt(box, look, fill(i)), look, theme)
  const paint = { boxAt: boxOf, head: ink, text: ink, arrow: look.arrow ?? theme.accent }
  const rows = boxesInRows(steps, perRow, room, largest, look, context)
  return withoutHole(steps, perRow, rows, () => stepsBelow(steps, room, paint, context))
}

function boxesInRows(
  steps: Step[],
  perRow: number,
  room: Box,
  largest: number,
  look: StepLook,
  context: LayoutContext,
): Tried | undefined {
  const { m, theme } = context
  const count = steps.length
  const color = look.arrow ?? theme.accent
  const rows = Math.ceil(count / perRow)
  // More than four boxes in a row leave 26 for each arrow. Otherwise it gets 48 where the theme
  // has an arrow and the look has none, and 34 in the remaining cases.
  const gap = perRow > 4 ? 26 : context.theme.arrow && !look.arrow ? 48 : 34
  const { w, left } = columnsIn(room, perRow, gap)
  const most = (room.h - (rows - 1) * rowGap) / rows
  const inset = rows > 1 ? 16 : 8 + (look.strokeW ?? 0)
  const inner = w - 2 * inset
  const { align } = look
  const hasTexts = steps.some(({ text }) => text?.trim())
  // Everything is measured at one size for all steps. Texts are two smaller than names, though not
  // below `leastSize`, and the 32 in `needed` is 16 of air above and below the words.
  const measure = (size: number) => {
    const heads = steps.map(({ label }) =>
      m.words(label, inner, { ...spaced(size, 1.25), bold: hasTexts || look.isBold, align }),
    )
    const texts = steps.map(({ text }) =>
      m.words(text, inner, { ...spaced(Math.max(leastSize, size - 2), 1.35), align }),
    )
    return {
      size,
      heads,
      texts,
      headH: tallest(heads),
      needed: tallest(heads) + withGap(8, { h: tallest(texts) }) + 32,
    }
  }
  // Above a size of 14, texts may have four lines in a single row and two in several, so longer
  // ones make all words smaller. From 14 down only the height of the box limits them.
  const [{ heads, texts, headH, needed }, fits] = shrinkToFloor(
    { from: Math.min(limited(largest, 20, 24), nameSize(context)), to: leastSize, step: 0.5 },
    measure,
    tried =>
      tried.needed <= most &&
      holdWords([...tried.heads, ...tried.texts], m) &&
      areShortOnesWhole(tried.heads) &&
      (tried.size <= 14 || tried.texts.every(text => text.h < (rows > 1 ? 2.5 : 4.5) * text.line)),
  )
  if (!fits) return undefined
  const h = boxHeight(needed, most)
  const whole = rows * h + (rows - 1) * rowGap
  const first = contentTop(room, whole, context)
  const boxes = heads.map((head, i) => {
    const [x, fill, text] = [left(i % perRow), fillOf(look, i, count), texts[i]]
    const top = first + Math.floor(i / perRow) * (h + rowGap)
    // Words are centred as a block by the tallest step, so names start at one height across a row
    // even where some texts are shorter.
    const start = top + (h - needed) / 2 + 16
    const ink = inkOf(look, fill, theme)
    const at = (block: TextBlock, name: string, y: number) => textAt(name, block, x + inset, y, ink)
    // The first step has no arrow. The first of a later row gets one from under the last box of
    // the row above; the others get one in the gap to their left, which at 34 runs from 28 to 6
    // before the box.
    return withStep(
      i + 1,
      context,
      i % perRow > 0
        ? arrowBetween([x + 6 - gap, top + h / 2], [x - 6, top + h / 2], color, 1.5, look.arrow ? {} : context.theme)
        : i > 0 && wayDown([left(perRow - 1) + w / 2, top - rowGap], [x + w / 2, top], color, 1.5),
      finishedStep(boxAt({ x, y: top, w, h }, look, fill), look, theme),
      at(head, 'Step', start),
      text && at(text, 'Text', start + headH + 8),
    )
  })
  return [boxes, first + whole, heads[0]?.size ?? 0]
}
