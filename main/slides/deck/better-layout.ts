// Slides that do better in another layout than in the one they were written in.

import { asText, isRecord } from '../../../shared/basics/values'
import type { PlaceContent } from '../../../shared/slides/deck'
import { isSource } from '../../../shared/slides/sources'
import type { DesignPlace, NamedDesign } from '../../../shared/slides/template-designs'
import { isContent, layoutToPlace, usualDesign } from './design'
import { entryText, type Fields, linesOf } from './fields'
import { isEmpty, suitsWell } from './fitting-places'

/** For a deck that is no longer in a template: the nearest of the other layouts. */
export function inUsualLayout({ design: _, places, ...slide }: Fields): Fields {
  if (slide.html || slide.elements) return { ...slide, layout: slide.html ? 'html' : 'canvas' }
  const listed = Array.isArray(places) ? places : []
  const drawn = listed.find(one => isRecord(one) && !!one.layout)
  if (drawn) return { ...slide, ...drawn }
  const contents = listed.filter(one => one && (!isRecord(one) || isContent(one)))
  const shown = contents.find(one => isRecord(one) && !one.text && !one.bullets)
  const words = contents.flatMap(one => (one === shown ? [] : isRecord(one) ? (one.bullets ?? one.text) : one)).flat()
  const pairs = shown || !slide.title ? undefined : pairsAmong(words)
  if (pairs) return { ...slide, ...pairs }
  if (!slide.title) return { ...slide, layout: 'statement', statement: words.map(asText).join('\n') }
  if (words.length === 0) return shown ? { ...slide, ...shown, layout: undefined } : { ...slide, layout: 'section' }
  return shown
    ? { ...slide, layout: 'two-column', left: shown, right: { bullets: words } }
    : { ...slide, layout: 'bullets', bullets: words }
}

/** Where the usual design has a place for it, the source that another layout names stands there. */
export function withSourceInPlace(slide: Fields, designs: NamedDesign[]): Fields {
  const usual = usualDesign(designs)
  const rest = restOf(usual)
  const isForSource = ({ kind, prompt = '' }: DesignPlace) => kind === 'text' && isSource.test(prompt)
  const name = ['source', 'caption', 'note', 'footnote'].find(name => isSource.test(asText(slide[name])))
  if (!usual || !name || !layoutToPlace(slide) || slide.design || slide.places || !rest.some(isForSource)) return slide
  const { [name]: source, subtitle = '', ...own } = slide
  const places = rest.map((place, i) =>
    isForSource(place) ? source : i === 0 && place.kind === 'text' ? subtitle : '',
  )
  return { ...own, design: usual.name, places }
}

/** Headings with what stands under each, and perhaps a line of another kind before them. */
function pairsAmong(words: unknown[]): Fields | undefined {
  const texts = words.map(asText).filter(text => !/^\d{1,2}$/.test(text.trim()))
  const headed = headedCards(texts)
  if (headed) return headed
  const [first, ...rest] = texts.length % 2 > 0 ? texts : ['', ...texts]
  const cards = rest.flatMap((title, i) => (i % 2 > 0 ? [] : { title, text: rest[i + 1] ?? '' }))
  const isHeaded = cards.every(({ title, text }) => title.length <= 40 && title.length < text.length)
  const [left, right, ...more] = cards
  if (!left || !right || cards.length > 6 || !isHeaded) return undefined
  const kicker = first || undefined
  // Cards count their headings, which two don't need.
  if (more.length > 0) return { layout: 'cards', cards, kicker }
  const sides = { left: { text: left.text }, right: { text: right.text } }
  return { layout: 'two-column', ...sides, leftTitle: left.title, rightTitle: right.title, kicker }
}

/** Each of the texts has its heading in a line of its own. Whom to ask is none of them, but stands below. */
function headedCards(texts: string[]): Fields | undefined {
  const last = texts.at(-1) ?? ''
  const kicker = last.includes('@') ? last.split('\n').join(' · ') : undefined
  const cards = texts.slice(0, kicker ? -1 : undefined).map(text => {
    const [title = '', ...more] = text.split('\n')
    return { title, text: more.join('\n') }
  })
  const isHeaded = cards.every(({ title, text }) => title.length <= 40 && !!text)
  return isHeaded && cards.length > 2 && cards.length <= 6 ? { layout: 'cards', cards, kicker } : undefined
}

/**
 * A finished slide that is made around a picture has a hole without one. Answers what else the slide can be, if it would
 * have that: another of the template's designs, or the nearest of the usual layouts.
 */
export function withoutHole(
  { design: name, places = [], ...slide }: Fields & { places?: PlaceContent[] },
  designs: NamedDesign[],
): { slide: Fields; design: string; lacks: string } | undefined {
  const design = designs.find(one => one.name === name)
  const hole = restOf(design).find((place, i) => place.isNeeded && isEmpty(places[i] ?? {}))
  if (!design?.slide || !hole) return undefined
  const filled = places.filter(content => !isEmpty(content))
  // Covers and last pages are no place for it.
  const other = designs.slice(1, -1).find(one => {
    const rest = restOf(one)
    const suits = (content: PlaceContent, i: number) => !!rest[i] && suitsWell(content, rest[i])
    return one.slide && !one.end && rest.length === filled.length && filled.length > 0 && filled.every(suits)
  })
  const written = { ...slide, places: filled }
  const cover = design === designs[0] && onCover(written)
  // The other layouts have a foot of their own.
  const said = places.filter((content, i) => !isEmpty(content) && !isAtFoot(restOf(design)[i], designs))
  const usual = () => inUsualLayout({ ...slide, places: said })
  return {
    slide: cover ? cover : other ? { ...written, layout: 'design', design: other.name } : usual(),
    design: design.name,
    lacks: hole.kind,
  }
}

/** In small letters, most slides said the same there. */
export function isAtFoot(place: DesignPlace | undefined, designs: NamedDesign[]): boolean {
  const isSame = ({ prompt }: DesignPlace) => prompt === place?.prompt
  return !!place?.isSmall && !!place.prompt && designs.filter(({ places }) => places.some(isSame)).length > 2
}

/** There its own pictures stay. */
function onCover({ places, ...slide }: Fields & { places: PlaceContent[] }): Fields | undefined {
  const lines = places.flatMap(content => {
    if ('layout' in content) return []
    const { text, bullets } = content
    return bullets ? bullets.map(entry => entryText(entry)) : linesOf(text ?? '')
  })
  const [authors, affiliation, venue, ...date] = lines
  const isOfWords = places.every(content => !('layout' in content) && (content.text || content.bullets))
  return isOfWords ? { ...slide, layout: 'title', authors, affiliation, venue, date: date.join(' · ') } : undefined
}

/** The places that a slide has to fill. */
export const restOf = (design: NamedDesign | undefined) =>
  design?.places.filter(({ kind, housePicture }) => kind !== 'title' && !housePicture) ?? []
