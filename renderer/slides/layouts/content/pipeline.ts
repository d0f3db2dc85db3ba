import type { Step } from '../../../../shared/slides/deck'
import type { Box, TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout } from '../context'
import { middleAcross, middleDown, tallest, topIn } from '../pieces/geometry'
import { fillGrid } from '../pieces/grid'
import { arrow, inSteps, type Layer, layers, line, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { given, paragraph, spaced, textAt } from '../pieces/text'

const pad = 14

export const layoutPipeline: Layout<'pipeline'> = ({ steps, ...slide }, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 30, 14, context)
  const isLast = (i: number) => i === steps.length - 1
  const paras = steps.map((step, i) => stepParas(step, isLast(i) ? theme.onAccent : theme.accent))
  const [{ texts, most, ...grid }] = fillGrid(
    { title, room, count: steps.length, perRow: 5, gap: { w: 34, h: 40 } },
    (size, w) => {
      const texts = paras.map(words => m.text(words, w - 2 * pad, spaced(size, 1.4)))
      return { texts, needed: tallest(texts) + 2 * pad }
    },
    context,
  )
  const h = Math.max(Math.min(most, 0.42 * room.h), grid.needed)
  const top = topIn(room, grid.heightWith(h))
  const boxes = inSteps(texts, context, (block, i) => {
    const box = grid.boxAt(i, top, h)
    const ink = isLast(i) ? theme.onAccent : theme.text
    return [
      i > 0 && arrowTo(box, grid.boxAt(i - 1, top, h), theme.accent),
      isLast(i)
        ? rect(box, theme.accent, { radius: 12 })
        : rect(box, theme.surface, { radius: 12, stroke: theme.line, strokeW: 1 }),
      textAt('Step', { ...block, valign: 'middle' }, box.x + pad, box.y + (h - block.h) / 2, ink),
    ]
  })
  return { els: layers(title, boxes, caption.at(room.x, top + grid.heightWith(h) + 14)) }
}

/** Into the next row, it turns between the two. */
function arrowTo(box: Box, before: Box, color: string): Layer {
  const [y, from, to, turn] = [middleDown(box), middleAcross(before), middleAcross(box), box.y - 24]
  if (box.y === before.y) return arrow([box.x - 28, y], [box.x - 6, y], color, 2)
  return [
    line([from, turn - 12], [from, turn], color, 2),
    line([from, turn], [to, turn], color, 2),
    arrow([to, turn], [to, box.y - 4], color, 2),
  ]
}

function stepParas({ label, text }: Step, stress: string): TextPara[] {
  return [
    { runs: stressRuns(label, undefined, { bold: true }), align: 'c' },
    ...given(text).map(words => paragraph(words, stress, { align: 'c', before: 6 })),
  ]
}
