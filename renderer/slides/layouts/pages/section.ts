/*
 * Places a section's title on its own page, by one of two routes. If the template's frame has a
 * title box and isn't a content frame, templateTitleSlide gets the words; otherwise number, accent
 * bar, title and subtitle are measured first and then stacked as one group around the middle of
 * the page.
 */
import { twoDigits } from '../../../../shared/basics/format'
import type { Layout } from '../context'
import { withGap } from '../pieces/geometry'
import { bar, layers } from '../pieces/shapes'
import { heading, plain, textAt } from '../pieces/text'
import { groundOf } from './ground'
import { templateTitleSlide } from './template-title'

const x = 88

export const layoutSection: Layout<'section'> = (slide, context) => {
  const { m, theme, page, frame } = context
  const number = slide.number?.trim() ?? ''
  if (frame?.title && frame.role !== 'content') {
    // The slide's own number wins. Only a frame with a mark fills a blank one from the running
    // part.
    const counted = frame.mark && twoDigits(context.part)
    return templateTitleSlide({ ...slide, number: number || counted }, frame.title, context)
  }

  const { ground, ink } = groundOf(slide.background, context)
  const large = { ...heading, size: 230, line: 280, w: 440, h: 300, paras: plain(number, 'r') }
  const watermark =
    number.length <= 3 && textAt('Watermark', large, page.w - 470, page.h - 330, ground ? ink.text : theme.surface)
  const w = page.w - 296
  const label = { ...heading, size: 16, line: 22, letter: 1, w, h: 22, paras: plain(number) }
  const title = m.words(slide.title, w, { ...heading, size: 36, line: 46, stress: ink.accent })
  const subtitle = m.words(slide.subtitle, w, { size: 18, line: 26 })
  // With a number, its line ends at top + 22, the bar starts at top + 30 and the title at top +
  // 52. Without one, the bar itself starts at top.
  const above = number ? 52 : 22
  const top = (page.h - above - title.h - withGap(14, subtitle)) / 2 - 10
  const y = top + above
  const els = layers(
    ground,
    watermark && (ground ? { ...watermark, alpha: 0.13 } : watermark),
    textAt('Number', label, x, top, ground ? ink.muted : ink.accent),
    bar({ x, y: y - 22, w: 40, h: 4 }, ink.accent, 'Accent'),
    textAt('Title', title, x, y, ink.text),
    textAt('Subtitle', subtitle, x, y + title.h + 14, ink.muted),
  )
  return { els, bare: true }
}
