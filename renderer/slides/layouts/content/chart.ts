import type { Layout } from '../context'
import { fitText } from '../pieces/fit'
import { bottomOf, isUpright, rightOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { bar, layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, paragraph, textAt } from '../pieces/text'

export const layoutChart: Layout<'chart'> = ({ title: name, chart, takeaway, caption: note }, context) => {
  const { theme } = context
  const [title, room] = underTitle(name, 22, context)
  const upright = isUpright(room)
  const w = takeaway && !upright ? Math.round(room.w * 0.64) : room.w
  const caption = captionBlock(note, w, context)
  const box = { ...room, w, h: Math.min(room.h - withGap(10, caption), upright ? 0.8 * w : Infinity) }
  const els = layers(title, { t: 'chart', ...box, chart }, caption.at(box.x, bottomOf(box) + 10))
  if (!takeaway) return { els }

  const below = bottomOf(box) + withGap(10, caption) + 36
  const place = upright
    ? { ...room, x: room.x + 18, y: below, w: room.w - 18, h: bottomOf(room) - below }
    : { ...box, x: rightOf(box) + 36, w: room.w - w - 36 }
  const [words] = fitText(context, [paragraph(takeaway, theme.accent)], place, { from: 22, to: 14 }, heading)
  const y = upright ? place.y : topIn(place, words.h)
  const stroke = bar({ x: place.x - 18, y: y + 4, w: 3, h: Math.max(10, words.h - 8) }, theme.accent)
  return { els: layers(els, withStep(1, context, stroke, textAt('Takeaway', words, place.x, y, theme.text))) }
}
