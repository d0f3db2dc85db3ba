// Slides that are made of the company's own pages.

import { bareLetters, isRecord, oneOf } from '../../../shared/basics/values'
import {
  type ColumnContent,
  type LayoutFields,
  type PlaceContent,
  type PlacedLayout,
  slideLayouts,
} from '../../../shared/slides/deck'
import type { PagePlace, TemplatePage } from '../../../shared/slides/template-pages'
import { normalizeColumnContent } from './content'
import { type Fields, textField, textOf } from './fields'
import type { Place } from './place'

/** The page that a slide names, as its design or as its layout. One of the usual layouts has no places to fill. */
export function pageNamed(slide: Fields, pages: TemplatePage[] = []): TemplatePage | undefined {
  const layout = textOf(slide, 200, 'layout')
  // Without places, the name of a usual layout means that layout, even if a page of the template
  // bears the same name. With places it is looked up as a page.
  const isUsual = !slide.places && layout !== 'design' && !!oneOf(slideLayouts, layout)
  const names = isUsual ? [] : [textOf(slide, 200, 'design'), layout].map(bareLetters)
  // The design is tried before the layout, and an empty name is skipped, as it could otherwise
  // match a page whose name has no letters left.
  return names.flatMap(name => (name && pages.find(page => bareLetters(page.name) === name)) || [])[0]
}

type PlacedReader = (written: Fields, place: Place) => PlacedLayout | null

/** Reads what goes into the places of a page, one after the other. */
export function normalizeDesign(
  slide: Fields,
  place: Place,
  placedLayout: PlacedReader,
): (Partial<LayoutFields['design']> & { title: string }) | null {
  const page = pageNamed(slide, place.page.pages)
  if (!page) return place.fault(`the template has no page "${textOf(slide, 200, 'design')}"`)
  const rest = page.places.filter(({ kind }) => kind !== 'title')
  const hasTitle = rest.length < page.places.length
  // A copy, because the title may be shifted off below and the caller's array must stay whole. A
  // single value counts as the content of the first place.
  const written = Array.isArray(slide.places) ? [...slide.places] : slide.places ? [slide.places] : []
  // Some write the title among the rest.
  const isAmongThem = hasTitle && written.length > rest.length && (!slide.title || written[0] === slide.title)
  // This must come before the places are filled: with 4 entries for 3 places the shift leaves
  // exactly 3, while a later one would put each entry a place too far.
  const title = textField(isAmongThem ? written.shift() : slide.title, 300)
  const places = place
    .first(written, rest.length)
    .map((content, i) => contentOf(content, rest[i], place.at(`place ${i + 1}`), placedLayout))
  // Gives numbers from 1 in the same count as the messages above: an empty second place is told as
  // 2.
  const empty = rest.flatMap((one, i) => (one.isFoot || hasContent(places[i]) ? [] : i + 1))
  // There the drawing may lie.
  if (empty.length > 0 && !slide.html && !slide.elements)
    place.loss(
      `nothing is given for place ${empty.join(', ')} of "${page.name}", which leaves a hole — fill it, or take a page with fewer places`,
    )
  const date = textField(slide.date, 80)
  return { design: page.name, title: hasTitle ? title : '', places, ...(date && { date }) }
}

/**
 * An object with any key counts as content, while an empty object, an empty list and a blank text
 * don't.
 */
const hasContent = (content: unknown) =>
  typeof content === 'object' && content ? Object.keys(content).length > 0 : textField(content) !== ''

function contentOf(
  written: unknown,
  { kind }: Partial<PagePlace> = {},
  place: Place,
  placedLayout: PlacedReader,
): PlaceContent {
  // An empty place still gets an entry, so that the contents after it stay in line with their
  // places.
  if (!hasContent(written)) return {}
  const layout = isRecord(written) && placedLayout(written, place)
  if (layout) return layout
  // A bare string is taken as a picture's id in a picture place alone; elsewhere the same string
  // is text.
  const isId = kind === 'picture' && typeof written === 'string'
  return normalizeColumnContent(isId ? { image: written } : written, place)
}

/** For a deck that is no longer in a template: the nearest of the other layouts. */
export function inUsualLayout({ design: _, places, layout: __, ...slide }: Fields): Fields {
  // A drawing decides the layout by itself, html before elements, and what was in the places is
  // not carried over.
  if (slide.html || slide.elements) return { ...slide, layout: slide.html ? 'html' : 'canvas' }
  const contents = (Array.isArray(places) ? places : []).filter(hasContent)
  // The first content that is neither text nor bullets, such as a chart or a picture, is what the
  // new layout is built around.
  const shown = contents.find(one => isRecord(one) && !one.text && !one.bullets) as ColumnContent | undefined
  const words = contents.flatMap(one => (one === shown ? [] : isRecord(one) ? (one.bullets ?? one.text) : one)).flat()
  if (shown && 'layout' in shown) return { ...slide, ...shown }
  if (shown && words.length > 0) return { ...slide, layout: 'two-column', left: { bullets: words }, right: shown }
  if (shown) return { ...slide, ...shown }
  // With words alone the title decides: without one they become a statement, one line for each;
  // with one they become bullets, or a section if there are none.
  if (!slide.title) return { ...slide, layout: 'statement', statement: words.join('\n') }
  return words.length > 0 ? { ...slide, layout: 'bullets', bullets: words } : { ...slide, layout: 'section' }
}
