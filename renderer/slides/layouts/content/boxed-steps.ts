// Steps in frames, and how many of them stand in a row.
import type { Step } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { boxHeight, columnsIn, contentTop, limited, tallest, withGap } from '../pieces/geometry'
import { leastBeside } from '../pieces/long-lines'
import { arrow, rect, withStep } from '../pieces/shapes'
import { upToTitle } from '../pieces/slide-title'
import { spaced, textAt, titleSize } from '../pieces/text'
import { nameSize, usualSize } from './open-columns'
import { areShortOnesWhole, type Drawn, leastSize, rowGap, type Tried, wayDown } from './step-shapes'
import { stepsBelow } from './steps-below'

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
  if (steps.length < 4 || steps.length > 6) return undefined
  const { accent, text } = context.theme
  const perRow = Math.ceil(steps.length / 2)
  const higher = upToTitle(room, title, context)
  const paint = { boxAt: (box: Box) => frameAt(box, accent), head: text, text, arrow: accent }
  const rows = boxesInRows(steps, perRow, higher, titleSize(title), context)
  const [boxes, bottom, size = 0] =
    withoutHole(steps, perRow, rows, () => stepsBelow(steps, higher, paint, context)) ?? []
  return bottom === undefined || size < 16 ? undefined : [boxes, bottom]
}

const frameAt = (box: Box, stroke: string) => rect(box, undefined, { stroke, strokeW: 1.5, name: 'Step Box' })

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
  const isBare = !!row && areBoxes && isLow(row[1], room)
  const rows = count > 3 && (isBare || areSmall(row?.[2], context)) ? tryIn(Math.ceil(count / 2), higher) : undefined
  const size = row?.[2] ?? 0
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
  const isHoled = perRow < steps.length && steps.length % perRow > 0
  const long = isHoled ? below() : undefined
  return long && long[2] >= 0.9 * (rows?.[2] ?? 0) ? long : rows
}

function boxesInRows(
  steps: Step[],
  perRow: number,
  room: Box,
  largest: number,
  context: LayoutContext,
): Tried | undefined {
  const { m, theme } = context
  const { accent, text: ink } = theme
  const rows = Math.ceil(steps.length / perRow)
  const gap = 34
  const { w, left } = columnsIn(room, perRow, gap)
  const most = (room.h - (rows - 1) * rowGap) / rows
  const inset = 16
  const inner = w - 2 * inset
  const measure = (size: number) => {
    const heads = steps.map(({ label }) => m.words(label, inner, { ...spaced(size, 1.25), bold: true, align: 'c' }))
    const texts = steps.map(({ text }) =>
      m.words(text, inner, { ...spaced(Math.max(leastSize, size - 2), 1.35), align: 'c' }),
    )
    const headH = tallest(heads)
    return { size, heads, texts, headH, needed: headH + withGap(8, { h: tallest(texts) }) + 32 }
  }
  const [{ heads, texts, headH, needed }, fits] = shrinkToFloor(
    { from: Math.min(limited(largest, 20, 24), nameSize(context)), to: leastSize, step: 0.5 },
    measure,
    tried =>
      tried.needed <= most &&
      holdWords([...tried.heads, ...tried.texts], m) &&
      areShortOnesWhole(tried.heads) &&
      (tried.size <= 14 || tried.texts.every(text => text.h < 2.5 * text.line)),
  )
  if (!fits) return undefined
  const h = boxHeight(needed, most)
  const whole = rows * h + (rows - 1) * rowGap
  const first = contentTop(room, whole, context)
  const boxes = heads.map((head, i) => {
    const [x, text] = [left(i % perRow), texts[i]]
    const top = first + Math.floor(i / perRow) * (h + rowGap)
    const start = top + (h - needed) / 2 + 16
    return withStep(
      i + 1,
      context,
      i % perRow > 0
        ? arrow([x + 6 - gap, top + h / 2], [x - 6, top + h / 2], accent, 1.5)
        : i > 0 && wayDown([left(perRow - 1) + w / 2, top - rowGap], [x + w / 2, top], accent, 1.5),
      frameAt({ x, y: top, w, h }, accent),
      textAt('Step', head, x + inset, start, ink),
      text && textAt('Text', text, x + inset, start + headH + 8, ink),
    )
  })
  return [boxes, first + whole, heads[0]?.size ?? 0]
}
