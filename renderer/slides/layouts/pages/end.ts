/*
 * Lays the closing slide. Where the template has a cover or end frame with a title, the words go
 * there; otherwise title, subtitle and contact are centred as one block on the slide's ground. The
 * texts are measured before anything is placed, since their joint height decides where the first
 * one starts.
 */
import type { Layout } from '../context'
import { withGap } from '../pieces/geometry'
import { bar, layers, rect } from '../pieces/shapes'
import { untitled } from '../pieces/slide-title'
import { given, heading, textAt } from '../pieces/text'
import { groundOf } from './ground'
import { templateTitleSlide } from './template-title'

const x = 100

export const layoutEnd: Layout<'end'> = (written, context) => {
  const { m, frame, page } = context
  const slide = { ...written, title: written.title || context.say('谢谢', 'Thank you') }
  if (!slide.title) context.warn(untitled)
  if (frame?.title && (frame.role === 'cover' || frame.role === 'end')) {
    return templateTitleSlide({ ...slide, lines: given(...(slide.contact?.split('\n') ?? [])) }, frame.title, context)
  }

  const { ground, ink } = groundOf(slide.background, context)
  const w = page.w - 2 * x
  const title = m.words(slide.title, w, { ...heading, size: 44, line: 56, align: 'c' })
  const subtitle = m.words(slide.subtitle, w, { size: 18, line: 26, align: 'c' })
  const contact = m.words(slide.contact, w, { size: 14, line: 20, align: 'c' })
  const words = title.h + withGap(16, subtitle)
  // The block sits 10 above the middle. The gaps of 16 and 40 counted here come back in the
  // positions below; change them together, or the block is no longer centred.
  const y = (page.h - words - withGap(40, contact)) / 2 - 10
  const els = layers(
    ground,
    textAt('Title', title, x, y, ink.text),
    textAt('Subtitle', subtitle, x, y + title.h + 16, ink.muted),
    contact.h > 0 && bar({ x: page.w / 2 - 20, y: y + words + 18, w: 40, h: 3 }, ink.accent),
    textAt('Contact', contact, x, y + words + 40, ink.muted),
    !ground && rect({ x: 0, y: page.h - 10, w: page.w, h: 10 }, ink.accent),
  )
  return { els, bare: true }
}
