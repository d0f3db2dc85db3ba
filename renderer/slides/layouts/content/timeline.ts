import type { Step } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { holdWords, reserve, shrinkToFloor, squeeze } from '../pieces/fit'
import {
  bottomOf,
  columnsIn,
  contentTop,
  isUpright,
  limited,
  rightOf,
  sum,
  tallest,
  topIn,
  withGap,
} from '../pieces/geometry'
import { inLongLines, leastBeside } from '../pieces/long-lines'
import { noteUnder } from '../pieces/remark'
import { layers, line, type Point, station, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, subheadColor, type TextBlock, textAt } from '../pieces/text'
import { datesByTurns } from './dates-by-turns'
import { nameSize, usualSize } from './open-columns'
import { partsAsPoints, standsOpen } from './parts-as-points'
import type { Drawn, Tried } from './step-shapes'
import { discAt, lineOfDates, overDates, railAt, stopIn } from './stops'

/** Narrower than this, the words of a step would have to be broken: then the axis runs down. */
const leastSlot = 96

/** Beside its column for titles, a company's page has room for dates under each other, in its usual size. */
const leastSlotIn = (room: Box, context: LayoutContext) =>
  context.frame && room.w < 2 * room.h ? Math.max(leastSlot, 8 * usualSize(context)) : leastSlot

export const layoutTimeline: Layout<'timeline'> = (slide, context) => {
  const [title, whole] = underTitle(slide.title, 24, context)
  const caption = noteUnder(slide.caption, whole.w, context, 'c')
  const room = { ...whole, h: whole.h - withGap(14, caption) }
  const { steps } = slide
  const isDown = isUpright(room) || room.w / steps.length < leastSlotIn(room, context)
  if (standsOpen(context) && !isDown) {
    const [els, bottom, size] = onLine(steps, room, context)
    const parts = steps.map(({ label, text }) => ({ head: label, text }))
    return size < 0.6 * usualSize(context)
      ? partsAsPoints({ title: slide.title, kicker: slide.caption }, parts, context)
      : { els: layers(title, els, caption.at(room.x, Math.min(bottomOf(room) + 14, bottom + 36))) }
  }
  const draw = isDown ? runningDown : context.frame ? onLine : runningRight
  const [els, bottom] = draw(steps, room, context)
  return { els: layers(title, els, caption.at(room.x, Math.min(bottomOf(room) + 14, bottom + 36))) }
}

type Axis = (steps: Step[], room: Box, context: LayoutContext) => Drawn | Tried

const runningRight: Axis = (steps, room, context) => {
  const { m, theme } = context
  const slot = columnsIn(room, steps.length, 0)
  const w = slot.w - 16
  const usual = 16
  const from = usual + limited(2 * (7 - steps.length), 0, 8) // small words of a few steps would be lost on the page
  const labels = steps.map(({ label }) => m.words(label, w, { ...spaced(from + 1, 1.35), bold: true, align: 'c' }))
  const above = Math.max(22, tallest(labels)) + 24
  const [{ texts }] = squeeze(
    { from, to: 11.5, step: 0.5 },
    size => {
      const style = { ...spaced(size, 1.4), align: 'c' as const, stress: theme.accent }
      return { size, texts: steps.map(({ text }) => m.words(text, w, style)) }
    },
    tried => above + 28 + tallest(tried.texts) <= room.h * (tried.size > usual ? 0.6 : 1),
  )

  const axis = contentTop(room, above + 26 + tallest(texts), context, 0.42) + above
  const stops = labels.map((label, i) => {
    const x = slot.left(i) + 8
    const text = texts[i]
    return withStep(
      i + 1,
      context,
      station([x + w / 2, axis], 8, 2.5, i === steps.length - 1, theme),
      textAt('Label', label, x, axis - 24 - label.h, theme.accent),
      text && textAt('Text', text, x, axis + 26, theme.text),
    )
  })
  return [[line([room.x, axis], [rightOf(room), axis], theme.line, 2), stops], axis + 26 + tallest(texts)]
}

/** In a company's template: large dates that begin at one line. */
const onLine = (steps: Step[], room: Box, context: LayoutContext): Tried =>
  datesByTurns(steps, room, context) ?? datesInRow(steps, room, context)

function datesInRow(steps: Step[], room: Box, context: LayoutContext): Tried {
  const { m, theme, frame } = context
  const { w } = columnsIn(room, steps.length, 24)
  const usual = usualSize(context)
  const names = steps.flatMap(({ label }) => plain(label))
  // Three dates would be lost on the page in the size of six.
  const largest = steps.length > 3 ? nameSize(context) : 1.5 * usual
  const [look] = shrinkToFloor(
    { from: Math.min(largest, frame?.title?.size ?? 30), to: 14, step: 0.5 },
    size => ({ ...heading, ...spaced(size, 1.25) }),
    tried => m.width(names, tried) <= reserve * w,
  )
  const sign = stopIn(theme, look.size)
  const labels = steps.map(({ label }) => m.words(label, w, { ...look, align: 'c' }))
  const above = tallest(labels) + 14
  const textsAt = (size: number) =>
    steps.map(({ text }) => m.words(text, w, { ...spaced(size, 1.35), stress: theme.accent, align: 'c' }))
  const fits = (tried: TextBlock[]) => above + sign.size + 14 + tallest(tried) <= room.h
  const from = Math.max(14, Math.min(1.2 * usual, 24, look.size - 2))
  const [long, areFound] = inLongLines({ from, to: leastBeside(usual) }, textsAt, texts => texts, fits, m)
  const [texts] = areFound
    ? [long]
    : squeeze({ from, to: 11.5, step: 0.5 }, textsAt, tried => fits(tried) && holdWords(tried, m))
  const h = above + sign.size + 14 + tallest(texts)
  const top = topIn(room, h, overDates)
  const axis = top + above + sign.size / 2
  const words = labels.map((label, i) => [label, ...texts.slice(i, i + 1)])
  const { middleOf, wordsAt, rail } = lineOfDates(room, words, sign, m)
  const stops = labels.map((label, i) => {
    const text = texts[i]
    return withStep(
      i + 1,
      context,
      discAt([middleOf(i), axis], sign),
      wordsAt('Label', i, label, top + above - 14 - label.h, subheadColor(theme)),
      text && wordsAt('Text', i, text, axis + sign.size / 2 + 14, theme.text),
    )
  })
  return [[rail(axis), stops], top + h, texts[0]?.size ?? 0]
}

const runningDown: Axis = (steps, room, context) => {
  const { m, theme, frame } = context
  const nameStyle = frame ? heading : { bold: true }
  const [{ size, labelW, rows, h: needed }] = squeeze(
    { from: frame ? usualSize(context) : 16, to: 11.5, step: 0.5 },
    size => {
      const style = spaced(size, 1.4)
      const names = steps.flatMap(({ label }) => plain(label))
      const labelW = limited(m.width(names, { size, ...nameStyle }) + 4, 40, 0.4 * room.w)
      const rows = steps.map(({ label, text }) => {
        const name = m.words(label, labelW, { ...style, ...nameStyle, align: 'r' })
        const words = m.words(text, room.w - labelW - 44, { ...style, stress: theme.accent })
        return { name, words, h: Math.max(name.h, words.h) + 0.7 * size }
      })
      return { size, labelW, rows, h: sum(rows.map(row => row.h)) }
    },
    tried => tried.h <= room.h,
  )
  const signs = frame && stopIn(theme, size)
  const x = room.x + labelW + 20
  const gap = limited(((frame ? 0.9 : 0.75) * room.h - needed) / steps.length, 0, 3 * size)
  const h = needed + gap * (steps.length - 1)
  const top = contentTop(room, h, context, 0.3)
  const stopOf = (i: number): Point => [
    x,
    top + sum(rows.slice(0, i).map(row => row.h + gap)) + (rows[i]?.name.line ?? 0) / 2,
  ]
  const stops = rows.map(({ name, words }, i) => {
    const y = stopOf(i)[1] - name.line / 2
    return withStep(
      i + 1,
      context,
      signs ? discAt(stopOf(i), signs) : station(stopOf(i), 0.3 * size, 2, i === rows.length - 1, theme),
      textAt('Label', name, room.x, y, frame ? subheadColor(theme) : theme.accent),
      textAt('Text', words, x + 24, y, theme.text),
    )
  })
  const [first, last] = [stopOf(0), stopOf(rows.length - 1)]
  return [[signs ? railAt(first, last, signs) : line(first, last, theme.line, 2), stops], top + h]
}
