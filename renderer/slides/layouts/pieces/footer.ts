/*
 * Builds the small print at the foot of a slide in one of two ways. With a template's frame, each
 * text goes into the place that the frame has for it, clipped to the page and set smaller if it is
 * too wide. Without one, the footer and number stand at fixed distances from the lower edge, over
 * the theme's band if it has one, and no day is drawn.
 */
import { ellipsize } from '../../../../shared/basics/values'
import type { Align, DeckSpec } from '../../../../shared/slides/deck'
import type { SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { withFaces } from '../../deck/template-theme'
import type { LayoutContext } from '../context'
import { limited, overlapOf } from './geometry'
import { type Layer, layers, rect } from './shapes'
import { plain, spaced, textAt } from './text'
import { reserve } from './whole-words'

/** Footer, day and number. A template's layout has places for them, or they are left out. */
export function footerElements(deck: DeckSpec, number: number, context: LayoutContext): SlideElement[] {
  const { theme, page, frame } = context
  const { x, w } = context.contentFrame
  const words = plain(footerOf(deck))
  const count: TextPara[] = [{ runs: [{ text: String(number), isPageNumber: true }] }]
  // This returns early, so the theme's band is never drawn over a template's page.
  if (frame) {
    return layers(
      frame.foot && placeholderText('Footer', words, frame.foot, context),
      frame.date && placeholderText('Date', plain(dateOf(deck)), frame.date, context),
      frame.num && placeholderText('Slide Number', count, frame.num, context),
    )
  }
  const small = { size: 10, line: 14, h: 16, nowrap: true }
  // The texts end 12 above the page's lower edge, which leaves 8 between them and the band. The
  // number's box ends where the content does: with x 40 and w 880, it runs from 840 to 920.
  return layers(
    theme.band && rect({ x: 0, y: page.h - 4, w: page.w, h: 4 }, theme.accent, { name: 'Rule' }),
    textAt('Footer', { ...small, paras: words, w: 600 }, x, page.h - 28, theme.muted),
    textAt('Slide Number', { ...small, paras: aligned(count, 'r'), w: 80 }, x + w - 80, page.h - 28, theme.muted),
  )
}

/**
 * The title stands in only for a footer that is undefined. An empty one stays empty.
 */
export const footerOf = ({ title, footer = title }: DeckSpec) => ellipsize(footer.trim(), 60)

/**
 * The first day that is filled in counts, whichever slide has it; without one, this is an empty
 * string.
 */
export const dateOf = ({ slides }: DeckSpec) =>
  slides.map(slide => ('date' in slide && slide.date) || '').find(Boolean) ?? ''

const aligned = (paras: TextPara[], align: Align) => paras.map(para => ({ ...para, align }))

/** In one line, which is as small as its place needs it. Some places reach off the page, or hide it there. */
function placeholderText(name: string, paras: TextPara[], box: FrameBox, { m, theme, page }: LayoutContext): Layer {
  const { align = 'l', bold, anchor: valign = 'middle', color = theme.muted } = box
  const { x, y, w, h } = overlapOf(box, page)
  // A place wholly off the page shares no width or no height with it, and gets no text.
  if (!w || !h) return undefined
  const look = { bold, valign, nowrap: true, face: withFaces(theme.body, { latin: box.typeface }) }
  const usual = limited(box.size ?? 10, 7, 18)
  // Width grows in step with size, so one measurement at the usual size is enough. Leaving
  // `reserve` aside, words 200 wide in a place of 150 go from 10 to 7.5. Short words aren't
  // enlarged, and a width of 0 gives Infinity, which the upper limit turns into the usual size.
  const size = limited((usual * reserve * w) / m.width(paras, { ...look, ...spaced(usual, 1.3) }), 7, usual)
  return textAt(name, { ...look, ...spaced(size, 1.3), paras: aligned(paras, align), w, h }, x, y, color)
}
