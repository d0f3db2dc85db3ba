import type { Layout } from '../context'
import { fitText } from '../pieces/fit'
import { bottomOf, rightOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { bar, layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, paragraph, textAt } from '../pieces/text'

export const layoutChart: Layout<'chart'> = ({ title: name, chart, takeaway, caption: note }, context) => {
  const { theme } = context
  const [title, room] = underTitle(name, 22, context)
  const w = takeaway ? Math.round(room.w * 0.64) : room.w
  const caption = captionBlock(note, w, context)
  const box = { ...room, w, h: room.h - withGap(10, caption) }
  const els = layers(title, { t: 'chart', ...box, chart }, caption.at(box.x, bottomOf(box) + 10))
  if (!takeaway) return { els }

  const x = rightOf(box) + 36
  const beside = { w: rightOf(room) - x, h: box.h }
  const [words] = fitText(context, [paragraph(takeaway, theme.accent)], beside, { from: 22, to: 14 }, heading)
  const y = topIn(box, words.h)
  const stroke = bar({ x: x - 18, y: y + 4, w: 3, h: Math.max(10, words.h - 8) }, theme.accent)
  return { els: layers(els, withStep(1, context, stroke, textAt('Takeaway', words, x, y, theme.text))) }
}
