import type { Layout } from '../context'
import { shrink } from '../pieces/fit'
import { limited, tallest, topIn, withGap } from '../pieces/geometry'
import { fillGrid } from '../pieces/grid'
import { inSteps, layers, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { heading, plain, spaced, textAt } from '../pieces/text'

const inset = 22

export const layoutMetrics: Layout<'metrics'> = ({ metrics, ...slide }, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 30, 16, context)
  const [{ figures, labelTop, noteTop, needed, pad, most, ...grid }] = fillGrid(
    { title, room, count: metrics.length, perRow: metrics.length, gap: { w: 24, h: 16 } },
    (size, w, most) => {
      const pad = limited(0.1 * most, 10, 32)
      const measure = (valueSize: number) => {
        const figures = metrics.map(({ value, label, note }) => ({
          value: m.text(plain(value, 'c'), w - 2 * inset, { ...heading, ...spaced(valueSize, 1.2) }),
          label: m.words(label, w - 20, { ...spaced(size, 1.38), align: 'c' }),
          note: m.words(note, w - 20, { ...spaced(limited(Math.round(0.8 * size), 12, size), 1.44), align: 'c' }),
        }))
        const heightOf = (piece: 'value' | 'label' | 'note') => tallest(figures.map(figure => figure[piece]))
        const labelTop = pad + heightOf('value') + pad / 2 + 2
        const noteTop = labelTop + heightOf('label') + 8
        const needed = noteTop - 8 + withGap(8, { h: heightOf('note') }) + pad
        const isBroken = figures.some(({ value }) => value.h > 1.5 * value.line)
        const texts = figures.flatMap(({ label, note }) => [label, note])
        return { texts, figures, labelTop, noteTop, pad, needed: isBroken ? Math.max(needed, most + 1) : needed }
      }
      return shrink({ from: Math.round(2.5 * size), to: 2 * size, step: 2 }, measure, ({ needed }) => needed <= most)[0]
    },
    context,
  )
  const h = Math.min(most, Math.max(needed, Math.min(210, 0.5 * most)))
  const top = topIn(room, grid.heightWith(h))
  const cards = inSteps(figures, context, ({ value, label, note }, i) => {
    const box = grid.boxAt(i, top, h)
    const first = box.y + (h - needed) / 2
    return [
      rect(box, theme.surface, { radius: 14 }),
      textAt('Value', value, box.x + inset, first + pad, theme.accent),
      textAt('Label', label, box.x + 10, first + labelTop, theme.text),
      textAt('Note', note, box.x + 10, first + noteTop, theme.muted),
    ]
  })
  return { els: layers(title, cards, caption.at(room.x, top + grid.heightWith(h) + 16)) }
}
