import { messageOf } from '../../../shared/basics/values'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide, SlideElement, TextPlace } from '../../../shared/slides/elements'
import { type OwnLayoutType, ownLayouts } from '../../../shared/slides/own-layouts'
import type { DeckTheme } from '../../../shared/slides/themes'
import { lowered } from '../stage/lowered'
import type { LayoutContext, Placed } from './context'
import { designFeet } from './design/feet'
import { placeWords } from './design/placed-words'
import { isDrawnByHand } from './free/drawn-by-hand'
import { layoutSlide } from './layout-slide'
import { dayElement, footerElements, usualFeet } from './pieces/footer'
import { lineUnderTitle } from './pieces/line-under-title'
import { logosBeside } from './pieces/logos'
import { coverImage } from './pieces/media'
import { fromTheRight, mirrored, readsLeftwards } from './pieces/mirrored'
import { inOutline } from './pieces/outline'
import { houseField, housePanel, onPlate } from './pieces/plates'
import { recurringOn, withShapes } from './pieces/recurring'
import { type Layer, layers } from './pieces/shapes'
import { texFaults } from './pieces/tex-faults'
import { dateIn } from './values/dates'
import { talkOn } from './values/talk'

/** What its layout places, with all that stands around that: the ground, the subtitle, the footer and the number. */
export function wholeSlide(deck: DeckSpec, slide: SlideSpec, number: number, context: LayoutContext): LaidSlide {
  const { frame, theme } = context
  const { els: placed, bare, onSlide } = placedOrEmpty(slide, context)
  const copied = onSlide?.copy ?? frame?.copy
  const { mark } = context
  const counted = mark && numberAt(mark, context)
  const els = layers(placed, subtitleOf(slide, placed, context), counted)
  for (const text of texFaults(els)) context.warn(text)
  const backdrop = !bare && theme.backdrop && { ...coverImage(theme.backdrop, context.page, context), name: 'Backdrop' }
  const { design } = context
  const footer = feetOf(deck, slide, number, bare, context)
  const transition = slide.transition ?? deck.transition
  const notes = slide.notes?.trim()
  const isByHand = isDrawnByHand(slide)
  // Shapes that were given a colour keep it: white may be the accent of a dark page.
  const drawn = isByHand ? els : els.map(element => inAccentOfShapes(element, theme))
  // What the template has the place for content filled with. Who draws a page by hand needs none.
  const isOnPlate = !design && !bare && !isByHand && frame?.role === 'content'
  const own = layers(
    isOnPlate && frame.body?.plate,
    inReadingOrder(slide, { els: drawn, bare }, footer, context).map(keptOnOneLine),
    !design && logosBeside(drawn, context),
  )
  const { part, places = [] } = frame ?? ownLayoutOf(slide, own)
  const recurring = recurringOn(copied?.slide, number, deck.slides.length, context)
  const copy = withShapes(copied, recurring, number)
  if (copy && copy !== frame?.copy) context.keep(copy)
  return {
    els: layers(
      frame ? structuredClone(onSlide?.under ?? frame.under) : backdrop,
      recurring.flatMap(({ els }) => els),
      design ? own : inOutline(own, places),
    ),
    ...(bare && { bare }),
    ...(notes && { notes }),
    ...(transition && transition !== 'none' && { transition }),
    part,
    ...(frame && { theme }),
    ...(copy && { copy: copy.id }),
  }
}

/** The footer, the number and the day. */
function feetOf(
  deck: DeckSpec,
  slide: SlideSpec,
  number: number,
  isBare: boolean | undefined,
  context: LayoutContext,
): SlideElement[] {
  const { design, frame, page } = context
  // Some houses count beside the title, on a field that would be empty without the number.
  const isAtTop = !!design?.number && design.number.box.y < page.h / 2
  const areShown = slide.layout !== 'design' || slide.footer !== false || isAtTop
  const isCover = slide.layout === 'title' && frame?.role === 'cover'
  if (!design) return areShown && (!isBare || isCover) ? footerElements(deck, number, context) : []
  const { usualFeet: usual } = design
  return layers(
    areShown && [designFeet(deck, number, design, context), usual && usualFeet(deck, number, usual, context)],
    !(number === 1 && saysDay(slide, deck)) && dayElement(deck.slides, context),
  )
}

/** Its own words do, so that it needs no other. */
function saysDay(cover: SlideSpec, { slides }: DeckSpec): boolean {
  if (cover.layout !== 'design') return false
  const { places, html, elements, date } = cover
  return !!dateIn(JSON.stringify([places, html, elements])) || (!date && !!talkOn(slides).date)
}

/** On the company's own drawing, it stands as if it was typed there. */
function numberAt(mark: NonNullable<LayoutContext['mark']>, context: LayoutContext): SlideElement {
  const text = placeWords(mark, mark.look, context).at(0)
  const { css } = text.face ?? context.theme.body
  return mark.shapes ? { ...text, y: text.y + lowered(text, css), name: onPlate, nowrap: true } : text
}

/** Covers and the like have their own. */
function subtitleOf({ subtitle }: SlideSpec, els: SlideElement[], context: LayoutContext): Layer {
  const { frame, warn } = context
  if (!subtitle || !frame || frame.role !== 'content') return undefined
  const look = frame.looks?.subtitle
  const line = look && lineUnderTitle(subtitle, look, els, context)
  if (!look) warn(`"${subtitle}" isn't shown: the template has no place for a subtitle there`)
  else if (!line) warn(`"${subtitle}" isn't shown: the title needs its place, too — shorten the title`)
  return line
}

const inOwnColor = [houseField, housePanel, 'Logo']

function inAccentOfShapes(element: SlideElement, theme: DeckTheme): SlideElement {
  const { accent, accentOfShapes, accentOfWords, isOpen } = theme
  if (!accentOfShapes || element.tpl || inOwnColor.includes(element.name ?? '')) return element
  const toned = (color: string | undefined) => (color === accent ? accentOfShapes : color)
  if (element.t === 'line') return { ...element, color: toned(element.color) ?? element.color }
  if (element.t !== 'rect' && element.t !== 'ellipse') return element
  // Who draws no boxes has dots in the colour that marks words.
  const fill = isOpen && accentOfWords ? element.fill : toned(element.fill)
  return { ...element, fill, stroke: toned(element.stroke) }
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
  if (layout === 'canvas' || layout === 'design')
    return all.map(one => ((one.t === 'table' || one.t === 'chart') && !one.rtl ? mirrored(one, one) : one))
  if (isPlaced) return [...els.map(fromTheRight), ...footer]
  if (!frame || bare) return all.map(element => mirrored(element, page))
  return [
    ...els.map(element => (element.name === 'Title' || element.tpl ? element : mirrored(element, contentFrame))),
    ...footer,
  ]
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

/** Short words in tight boxes, which another computer's wider font must not break. */
const nowrapNames = new Set([
  'Time',
  'Venue',
  'Value',
  'Tag',
  'Number',
  'Slide Number',
  'Footer',
  'Watermark',
  'Goal Label',
  'Label',
])

/** A text that needs several lines keeps them: on one it would run into its neighbours. */
function keptOnOneLine(element: SlideElement): SlideElement {
  if (element.t !== 'text' || element.paras.length !== 1 || !nowrapNames.has(element.name ?? '')) return element
  return element.h < 1.9 * element.line ? { ...element, nowrap: true } : element
}
