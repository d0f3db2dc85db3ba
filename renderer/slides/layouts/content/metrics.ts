import type { Metric } from '../../../../shared/slides/deck'
import type { Layout } from '../context'
import { fill, reserve, shrink } from '../pieces/fit'
import { columnsIn, tallest, topIn, withGap } from '../pieces/geometry'
import type { TextMeasurer } from '../pieces/measurer'
import { inSteps, layers, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { heading, plain, spaced, type TextStyle, textAt } from '../pieces/text'

const gap = 24
const inset = 22

/** Numbers below this size are no larger than a label: then fewer stand in a row. */
const leastValue = 24

export const layoutMetrics: Layout<'metrics'> = ({ metrics, ...slide }, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 30, 16, context)
  const styleIn = (perRow: number) => valueStyle(metrics, columnsIn(room, perRow, gap).w - 2 * inset, m)
  const fewer = [2, 1].find(count => metrics.length % count === 0 && styleIn(count).size >= leastValue)
  const perRow = styleIn(metrics.length).size < leastValue && fewer ? fewer : metrics.length
  const rows = Math.ceil(metrics.length / perRow)
  const { w, left } = columnsIn(room, perRow, gap)
  const most = (room.h - 16 * (rows - 1)) / rows
  const pad = rows > 1 ? 16 : 32
  const style = styleIn(perRow)
  const [{ figures, labelTop, noteTop, needed }] = fill({
    sizes: { from: 16, to: 10, step: 0.5 },
    title,
    measure(size) {
      const figures = metrics.map(({ value, label, note }) => ({
        value: m.text(plain(value, 'c'), w - 2 * inset, style),
        label: m.words(label, w - 20, { ...spaced(size, 1.38), align: 'c' }),
        note: m.words(note, w - 20, { ...spaced(0.78 * size, 1.44), align: 'c' }),
      }))
      const heightOf = (piece: 'value' | 'label' | 'note') => tallest(figures.map(figure => figure[piece]))
      const labelTop = pad + heightOf('value') + pad / 2 + 2
      const noteTop = labelTop + heightOf('label') + 8
      return { figures, labelTop, noteTop, needed: noteTop - 8 + withGap(8, { h: heightOf('note') }) + pad }
    },
    heightOf: tried => tried.needed,
    most,
    suits: tried => tried.figures.every(({ label }) => label.h <= 2 * label.line + 1),
  })
  const h = Math.min(most, Math.max(needed, Math.min(210, 0.5 * most)))
  const top = topIn(room, rows * h + 16 * (rows - 1))
  const cards = inSteps(figures, context, ({ value, label, note }, i) => {
    const box = { x: left(i % perRow), y: top + Math.floor(i / perRow) * (h + 16), w, h }
    const first = box.y + (h - needed) / 2
    return [
      rect(box, theme.surface, { radius: 14 }),
      textAt('Value', value, box.x + inset, first + pad, theme.accent),
      textAt('Label', label, box.x + 10, first + labelTop, theme.text),
      textAt('Note', note, box.x + 10, first + noteTop, theme.muted),
    ]
  })
  return { els: layers(title, cards, caption.at(room.x, top + rows * (h + 16))) }
}

/** All numbers stay on one line. */
function valueStyle(metrics: Metric[], w: number, m: TextMeasurer): TextStyle {
  const values = metrics.flatMap(({ value }) => plain(value))
  const [style] = shrink(
    { from: metrics.length <= 2 ? 60 : metrics.length === 3 ? 52 : 44, to: 10, step: 2 },
    size => ({ ...heading, ...spaced(size, 1.2) }),
    tried => m.width(values, tried) <= reserve * w,
  )
  return style
}
