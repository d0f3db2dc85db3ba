/*
 * Puts each figure with its label and note on a card, all cards being of one height. `fillGrid`
 * proposes a size for the words, and for each one the values are shrunk separately until the
 * tallest card fits. The grid it settles on then places the cards, with the caption 16 below them.
 */
import type { Layout } from '../context'
import { shrink } from '../pieces/fit'
import { limited, tallest, topIn } from '../pieces/geometry'
import { fillGrid, levelled, type NamedWords } from '../pieces/grid'
import { inSteps, layers, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { heading, plain, spaced } from '../pieces/text'

export const layoutMetrics: Layout<'metrics'> = ({ metrics, ...slide }, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 30, 16, context)
  const [{ figures, most, ...grid }] = fillGrid(
    { title, room, count: metrics.length, perRow: metrics.length, gap: { w: 24, h: 16 } },
    (size, w, perRow, most) => {
      const [pad, noteSize] = [limited(0.1 * most, 10, 32), limited(Math.round(0.8 * size), 12, size)]
      const measure = (valueSize: number) => {
        const words = metrics.map(({ value, label, note }): NamedWords[] => [
          ['Value', m.text(plain(value, 'c'), w - 44, { ...heading, ...spaced(valueSize, 1.2) }), theme.accent],
          ['Label', m.words(label, w - 20, { ...spaced(size, 1.38), align: 'c', nowrap: true }), theme.text],
          ['Note', m.words(note, w - 20, { ...spaced(noteSize, 1.44), align: 'c' }), theme.muted],
        ])
        const figures = levelled(words, perRow, 8)
        const isBroken = figures.some(({ texts: [value] }) => value && value.h > 1.5 * value.line)
        const texts = figures.flatMap(({ texts: [, ...others] }) => others)
        // A value that breaks into a second line adds the whole height allowed, so that `shrink`
        // can't accept this size.
        return { texts, figures, needed: tallest(figures) + 2 * pad + (isBroken ? most : 0) }
      }
      return shrink({ from: Math.round(2.5 * size), to: 2 * size, step: 2 }, measure, ({ needed }) => needed <= most)[0]
    },
    context,
  )
  // Short cards are stretched: where 380 is allowed, one that needs 120 becomes 190 high. The
  // minimum never passes 210, and no card exceeds `most`.
  const h = Math.min(most, Math.max(grid.needed, Math.min(210, 0.5 * most)))
  const top = topIn(room, grid.heightWith(h))
  const cards = inSteps(figures, context, (words, i) => {
    const box = grid.boxAt(i, top, h)
    return [rect(box, theme.surface, { radius: 14 }), words.at(box, box.y + (h - words.h) / 2)]
  })
  return { els: layers(title, cards, caption.at(room.x, top + grid.heightWith(h) + 16)) }
}
