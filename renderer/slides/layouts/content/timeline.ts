import type { Step } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { squeeze } from '../pieces/fit'
import { bottomOf, columnsIn, limited, rightOf, sum, tallest, topIn } from '../pieces/geometry'
import { inSteps, type Layer, layers, line, type Point, station } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { plain, spaced, textAt } from '../pieces/text'

/** Narrower than this, the words of a step would have to be broken: then the axis runs down. */
const leastSlot = 96

export const layoutTimeline: Layout<'timeline'> = ({ steps, ...slide }, context) => {
  const [title, room, caption] = overCaption(slide, 24, 14, context)
  const draw = room.w / steps.length < leastSlot ? runningDown : runningRight
  const [els, bottom] = draw(steps, room, context)
  return { els: layers(title, els, caption.at(room.x, Math.min(bottomOf(room) + 14, bottom + 36))) }
}

type Axis = (steps: Step[], room: Box, context: LayoutContext) => [els: Layer, bottom: number]

const runningRight: Axis = (steps, room, context) => {
  const { m, theme } = context
  const slot = columnsIn(room, steps.length, 0)
  const w = slot.w - 16
  const from = 16 + limited(2 * (7 - steps.length), 0, 8) // small words of a few steps would be lost on the page
  const labels = steps.map(({ label }) => m.words(label, w, { ...spaced(from + 1, 1.35), bold: true, align: 'c' }))
  const above = Math.max(22, tallest(labels)) + 24
  const [{ texts }] = squeeze(
    { from, to: 11.5, step: 0.5 },
    size => {
      const style = { ...spaced(size, 1.4), align: 'c' as const, stress: theme.accent }
      return { size, texts: steps.map(({ text }) => m.words(text, w, style)) }
    },
    ({ size, texts }) => above + 28 + tallest(texts) <= room.h * (size > 16 ? 0.6 : 1),
  )

  const axis = topIn(room, above + 26 + tallest(texts), 0.42) + above
  const stops = inSteps(labels, context, (label, i) => {
    const x = slot.left(i) + 8
    const text = texts[i]
    return [
      station([x + w / 2, axis], 8, 2.5, i === steps.length - 1, theme),
      textAt('Label', label, x, axis - 24 - label.h, theme.accent),
      text && textAt('Text', text, x, axis + 26, theme.text),
    ]
  })
  return [[line([room.x, axis], [rightOf(room), axis], theme.line, 2), stops], axis + 26 + tallest(texts)]
}

const runningDown: Axis = (steps, room, context) => {
  const { m, theme } = context
  const names = steps.flatMap(({ label }) => plain(label))
  const [{ size, labelW, rows, needed }] = squeeze(
    { from: 16, to: 11.5, step: 0.5 },
    size => {
      const style = spaced(size, 1.4)
      const labelW = limited(m.width(names, { size, bold: true }) + 4, 40, 0.4 * room.w)
      const rows = steps.map(({ label, text }) => {
        const name = m.words(label, labelW, { ...style, bold: true, align: 'r' })
        const words = m.words(text, room.w - labelW - 44, { ...style, stress: theme.accent })
        return { name, words, h: Math.max(name.h, words.h) + 0.7 * size }
      })
      return { size, labelW, rows, needed: sum(rows.map(row => row.h)) }
    },
    tried => tried.needed <= room.h,
  )
  const x = room.x + labelW + 20
  const gap = limited((0.75 * room.h - needed) / steps.length, 0, 3 * size)
  const h = needed + gap * (steps.length - 1)
  const top = topIn(room, h, 0.3)
  const yOf = (i: number) => top + sum(rows.slice(0, i).map(row => row.h + gap))
  const stopOf = (i: number): Point => [x, yOf(i) + 0.7 * size]
  const stops = inSteps(rows, context, ({ name, words }, i) => [
    station(stopOf(i), 0.3 * size, 2, i === rows.length - 1, theme),
    textAt('Label', name, room.x, yOf(i), theme.accent),
    textAt('Text', words, x + 24, yOf(i), theme.text),
  ])
  return [[line(stopOf(0), stopOf(rows.length - 1), theme.line, 2), stops], top + h]
}
