/*
 * Fills the page with a picture, or with the video where there is no image, and sets title and
 * text at its foot over a fading veil. The words are stacked upwards from 52 above the lower edge,
 * so both are measured first.
 */
import type { Layout } from '../context'
import { onPhoto, veilColor } from '../pieces/ink'
import { coverImage } from '../pieces/media'
import { layers, rect } from '../pieces/shapes'
import { heading, textAt } from '../pieces/text'

export const layoutImage: Layout<'image'> = (slide, context) => {
  const { page } = context
  const { image, video = '' } = slide
  const w = page.w - 144
  const title = context.m.words(slide.title, w, { ...heading, size: 30, line: 40, stress: onPhoto.accent })
  const text = context.m.words(slide.text, w, { size: 17, line: 25, stress: onPhoto.accent })
  const words = title.h + text.h + (title.h && text.h ? 10 : 0)
  // Title 40, gap 10 and text 25 make 75, so the veil is 300 high, and never higher than the page.
  const veil = Math.min(page.h, 2 * words + 150)
  const els = layers(
    image ? coverImage(image, page, context) : { t: 'video', ...page, src: video },
    words > 0 &&
      rect({ x: 0, y: page.h - veil, w: page.w, h: veil }, veilColor, { alpha: 0.78, fade: 'up', name: 'Veil' }),
    textAt('Title', title, 72, page.h - 52 - words, onPhoto.text),
    textAt('Text', text, 72, page.h - 52 - text.h, onPhoto.muted),
  )
  return { els, bare: true }
}
