import type { Step } from '../../../../shared/slides/deck'
import type { TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout } from '../context'
import { fill } from '../pieces/fit'
import { columnsIn, limited, tallest, topIn } from '../pieces/geometry'
import { arrow, inSteps, layers, rect } from '../pieces/shapes'
import { overCaption } from '../pieces/slide-title'
import { given, paragraph, spaced, textAt } from '../pieces/text'

const pad = 14
const rowGap = 40

export const layoutPipeline: Layout<'pipeline'> = ({ steps, ...slide }, context) => {
  const { m, theme } = context
  const [title, room, caption] = overCaption(slide, 30, 14, context)
  const rows = Math.ceil(steps.length / 5)
  const perRow = Math.ceil(steps.length / rows)
  const { w, left } = columnsIn(room, perRow, 34)
  const isLast = (i: number) => i === steps.length - 1
  const heightWith = (boxH: number) => boxH * rows + (rows - 1) * rowGap
  const paras = steps.map((step, i) => stepParas(step, isLast(i) ? theme.onAccent : theme.accent))
  const [blocks] = fill({
    sizes: { from: 15, to: 11, step: 0.5 },
    title,
    measure: size => paras.map(words => m.text(words, w - 2 * pad, spaced(size, 1.4))),
    heightOf: measured => heightWith(tallest(measured) + 2 * pad),
    most: room.h,
    suits: measured => measured.every(({ h, line }) => h < 3.5 * line),
  })

  const most = (room.h - (rows - 1) * rowGap) / rows
  const least = limited((0.84 * room.h - (rows - 1) * rowGap) / Math.max(2, rows), 76, w)
  const h = Math.max(Math.min(least, most), tallest(blocks) + 2 * pad)
  const top = topIn(room, heightWith(h))
  const boxes = inSteps(blocks, context, (block, i) => {
    const box = { x: left(i % perRow), y: top + Math.floor(i / perRow) * (h + rowGap), w, h }
    const middle = box.y + h / 2
    return [
      i % perRow > 0 && arrow([box.x - 28, middle], [box.x - 6, middle], theme.accent, 2),
      isLast(i)
        ? rect(box, theme.accent, { radius: 12 })
        : rect(box, theme.surface, { radius: 12, stroke: theme.line, strokeW: 1 }),
      textAt(
        'Step',
        { ...block, valign: 'middle' },
        box.x + pad,
        middle - block.h / 2,
        isLast(i) ? theme.onAccent : theme.text,
      ),
    ]
  })
  return { els: layers(title, boxes, caption.at(room.x, top + heightWith(h) + 14)) }
}

function stepParas({ label, text }: Step, stress: string): TextPara[] {
  return [
    { runs: stressRuns(label, undefined, { bold: true }), align: 'c' },
    ...given(text).map(words => paragraph(words, stress, { align: 'c', before: 6 })),
  ]
}
