import { messageOf } from '../../../shared/basics/values'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide, SlideElement, TextPlace } from '../../../shared/slides/elements'
import { type OwnLayoutType, ownLayouts } from '../../../shared/slides/own-layouts'
import type { LayoutContext, Placed } from './context'
import { isDrawnByHand } from './free/drawn-by-hand'
import { layoutSlide } from './layout-slide'
import { footerElements } from './pieces/footer'
import { coverImage } from './pieces/media'
import { fromTheRight, mirrored, readsLeftwards } from './pieces/mirrored'
import { inOutline } from './pieces/outline'
import { layers } from './pieces/shapes'
import { slideTitle } from './pieces/slide-title'
import { texFaults } from './pieces/tex-faults'
import { spaced, titleSize } from './pieces/text'
import { keptOnOneLine, typeset } from './pieces/typeset'

/** What its layout places, with all that stands around that: the ground, the footer and the number. */
export function wholeSlide(deck: DeckSpec, slide: SlideSpec, number: number, context: LayoutContext): LaidSlide {
  const { frame, theme } = context
  const placed = placedOrEmpty(slide, context)
  const { bare } = placed
  const els = [...(frame ? underItsTitle(slide, placed.els) : placed.els), ...deckTitle(deck, slide, placed, context)]
  for (const text of texFaults(els)) context.warn(text)
  const backdrop = !bare && theme.backdrop && { ...coverImage(theme.backdrop, context.page, context), name: 'Backdrop' }
  const footer = bare ? [] : footerElements(deck, number, context)
  const isByHand = isDrawnByHand(slide)
  const kept = inReadingOrder(slide, { els, bare }, footer, context).map(keptOnOneLine)
  const own = isByHand ? kept : typeset(kept, context)
  const { part, places } = frame ? { part: frame.part, places: [] } : ownLayoutOf(slide, own)
  return {
    els: layers(frame ? structuredClone(frame.under) : backdrop, inOutline(own, places)),
    ...(bare && { bare }),
    part,
    ...(frame?.copy && { copy: frame.copy.id }),
  }
}

/** A company's titles may be small: other words are no larger, unless they are what the slide shows. */
function underItsTitle({ layout }: SlideSpec, els: SlideElement[]): SlideElement[] {
  const isLarge = ['title', 'section', 'statement', 'quote', 'end', 'metrics', 'canvas', 'html'].includes(layout)
  const size = isLarge ? Infinity : titleSize(els.filter(({ name }) => name === 'Title'))
  return els.map(one => (one.t === 'text' && one.size > size ? { ...one, ...spaced(size, one.line / one.size) } : one))
}

/** Where a company's page has a place for a title, an empty one would look forgotten. */
function deckTitle({ title }: DeckSpec, slide: SlideSpec, placed: Placed, context: LayoutContext): SlideElement[] {
  const { frame } = context
  const isEmpty = !placed.bare && !isDrawnByHand(slide) && !placed.els.some(({ name }) => name === 'Title')
  const isLarge = slide.layout === 'section' || (slide.layout === 'end' && !slide.subtitle && !slide.contact)
  const place = isEmpty ? frame?.title : isLarge && frame?.heading
  return frame && place ? slideTitle(title, { ...context, frame: { ...frame, title: place }, warn() {} }).els : []
}

/** What is written from right to left is also laid out so, but for what stands where the template has it. */
function inReadingOrder(
  { layout }: SlideSpec,
  { els, bare }: Placed,
  footer: SlideElement[],
  { page, frame, contentFrame }: LayoutContext,
): SlideElement[] {
  const all = [...els, ...footer]
  const isPlaced = !!frame?.title && frame.role !== 'content'
  // An address may be longer than the thanks over it.
  const telling = isPlaced ? els.filter(({ name }) => name === 'Title' || name === 'Quote') : els
  if (layout === 'html' || !readsLeftwards(telling)) return all
  // The model or the template has placed these, but not their columns and bars.
  if (layout === 'canvas')
    return all.map(one => ((one.t === 'table' || one.t === 'chart') && !one.rtl ? mirrored(one, one) : one))
  if (isPlaced) return [...els.map(fromTheRight), ...footer]
  if (!frame || bare) return all.map(element => mirrored(element, page))
  const isOfTemplate = ({ name = '', tpl }: SlideElement) => !!tpl || ['Title', 'Title Block'].includes(name)
  return [...els.map(element => (isOfTemplate(element) ? element : mirrored(element, contentFrame))), ...footer]
}

/** The layout for a slide of a deck without a template. */
function ownLayoutOf({ layout }: SlideSpec, els: SlideElement[]): { part: OwnLayoutType; places: TextPlace[] } {
  const contents = els.filter(({ name = '' }) => ['Content', 'Column', 'Notes'].includes(name)).length
  const pages: Partial<Record<SlideSpec['layout'], OwnLayoutType>> = {
    title: 'title',
    end: 'title',
    section: 'secHead',
  }
  const part = pages[layout] ?? (['titleOnly', 'obj', 'twoObj'] as const)[contents] ?? 'titleOnly'
  return { part, places: ownLayouts[part].places }
}

function placedOrEmpty(slide: SlideSpec, context: LayoutContext): Placed {
  try {
    return layoutSlide(slide, context)
  } catch (error) {
    context.warn(`could not be laid out (${messageOf(error)})`)
    return { els: [] }
  }
}
