import type { BulletItem } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fitBullets } from '../pieces/fit'
import { bottomOf, contentTop, isUpright, rightOf, topIn, withGap } from '../pieces/geometry'
import { type Caption, captionBlock, isLong, type Media, pickMedia, placeMedia } from '../pieces/media'
import { type Layer, layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { textAt } from '../pieces/text'

const tooMuch = 'too much text beside the figure'
const noteSizes = { from: 18, to: 12 }

export const layoutFigure: Layout<'figure'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 22, context)
  const media = pickMedia(slide)
  if (!media) {
    context.warn('a figure slide needs an image, video, svg, mermaid or html')
    return { els: title }
  }
  const alone = slide.bullets.length === 0
  const above = !alone && (isUpright(room) || isLong(media, room, context))
  const w = alone || above ? room.w : Math.round(room.w * 0.6)
  const caption = captionBlock(slide.caption, w, context, context.frame && (alone || above) ? 'c' : 'l')
  if (above) return { els: layers(title, figureOverNotes(media, caption, slide.bullets, room, context)) }
  const place = { ...room, w, h: room.h - withGap(10, caption) }
  // Beside words a picture begins under the title, as its caption does.
  const figure = { ...placeMedia(media, place, context), ...(!alone && { x: room.x }) }
  const els = layers(title, figure, captionUnder(figure, caption, place, context))
  if (alone) return { els }

  const x = Math.min(room.x + w, Math.max(rightOf(figure), room.x + 0.36 * room.w)) + 32
  const [notes, fits] = fitBullets(context, slide.bullets, { w: rightOf(room) - x, h: room.h }, noteSizes)
  if (!fits) context.warn(tooMuch)
  // On a company's page, what stands side by side begins at one height.
  const isLevel = !!context.frame && notes.h <= bottomOf(room) - figure.y
  const y = isLevel ? figure.y : topIn(room, notes.h + 20)
  return { els: layers(els, textAt('Notes', notes, x, y, context.theme.text)) }
}

/** On the program's own pages, captions begin where what is over them does, as far as they have room there. */
function captionUnder(figure: Box, caption: Caption, room: Box, { frame, m }: LayoutContext): Layer {
  const y = bottomOf(figure) + 10
  const isLine = caption.h > 0 && caption.h <= caption.line + 1
  if (frame || !isLine) return caption.at(room.x, y)
  const x = Math.max(room.x, Math.min(figure.x, rightOf(room) - m.width(caption.paras, caption) - 8))
  const placed = caption.at(x, y)
  return placed && { ...placed, w: rightOf(room) - x }
}

function figureOverNotes(
  media: Media,
  caption: Caption,
  bullets: BulletItem[],
  room: Box,
  context: LayoutContext,
): Layer {
  const most = { ...room, h: 0.6 * room.h - withGap(10, caption) }
  const { h } = placeMedia(media, most, context)
  const used = h + withGap(10, caption) + 26
  const [notes, fits] = fitBullets(context, bullets, { w: room.w, h: room.h - used }, noteSizes)
  if (!fits) context.warn(tooMuch)
  const figure = placeMedia(media, { ...room, y: contentTop(room, used + notes.h, context, 0.4), h }, context)
  return [
    figure,
    captionUnder(figure, caption, room, context),
    textAt('Notes', notes, room.x, figure.y + used, context.theme.text),
  ]
}
