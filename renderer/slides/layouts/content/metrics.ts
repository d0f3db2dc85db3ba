import type { Layout } from '../context'
import { shrinkToFloor } from '../pieces/fit'
import { columnsIn, tallest, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'

export const layoutMetrics: Layout<'metrics'> = (slide, context) => {
  const { m, theme } = context
  const [title, whole] = underTitle(slide.title, 30, context)
  const caption = captionBlock(slide.caption, whole.w, context, 'c')
  const room = { ...whole, h: whole.h - withGap(16, caption) }
  const metrics = slide.metrics.slice(0, 4)
  const { w, left } = columnsIn(room, metrics.length, 24)
  const values = metrics.flatMap(({ value }) => plain(value))
  const [style] = shrinkToFloor(
    { from: metrics.length <= 2 ? 60 : metrics.length === 3 ? 52 : 44, to: 10, step: 2 },
    size => ({ ...heading, ...spaced(size, 1.2) }),
    tried => m.width(values, tried) <= w - 28,
  )
  const measured = metrics.map(({ value, label, note }) => ({
    value: m.text(plain(value, 'c'), w - 28, style),
    label: m.words(label, w - 32, { size: 16, line: 22, align: 'c' }),
    note: m.words(note, w - 32, { size: 12.5, line: 18, align: 'c' }),
  }))
  const heightOf = (piece: 'value' | 'label' | 'note') => tallest(measured.map(metric => metric[piece]))
  const labelTop = 32 + heightOf('value') + 18
  const h = Math.min(room.h, labelTop + heightOf('label') + withGap(8, { h: heightOf('note') }) + 32)
  const y = topIn(room, h)

  const cards = measured.map(({ value, label, note }, i) =>
    withStep(
      i + 1,
      context,
      rect({ x: left(i), y, w, h }, theme.surface, { radius: 14 }),
      textAt('Value', value, left(i) + 14, y + 32, theme.accent),
      textAt('Label', label, left(i) + 16, y + labelTop, theme.text),
      textAt('Note', note, left(i) + 16, y + labelTop + label.h + 8, theme.muted),
    ),
  )
  return { els: layers(title, cards, caption.at(room.x, y + h + 16)) }
}
