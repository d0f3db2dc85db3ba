/*
 * Places a picture or other media with its caption, and bullets beside or below it. Media without
 * bullets gets the whole room, long media with bullets gets the upper part of it, and the rest
 * shares its width with them. The caption is measured before the figure is placed, because its
 * height comes off the figure's room; the bullets get what is left.
 */
import type { Layout } from '../context'
import { fitBullets } from '../pieces/fit'
import { bottomOf, rightOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock, isLong, pickMedia, placeMedia } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { textAt, titleSize } from '../pieces/text'

export const layoutFigure: Layout<'figure'> = ({ bullets, ...slide }, context) => {
  const [title, room] = underTitle(slide.title, 22, context)
  const media = pickMedia(slide)
  if (!media) {
    context.warn('a figure slide needs an image, video, svg, mermaid or html')
    return { els: title }
  }
  const alone = bullets.length === 0
  const above = !alone && isLong(media, room, context)
  const w = alone || above ? room.w : Math.round(room.w * 0.6)
  const caption = captionBlock(slide.caption, w, context)
  const place = { ...room, w, h: (above ? 0.6 : 1) * room.h - withGap(10, caption) }
  const inMiddle = placeMedia(media, place, context)
  // With words it begins under the title, as its caption does.
  const figure = alone ? inMiddle : { ...inMiddle, x: room.x, ...(above && { y: room.y }) }
  const lastX = Math.max(room.x, rightOf(room) - context.m.width(caption.paras, caption))
  // A caption of one line starts at the left edge of a lone figure, but moves left if it would run
  // out of the room.
  const captionX = alone && caption.h < 1.5 * caption.line ? Math.min(figure.x, lastX) : room.x
  const under = caption.at(captionX, bottomOf(figure) + 10)
  const els = layers(title, figure, under && { ...under, w: Math.min(caption.w, rightOf(room) - captionX) })
  if (alone) return { els }

  // Notes follow the real edge of the figure within limits. In a room 840 wide at x 60, a narrow
  // figure that ends at 200 still puts them at 394.4, and none puts them beyond 596.
  const x = above ? room.x : Math.min(room.x + w, Math.max(rightOf(figure), room.x + 0.36 * room.w)) + 32
  const used = above ? figure.h + withGap(10, caption) + 26 : 0
  const [notes, fits] = fitBullets(
    context,
    bullets,
    { w: rightOf(room) - x, h: room.h - used },
    { from: Math.min(22, context.contentFrame.size ?? 18, titleSize(title)), to: 12 },
  )
  if (!fits) context.warn('too much text beside the figure — fewer points, or shorter ones')
  const y = above ? room.y + used : topIn(room, notes.h + 20)
  return { els: layers(els, textAt('Notes', notes, x, y, context.theme.text)) }
}
