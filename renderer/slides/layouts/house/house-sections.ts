import type { PlaceContent, SlideOf, SlideSpec } from '../../../../shared/slides/deck'
import type { DeckDesigns } from '../../../../shared/slides/template-designs'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'
import { given } from '../pieces/text'

/** Where the company has no page for them, sections open as the deck does, with the name and the pictures of its cover. */
export function asHouseSection(
  slide: SlideSpec,
  cover: SlideSpec | undefined,
  { section }: Pick<TemplateFrames, 'section'>,
  { filled, houseNames = [] }: DeckDesigns,
): SlideOf<'design'> | undefined {
  if (slide.layout !== 'section' || section || slide.background || slide.kicker) return undefined
  const design = cover?.layout === 'design' ? filled.get(cover.design) : undefined
  if (cover?.layout !== 'design' || !design?.filled) return undefined
  const { number, title, subtitle = '', notes, transition } = slide
  // A cover with a title alone says nothing of the others.
  const looks = design.places.filter(({ kind }) => kind !== 'title')
  const places = looks.map((_, i): PlaceContent => cover.places?.[i] ?? {})
  const isName = (place: PlaceContent) => 'text' in place && houseNames.includes(place.text ?? '')
  const main = places.findIndex((place, i) => looks[i]?.kind === 'text' && !isName(place))
  if (subtitle && main < 0) return undefined
  return {
    layout: 'design',
    design: cover.design,
    title: given(number, title).join('  '),
    places: places.map((place, i) => (isName(place) ? place : i === main && subtitle ? { text: subtitle } : {})),
    notes,
    transition,
  }
}

/** Or else on the page that the company has for a single sentence. */
export function asSentence(
  slide: SlideSpec,
  { section }: Pick<TemplateFrames, 'section'>,
  { forWords }: DeckDesigns,
): SlideSpec {
  if (slide.layout !== 'section' || !forWords?.statement || (section && !section.isForLack)) return slide
  const { number, title, subtitle, background, kicker, notes, transition } = slide
  const statement = given(number, title).join('  ')
  return { layout: 'statement', statement, source: subtitle, background, kicker, notes, transition }
}
