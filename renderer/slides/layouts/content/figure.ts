import type { Layout } from '../context'
import { fitBullets } from '../pieces/fit'
import { bottomOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock, pickMedia, placeMedia } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { textAt } from '../pieces/text'

export const layoutFigure: Layout<'figure'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 22, context)
  const media = pickMedia(slide)
  if (!media) {
    context.warn('a figure slide needs an image, video, svg, mermaid or html')
    return { els: title }
  }
  const alone = slide.bullets.length === 0
  const w = alone ? room.w : Math.round(room.w * 0.6)
  const caption = captionBlock(slide.caption, w, context, alone ? 'c' : 'l')
  const figure = placeMedia(media, { ...room, w, h: room.h - withGap(10, caption) }, context)
  const els = layers(title, figure, caption.at(room.x, bottomOf(figure) + 10))
  if (alone) return { els }

  const [notes, fits] = fitBullets(context, slide.bullets, { w: room.w - w - 32, h: room.h }, { from: 18, to: 12 })
  if (!fits) context.warn('too much text beside the figure')
  return { els: layers(els, textAt('Notes', notes, room.x + w + 32, topIn(room, notes.h + 20), context.theme.text)) }
}
