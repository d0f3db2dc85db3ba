import type { DeckSpec, PlaceContent } from '../../../shared/slides/deck'
import { stretchesFor } from '../../../shared/slides/redrawn-numbers'
import type { TemplateParts } from '../../../shared/slides/template'
import { type DesignPlace, isInOrder, type NamedDesign, standsOnLayout } from '../../../shared/slides/template-designs'

/**
 * A slide that leaves the last parts of its design empty is in one with as many parts as it has, and one without the line
 * below them has them a little lower. Bars are as long as its numbers say, and the house's pictures stay.
 */
export function inFewerParts<Job extends { deck: DeckSpec; template?: TemplateParts }>(job: Job): Job {
  const { deck, template } = job
  const fewer = new Map<string, NamedDesign>()
  const slides = deck.slides.map(slide => {
    if (slide.layout !== 'design') return slide
    const design = template?.designs?.find(({ name }) => name === slide.design)
    if (!design) return slide
    const written = withItsPictures(design, slide.places ?? [])
    const [own, contents] = design.places[0]?.kind === 'title' ? asManyAsSaid(...written) : written
    if (own === design) return slide
    fewer.set(own.name, own)
    return { ...slide, design: own.name, places: contents }
  })
  if (!template || fewer.size === 0) return job
  return {
    ...job,
    deck: { ...deck, slides },
    template: { ...template, designs: [...(template.designs ?? []), ...fewer.values()] },
  }
}

function asManyAsSaid(design: NamedDesign, written: PlaceContent[]): [NamedDesign, PlaceContent[]] {
  const [smaller, left] = withoutEmptyParts(written, design) ?? [design, written]
  const [denser, places] = withStressed(...withoutEmptyPlaces(left, smaller))
  const [signed, contents] = withItsSigns(withoutLine(denser, places), places)
  return [withNewNumbers(signed, contents), contents]
}

/**
 * The part that stands out is the one whose heading is stressed. With none, all look as usual, but the house may always pick
 * its first step or its goal.
 */
function withStressed(design: NamedDesign, contents: PlaceContent[]): [NamedDesign, PlaceContent[]] {
  const { picked, parts = [], order, places, name } = design
  if (!picked) return [design, contents]
  const owner = contents.map((_, i) => parts.findIndex(part => part.includes(places[i + 1]?.order ?? -1)))
  const isStressed = (content: PlaceContent) =>
    ('text' in content && stressedHead.test(content.text ?? '')) || ('isCurrent' in content && !!content.isCurrent)
  const found = new Set(contents.flatMap((content, i) => (isStressed(content) ? (owner[i] ?? -1) : [])))
  found.delete(-1)
  const [stressed] = found.size === 1 ? found : []
  const isAtEnd = [0, parts.length - 1].includes(order?.[picked.part] ?? picked.part)
  if (stressed === undefined && isAtEnd) return [design, contents]
  return [
    { ...design, name: `${name} picking ${stressed ?? 'none'}`, stressed: stressed ?? 'none' },
    // Its colours say it.
    contents.map((content, i) =>
      owner[i] === stressed && 'text' in content
        ? { ...content, text: content.text?.replace(stressedHead, '$1') }
        : content,
    ),
  ]
}

/** A line over others may be the heading of its part. */
const stressedHead = /^\s*\*\*([^*\n]+)\*\*\s*?(?=\n|$)/

/** Where none of the parts says anything in the place before their last one, that moves up. */
function withoutEmptyPlaces(contents: PlaceContent[], design: NamedDesign): [NamedDesign, PlaceContent[]] {
  const { parts = [], places, shown = parts.length, gone = [], name } = design
  const orders = places.slice(1).map(({ order }) => order)
  const contentAt = (part: number[], at: number) => contents[orders.indexOf(part.at(at) ?? -1)]
  const isUnused =
    parts.length > 0 &&
    parts.every(({ length }) => length > 2) &&
    parts.slice(0, shown).every(part => !isFilled(contentAt(part, -2)) && isFilled(contentAt(part, -1)))
  if (!isUnused) return [design, contents]
  const unused = parts.flatMap(part => part.at(-2) ?? [])
  const isLeft = (order: number) => !unused.includes(order)
  const fuller = {
    ...design,
    name: `${name} without a line in each`,
    places: places.filter(({ order }) => isLeft(order)),
    parts: parts.map(part => part.filter(isLeft)),
    gone: [...gone, ...unused],
    unused,
  }
  return [fuller, contents.filter((_, i) => isLeft(orders[i] ?? -1))]
}

const isFilled = (content: PlaceContent = {}) => Object.values(content).some(Boolean)

function withoutLine(design: NamedDesign, contents: PlaceContent[]): NamedDesign {
  const [, ...places] = design.places
  const isEmpty = places.some(({ isUnderParts }, i) => isUnderParts && !isFilled(contents[i]))
  return isEmpty ? { ...design, name: `${design.name} without its line`, isWithoutLine: true } : design
}

/** What is drawn as long as its old numbers said answers to the new ones. */
function withNewNumbers(design: NamedDesign, contents: PlaceContent[]): NamedDesign {
  const { drawn, places, name } = design
  if (!drawn) return design
  const textOf = (place: number) => textIn(contents[places.findIndex(({ order }) => order === place) - 1])
  const said = drawn.places.map(textOf)
  return { ...design, name: `${name} with ${said.join()}`, stretches: stretchesFor(drawn, textOf) ?? 'old' }
}

function textIn(content: PlaceContent = {}): string {
  const [first = ''] = 'bullets' in content ? (content.bullets ?? []) : []
  return ('text' in content && content.text) || (typeof first === 'string' ? first : first.text)
}

/** The little pictures at its parts stay where they are, but for those that the slide has others for. */
const withItsSigns = (design: NamedDesign, contents: PlaceContent[]) =>
  keeping(({ order }) => !!design.signs?.includes(order), design, contents)

/** So does what lies behind its page or along a side of it, and the portrait of somebody who is named again. */
function withItsPictures(design: NamedDesign, contents: PlaceContent[]): [NamedDesign, PlaceContent[]] {
  const rest = design.places.filter(({ kind }) => kind !== 'title')
  const textAt = (place: number) => textIn(contents[rest.findIndex(({ order }) => order === place)])
  const isNamed = ({ person }: DesignPlace) => !!person && textAt(person.order).includes(person.name)
  return keeping(place => !!design.slide && (!!place.housePicture || isNamed(place)), design, contents)
}

function keeping(
  isKept: (place: DesignPlace) => boolean,
  design: NamedDesign,
  contents: PlaceContent[],
): [NamedDesign, PlaceContent[]] {
  const { places, name } = design
  const rest = places.filter(({ kind }) => kind !== 'title')
  const stay = rest.flatMap((place, i) => (isKept(place) && !isFilled(contents[i]) ? place.order : []))
  if (stay.length === 0) return [design, contents]
  return [
    {
      ...design,
      name: `${name} with its pictures ${stay.join()}`,
      places: places.filter(one => !stay.includes(one.order)),
    },
    contents.filter((_, i) => !stay.includes(rest[i]?.order ?? -1)),
  ]
}

function withoutEmptyParts(contents: PlaceContent[], design: NamedDesign): [NamedDesign, PlaceContent[]] | undefined {
  const { parts = [], signs = [], places, name, gone = [], picked } = design
  const [title, ...rest] = places
  const contentOf = (order: number) => contents[rest.findIndex(place => place.order === order)] ?? {}
  const filled = parts.map(part => part.some(order => isFilled(contentOf(order))))
  const count = filled.filter(Boolean).length
  const order = orderWithout(filled, design)
  if (!title || count < 2 || count === parts.length || !order || standsOnLayout(design)) return undefined
  const inOrder = <Part>(all: Part[]) => order.flatMap(i => all.slice(i, i + 1))
  const [shown, leftOut] = [inOrder(parts).slice(0, count), inOrder(parts).slice(count).flat()]
  const portraits = rest.flatMap(({ order, person }) => (person && leftOut.includes(person.order) ? order : []))
  const held = [...parts.flat(), ...signs, ...portraits]
  const others = rest.flatMap(({ order }) => (held.includes(order) ? [] : order))
  const placeOf = (order: number) => places.filter(place => place.order === order)
  const areSaid = (_: unknown, i: number) => filled[i]
  return [
    {
      ...design,
      name: `${name} in ${count} parts${design.things ? ` (${order.join()})` : ''}`,
      places: [title, ...[...shown.flat(), ...others, ...inOrder(signs).slice(0, count)].flatMap(placeOf)],
      parts: inOrder(parts),
      gone: [...gone, ...portraits],
      ...(signs.length > 0 && { signs: inOrder(signs) }),
      ...(picked && {
        picked: { part: order.indexOf(picked.part), rows: picked.rows.map(inOrder) },
      }),
      shown: count,
      order,
    },
    [...parts.filter(areSaid).flat(), ...others, ...signs.filter(areSaid)].map(contentOf),
  ]
}

/**
 * The parts that are shown, and then those that aren't. The last one is often in a colour of its own: it is the one before it
 * that is left out, where they have no order. Where each names the thing over it, any may be.
 */
function orderWithout(filled: boolean[], design: NamedDesign): number[] | undefined {
  const all = [...filled.keys()]
  const count = filled.lastIndexOf(true) + 1
  if (design.things && !isInOrder({ ...design, things: undefined }))
    return [true, false].flatMap(isShown => all.filter(i => filled[i] === isShown))
  if (filled.indexOf(false) < count) return undefined
  return isInOrder(design) ? all : [...all.slice(0, count - 1), ...all.slice(-1), ...all.slice(count - 1, -1)]
}
