import type { Layout } from '../context'
import { squeeze } from '../pieces/fit'
import { bottomOf, columnsIn, rightOf, tallest, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers, line, station, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { spaced, textAt } from '../pieces/text'

export const layoutTimeline: Layout<'timeline'> = (slide, context) => {
  const { m, theme } = context
  const [title, whole] = underTitle(slide.title, 24, context)
  const caption = captionBlock(slide.caption, whole.w, context, 'c')
  const room = { ...whole, h: whole.h - withGap(14, caption) }
  const steps = slide.steps.slice(0, 7)
  const slot = columnsIn(room, steps.length, 0)
  const w = slot.w - 16
  const labels = steps.map(({ label }) => m.words(label, w, { size: 17, line: 23, bold: true, align: 'c' }))
  const above = Math.max(22, tallest(labels)) + 24
  const [texts] = squeeze(
    { from: 16, to: 11.5, step: 0.5 },
    size => steps.map(({ text }) => m.words(text, w, { ...spaced(size, 1.4), align: 'c', stress: theme.accent })),
    measured => above + 28 + tallest(measured) <= room.h,
  )

  const axis = topIn(room, above + 26 + tallest(texts), 0.42) + above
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
  const rule = line([room.x, axis], [rightOf(room), axis], theme.line, 2)
  return {
    els: layers(title, rule, stops, caption.at(room.x, Math.min(bottomOf(room) + 14, axis + 26 + tallest(texts) + 36))),
  }
}
