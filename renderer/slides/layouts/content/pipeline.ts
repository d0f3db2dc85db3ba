/*
 * Draws a process as a grid of boxes, five asked for to a row, with an arrow leading into each box
 * but the first and the last box filled in the accent colour. The words are measured in the
 * callback of `fillGrid`, whose result gives both the words to draw and the grid that places them.
 * The height has to be settled before any box is placed, since an arrow is worked out from two
 * neighbouring boxes.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { Layout } from '../context'
import { middleAcross, middleDown, tallest, topIn } from '../pieces/geometry'
import { fillGrid, levelled, type NamedWords } from '../pieces/grid'
import { arrow, inSteps, type Layer, layers, line, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { spaced } from '../pieces/text'

const pad = 14

export const layoutPipeline: Layout<'pipeline'> = ({ steps, ...slide }, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 30, 14, context)
  const isLast = (i: number) => i === steps.length - 1
  const [{ words, most, ...grid }] = fillGrid(
    { title, room, count: steps.length, perRow: 5, gap: { w: 34, h: 40 } },
    (size, w, perRow) => {
      const [inner, style] = [w - 2 * pad, { ...spaced(size, 1.4), align: 'c' as const }]
      const named = steps.map(({ label, text }, i): NamedWords[] => {
        const [ink, stress] = isLast(i) ? [theme.onAccent, theme.onAccent] : [theme.text, theme.accent]
        return [
          ['Label', m.words(label, inner, { ...style, bold: true, nowrap: true }), ink],
          ['Step', m.words(text, inner, { ...style, stress }), ink],
        ]
      })
      const words = levelled(named, perRow, 6)
      const texts = words.flatMap(({ h, texts }) => [
        ...texts.slice(0, 1),
        { ...style, w: inner, h, paras: texts.flatMap(one => one.paras) },
      ])
      return { words, texts, needed: tallest(words) + 2 * pad }
    },
    context,
  )
  // What the words need wins over the usual share: with 500 of room and `most` at 300, a box that
  // needs 150 is 210 high, and one that needs 240 is 240.
  const h = Math.max(Math.min(most, 0.42 * room.h), grid.needed)
  const top = topIn(room, grid.heightWith(h))
  // An arrow belongs to the step it leads to, so the first step has none.
  const boxes = inSteps(words, context, (step, i) => {
    const box = grid.boxAt(i, top, h)
    return [
      i > 0 && arrowTo(box, grid.boxAt(i - 1, top, h), theme.accent),
      isLast(i)
        ? rect(box, theme.accent, { radius: 12 })
        : rect(box, theme.surface, { radius: 12, stroke: theme.line, strokeW: 1 }),
      step.at(box, box.y + (h - step.h) / 2),
    ]
  })
  return { els: layers(title, boxes, caption.at(room.x, top + grid.heightWith(h) + 14)) }
}

/** Into the next row, it turns between the two. */
function arrowTo(box: Box, before: Box, color: string): Layer {
  // With 40 between rows, the way down starts 4 under the box before, turns 24 above this one and
  // ends 4 short of it.
  const [y, from, to, turn] = [middleDown(box), middleAcross(before), middleAcross(box), box.y - 24]
  // Boxes in a row are 34 apart, which leaves 6 free at both ends of the arrow.
  if (box.y === before.y) return arrow([box.x - 28, y], [box.x - 6, y], color, 2)
  return [
    line([from, turn - 12], [from, turn], color, 2),
    line([from, turn], [to, turn], color, 2),
    arrow([to, turn], [to, box.y - 4], color, 2),
  ]
}
