import type { Step } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { DeckTheme, NumberPlate, StopLook } from '../../../../shared/slides/themes'
import type { Layout, LayoutContext } from '../context'
import { holdWords, reserve, shrinkToFloor, squeeze } from '../pieces/fit'
import { bottomOf, columnsIn, contentTop, isUpright, limited, rightOf, sum, tallest, withGap } from '../pieces/geometry'
import { inLongLines, leastBeside } from '../pieces/long-lines'
import { countedAs, numberOnPlate } from '../pieces/plates'
import { remarkUnder } from '../pieces/remark'
import { type Layer, layers, line, type Point, station, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { plain, spaced, subheadColor, subheadStyle, type TextBlock, textAt } from '../pieces/text'
import { houseSteps, inBestRows } from './house-steps'
import { nameSize, usualSize } from './open-columns'
import { partsAsPoints, standsOpen } from './parts-as-points'
import type { Tried } from './step-shapes'

/** Narrower than this, the words of a step would have to be broken: then the axis runs down. */
const leastSlot = 96

/** Beside its column for titles, a company's page has room for dates under each other, in its usual size. */
const leastSlotIn = (room: Box, context: LayoutContext) =>
  context.frame && room.w < 2 * room.h ? Math.max(leastSlot, 8 * usualSize(context)) : leastSlot

export const layoutTimeline: Layout<'timeline'> = (slide, context) => {
  const [title, whole] = underTitle(slide.title, 24, context)
  const caption = remarkUnder(slide.caption, whole.w, context, 'c')
  const room = { ...whole, h: whole.h - withGap(14, caption) }
  const steps = slide.steps.slice(0, 7)
  const isDown = isUpright(room) || room.w / steps.length < leastSlotIn(room, context)
  const { stops, steps: boxes } = context.theme
  if (standsOpen(context) && !boxes && !isDown) {
    const [els, bottom, size] = datesInRows(steps, steps.length, room, context)
    const parts = steps.map(({ label, text }) => ({ head: label, text }))
    return size < 0.6 * usualSize(context)
      ? partsAsPoints({ title: slide.title, kicker: slide.caption }, parts, context)
      : { els: layers(title, els, caption.at(room.x, Math.min(bottomOf(room) + 14, bottom + 36))) }
  }
  const draw = isDown ? runningDown : context.frame ? underDates : runningRight
  // Who draws dates on a line has them there, and other steps in boxes.
  const inBoxes = stops && !isDown ? undefined : houseSteps(steps, room, title, context)
  const [els, bottom] = inBoxes ?? draw(steps, room, context)
  return { els: layers(title, els, caption.at(room.x, Math.min(bottomOf(room) + 14, bottom + 36))) }
}

type Axis = (steps: Step[], room: Box, context: LayoutContext) => [els: Layer, bottom: number]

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

/** In a company's template: large dates that begin at one line, on a page that is filled from its top. */
const underDates: Axis = (steps, room, context) =>
  inBestRows(steps.length, room, room, (perRow, room) => datesInRows(steps, perRow, room, context)) ?? [[], room.y]

function datesInRows(steps: Step[], perRow: number, room: Box, context: LayoutContext): Tried {
  const { m, theme, frame } = context
  const slot = columnsIn(room, perRow, 24)
  const rows = Math.ceil(steps.length / perRow)
  const heightWith = (h: number) => rows * h + (rows - 1) * 36
  const { w } = slot
  const { plate } = theme
  const usual = usualSize(context)
  const names = steps.flatMap(({ label }) => plain(label))
  // Three dates would be lost on the page in the size of six.
  const largest = steps.length > 3 ? nameSize(context) : 1.5 * usual
  const [look] = shrinkToFloor(
    { from: Math.min(largest, frame?.title?.size ?? 30), to: 14, step: 0.5 },
    size => ({ ...subheadStyle(theme), ...spaced(size, 1.25) }),
    tried => m.width(names, tried) <= reserve * w,
  )
  const stop = stopIn(theme, look.size)
  const mark = plate ? 40 : stop.size
  const labels = steps.map(({ label }) => m.words(label, w, look))
  const above = tallest(labels) + 14
  const textsAt = (size: number) =>
    steps.map(({ text }) => m.words(text, w, { ...spaced(size, 1.35), stress: theme.accent }))
  // Larger words that need more lines are no easier to read.
  const linesOf = ({ h, line }: TextBlock) => Math.round(h / line)
  const fewest = textsAt(24).map(linesOf)
  const areLonger = (tried: TextBlock[]) => tried.some((text, i) => text.size > 24 && linesOf(text) > (fewest[i] ?? 0))
  const fits = (tried: TextBlock[]) => heightWith(above + mark + 14 + tallest(tried)) <= room.h && !areLonger(tried)
  const from = Math.min(usual, Math.max(14, look.size - 2))
  const [long, areFound] = inLongLines({ from, to: leastBeside(usual) }, textsAt, texts => texts, fits, m)
  const [texts] = areFound
    ? [long]
    : squeeze({ from, to: 11.5, step: 0.5 }, textsAt, tried => fits(tried) && holdWords(tried, m))
  const numberAt = (i: number, plate: NumberPlate) =>
    m.text(plain(countedAs(i, plate)), w, { ...spaced(20, 1.3), bold: true })
  const h = above + mark + 14 + tallest(texts)
  const start = contentTop(room, heightWith(h), context)
  const topOf = (row: number) => start + row * (h + 36)
  const stops = labels.map((label, i) => {
    const x = slot.left(i % perRow)
    const top = topOf(Math.floor(i / perRow))
    const axis = top + above + mark / 2
    const box = { x, y: axis - mark / 2, w: mark, h: mark }
    const text = texts[i]
    return withStep(
      i + 1,
      context,
      plate
        ? numberOnPlate(textAt('Number', { ...numberAt(i, plate), h: mark }, x, box.y, theme.text), i, plate)
        : discAt([x + mark / 2, axis], stop, theme),
      textAt('Label', label, x, top + above - 14 - label.h, subheadColor(theme)),
      text && textAt('Text', text, x, axis + mark / 2 + 14, theme.text),
    )
  })
  const axes = Array.from({ length: rows }, (_, row) => {
    const y = topOf(row) + above + mark / 2
    return railAt([room.x, y], [rightOf(room), y], stop)
  })
  return [[axes, stops], start + heightWith(h), texts[0]?.size ?? 0]
}

/** Where a company has no signs of its own: fine ones, that go with the letters of the dates. */
function stopIn({ stops, accent }: DeckTheme, letters: number): StopLook {
  const size = limited(0.6 * letters, 12, 20)
  return stops ?? { size, fill: accent, rail: { color: accent, w: size / 8 } }
}

function discAt([x, y]: Point, { size, fill, stroke, strokeW }: StopLook, { bg }: DeckTheme): SlideElement {
  const box = { x: x - size / 2, y: y - size / 2, w: size, h: size }
  return { t: 'ellipse', ...box, fill: fill ?? bg, stroke, strokeW }
}

const railAt = (from: Point, to: Point, { rail }: StopLook): SlideElement => ({
  ...line(from, to, rail.color, rail.w),
  dash: rail.dash,
})

const runningDown: Axis = (steps, room, context) => {
  const { m, theme, frame } = context
  const nameStyle = frame ? subheadStyle(theme) : { bold: true }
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
      signs ? discAt(stopOf(i), signs, theme) : station(stopOf(i), 0.3 * size, 2, i === rows.length - 1, theme),
      textAt('Label', name, room.x, y, frame ? subheadColor(theme) : theme.accent),
      textAt('Text', words, x + 24, y, theme.text),
    )
  })
  const [first, last] = [stopOf(0), stopOf(rows.length - 1)]
  return [[signs ? railAt(first, last, signs) : line(first, last, theme.line, 2), stops], top + h]
}
