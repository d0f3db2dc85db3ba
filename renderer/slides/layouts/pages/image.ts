import type { Layout } from '../context'
import { onPhoto, veilColor } from '../pieces/ink'
import { coverImage, pickMedia } from '../pieces/media'
import { layers, rect } from '../pieces/shapes'
import { heading, textAt } from '../pieces/text'

export const layoutImage: Layout<'image'> = (slide, context) => {
  const media = pickMedia(slide)
  if (media?.kind !== 'image' && media?.kind !== 'video') {
    context.warn('an image slide needs an image or a video')
    return { els: [], bare: true }
  }
  const { page } = context
  const src = media.value
  const w = page.w - 144
  const title = context.m.words(slide.title, w, { ...heading, size: 30, line: 40, stress: onPhoto.accent })
  const text = context.m.words(slide.text, w, { size: 17, line: 25, stress: onPhoto.accent })
  const words = title.h + text.h + (title.h && text.h ? 10 : 0)
  const veil = Math.min(page.h, 2 * words + 150)
  const els = layers(
    media.kind === 'image' ? coverImage(src, page, context) : { t: 'video', ...page, src },
    words > 0 &&
      rect({ x: 0, y: page.h - veil, w: page.w, h: veil }, veilColor, { alpha: 0.78, fade: 'up', name: 'Veil' }),
    textAt('Title', title, 72, page.h - 52 - words, onPhoto.text),
    textAt('Text', text, 72, page.h - 52 - text.h, onPhoto.muted),
  )
  return { els, bare: true }
}
