/*
 * Draws steps along an axis, either across the page or down it. Both directions have the same
 * signature and return a fitted drawing with its bottom, so the layout can work out the one across
 * first and the other only when `orLarger` asks for it. In both, `fill` settles the size from
 * measured words, and the positions follow from what it returns.
 */
import type { Step } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { type Fitted, fill, orLarger } from '../pieces/fit'
import { bottomOf, columnsIn, limited, rightOf, sum, tallest, topIn } from '../pieces/geometry'
import { inSteps, type Layer, layers, line, type Point, station } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { plain, spaced, textAt } from '../pieces/text'

export const layoutTimeline: Layout<'timeline'> = ({ steps, ...slide }, context) => {
  const [title, room, caption] = overCaption(slide, 24, 14, context)
  const axisOf = (draw: Axis) => draw(steps, room, title, context)
  const [{ els, bottom }] = orLarger(axisOf(runningRight), () => axisOf(runningDown))
  // The caption keeps 36 from the drawing but goes no lower than 14 under the room. If the room
  // ends at 480, a drawing that ends at 400 puts it at 436, and one that ends at 470 puts it at
  // 494.
  return { els: layers(title, els, caption.at(room.x, Math.min(bottomOf(room) + 14, bottom + 36))) }
}

type Axis = (
  steps: Step[],
  room: Box,
  title: SlideElement[],
  context: LayoutContext,
) => Fitted<{ els: Layer; bottom: number }>

const runningRight: Axis = (steps, room, title, context) => {
  const { m, theme } = context
  const slot = columnsIn(room, steps.length, 0)
  // The slots touch, so 8 free at each side of one keeps the words of neighbours 16 apart.
  const w = slot.w - 16
  const [{ labels, words, above, needed }, ...fitted] = fill(
    title,
    room.h,
    size => {
      const style = { ...spaced(size, 1.4), align: 'c' as const, stress: theme.accent }
      const labels = steps.map(({ label }) => m.words(label, w, { ...style, bold: true, nowrap: true }))
      const words = steps.map(({ text }) => m.words(text, w, style))
      const above = tallest(labels) + 24
      return { labels, words, texts: [...labels, ...words], above, needed: above + 26 + tallest(words) }
    },
    context,
  )
  const top = topIn(room, needed)
  // `above` is the tallest label and 24, so that label begins right at the top, and shorter ones
  // end level with it.
  const axis = top + above
  const stops = inSteps(labels, context, (label, i) => {
    const x = slot.left(i) + 8
    const text = words[i]
    return [
      station([x + w / 2, axis], 8, 2.5, i === steps.length - 1, theme),
      // In a wider typeface, it may take a line more.
      textAt('Label', { ...label, valign: 'bottom' }, x, axis - 24 - label.h, theme.accent),
      text && textAt('Text', text, x, axis + 26, theme.text),
    ]
  })
  // The line goes first, so that the signs cover it.
  const els = [line([room.x, axis], [rightOf(room), axis], theme.line, 2), stops]
  return [{ els, bottom: top + needed }, ...fitted]
}

const runningDown: Axis = (steps, room, title, context) => {
  const { m, theme } = context
  const names = steps.flatMap(({ label }) => plain(label))
  const [{ size, labelW, rows, needed }, ...fitted] = fill(
    title,
    room.h,
    size => {
      const style = spaced(size, 1.4)
      // As wide as the longest label, between 40 and 40% of the room; a longer one wraps.
      const labelW = limited(m.width(names, { size, bold: true }) + 4, 40, 0.4 * room.w)
      const rows = steps.map(({ label, text }) => {
        const name = m.words(label, labelW, { ...style, bold: true, align: 'r' })
        // The 44 is 20 from the labels to the axis and 24 from there to the text.
        const words = m.words(text, room.w - labelW - 44, { ...style, stress: theme.accent })
        return { name, words, h: Math.max(name.h, words.h) + 0.7 * size }
      })
      return { size, labelW, rows, texts: rows.map(({ words }) => words), needed: sum(rows.map(row => row.h)) }
    },
    context,
  )
  const x = room.x + labelW + 20
  // Steps move apart while the drawing stays within three quarters of the room. With 400 of room,
  // 180 needed, four steps and a size of 18, the gap is (300 - 180) / 4 = 30, under its limit of
  // 54. If more than 300 is needed, it is 0.
  const gap = limited((0.75 * room.h - needed) / steps.length, 0, 3 * size)
  const h = needed + gap * (steps.length - 1)
  const top = topIn(room, h, 0.3)
  const yOf = (i: number) => top + sum(rows.slice(0, i).map(row => row.h + gap))
  // Half of the line height of 1.4, so the sign is level with the first line of its step.
  const stopOf = (i: number): Point => [x, yOf(i) + 0.7 * size]
  const stops = inSteps(rows, context, ({ name, words }, i) => [
    station(stopOf(i), 0.3 * size, 2, i === rows.length - 1, theme),
    textAt('Label', name, room.x, yOf(i), theme.accent),
    textAt('Text', words, x + 24, yOf(i), theme.text),
  ])
  const els = [line(stopOf(0), stopOf(rows.length - 1), theme.line, 2), stops]
  return [{ els, bottom: top + h }, ...fitted]
}
