import { asText } from '../../../shared/basics/values'
import type { Size } from '../../../shared/slides/elements'
import { named } from '../../../shared/slides/layout-names'
import { isFarewell, saysContact } from '../../../shared/slides/old-talk'
import type { DesignPlace, NamedDesign } from '../../../shared/slides/template-designs'
import { isAtFoot, restOf } from './better-layout'
import { type Fields, linesOf, present } from './fields'
import type { DeckPage } from './place'

/**
 * How much longer than the company's places for them words may be, which are then set smaller. A cover that was drawn on its
 * slide is worth more than larger words: its layout has neither its picture nor its drawings.
 */
const mostOverfull = { title: 5, text: 1.3, onDrawnCover: 4 }

/**
 * A cover or an end, as the company has its own: with its name, its pictures and its drawings. None where its places are for
 * something else than is said, or have less room.
 */
export function onOwnEnd(
  written: Fields,
  layout: unknown,
  { designs = [], houseNames = [], closing, ...page }: Partial<DeckPage> = {},
): Fields | undefined {
  if (layout === 'section') return onOwnChapter(written, designs)
  if ((layout !== 'title' && layout !== 'end') || present(written, 'background', 'image', 'picture')) return undefined
  const title = asText(written.title)
  const [cover] = designs.filter(({ end }) => end !== 'last')
  const covers = cover && (cover.slide || cover.places.some(place => showsWithin(place, page))) ? [cover] : []
  const asks = present(written, 'contact') || mailAddress.test(asText(written.subtitle))
  const forEnd = asks ? designs : designs.filter(design => !isForContact(design) || !isUsualPage(design, designs))
  const closings = forEnd.filter(({ name }) => name === closing)
  for (const design of layout === 'title' ? covers : [...lastPages(forEnd), ...closings, ...covers]) {
    const places = wordsOnEnd(written, design, { designs, houseNames })
    if (!title || !places || (design.places[0]?.letters ?? 0) * mostOverfull.title < title.length) continue
    const { notes, script, transition } = written
    return { layout: 'design', design: design.name, title, places, notes, script, transition }
  }
  return undefined
}

/** The usual cover keeps only pictures that fill one side of the page. */
const showsWithin = ({ housePicture, extent }: DesignPlace, { w = 0, h = 0 }: Partial<Size>) =>
  !!housePicture && !!extent && extent.w < 0.9 * w && extent.h < 0.9 * h

/** A layout for them on which the company has a picture: there it stays. */
function onOwnChapter(written: Fields, designs: NamedDesign[]): Fields | undefined {
  const design = designs.find(
    ({ slide, name, places }) => !slide && named.section.test(name) && places.some(({ housePicture }) => housePicture),
  )
  const places = restOf(design)
  const isForNumber = ({ kind, letters }: DesignPlace) =>
    kind === 'figure' || (kind === 'text' && letters <= mostOfNumber)
  const [main, ...others] = places.filter(place => !isForNumber(place))
  const [number, subtitle] = [written.number, written.subtitle].map(text => asText(text).trim())
  const isHeld = others.length === 0 && main?.kind !== 'picture' && (!subtitle || !!main)
  if (!design || !isHeld || present(written, 'background', 'image', 'picture')) return undefined
  const { notes, script, transition } = written
  const texts = places.map(place => (place === main ? subtitle : number))
  const title = places.some(isForNumber) ? written.title : [number, asText(written.title)].filter(Boolean).join('  ')
  return { layout: 'design', design: design.name, title, places: texts, notes, script, transition }
}

const mostOfNumber = 5

const forContact = /kontakt|conta[ck]?t|контакт|联系|聯絡|連絡|연락/i
const backCover = /back (cover|page)|rückseite|contraportada|contracapa/i
const asksForAddress = /e-?mail|^(address|adress?e?|direcci[oó]n|indirizzo|endereço)\b/i

const isForContact = ({ name, places }: NamedDesign) =>
  forContact.test(name) || places.some(({ prompt = '' }) => asksForAddress.test(prompt))

/** Its title is that of other pages: without what it is for, it is an empty one of these, and no closing page. */
function isUsualPage({ slide, places: [title] }: NamedDesign, designs: NamedDesign[]): boolean {
  const isLike = ({ slide, places: [other] }: NamedDesign) =>
    !slide && other?.letters === title?.letters && other?.prompt === title?.prompt
  return !slide && designs.filter(isLike).length > 2
}

/** A page with room for more letters is for what the company says next. */
const mostOnThanks = 350

/** The best first. Many a talk ends on a usual page. */
function lastPages(designs: NamedDesign[]): NamedDesign[] {
  const isThanks = ({ places }: NamedDesign) => isFarewell(places[0]?.prompt ?? '')
  const isForEnd = (design: NamedDesign) =>
    isThanks(design) ||
    isFarewell(design.name) ||
    named.end.test(design.name) ||
    backCover.test(design.name) ||
    isForContact(design)
  const isBrief = ({ places }: NamedDesign) =>
    places.every(({ kind, letters }) => kind !== 'text' || letters < mostOnThanks)
  const saysAddress = ({ places }: NamedDesign) => places.some(hasAddress)
  const own =
    designs.find(one => one.end === 'last' && isBrief(one)) ??
    designs.findLast(one => one.slide && isThanks(one)) ??
    designs.findLast(one => one.slide && !one.end && one.places.length < 4 && saysAddress(one))
  const layout = designs.findLast(one => !one.slide && one.places[0]?.kind === 'title' && isForEnd(one))
  return [own, layout].flatMap(design => (design && !isForSeveral(design) ? design : []))
}

const hasAddress = ({ prompt = '' }: DesignPlace) => mailAddress.test(prompt)

/** With people beside each other: a lone line would stand where one of them had the name. */
const isForSeveral = ({ places }: NamedDesign) => places.filter(hasAddress).length > 1

const mailAddress = /[^\s@]@[^\s@]+\.\p{L}/u

const isYear = ({ prompt = '' }: DesignPlace) => /^(?:19|20)\d\d$/.test(prompt)

const hasYear = /(?<!\d)(?:19|20)\d\d(?!\d)/

/** With no other word than its month. */
const isDay = /^\P{L}*\p{L}*\P{L}*$/u

const mostNextToTitle = 40

/** What goes into each place after the title's. */
function wordsOnEnd(
  written: Fields,
  design: NamedDesign,
  { designs, houseNames }: { designs: NamedDesign[]; houseNames: string[] },
): string[] | undefined {
  const all = design.places.filter(({ kind }) => kind !== 'title')
  const isOfHouse = ({ prompt = '' }: DesignPlace) => houseNames.includes(prompt)
  const inParts = design.parts?.flat() ?? []
  const places = restOf(design).filter(
    place => !isOfHouse(place) && !isYear(place) && !isAtFoot(place, designs) && !inParts.includes(place.order),
  )
  if (places.length > 2 || places.some(({ kind }) => kind !== 'text')) return undefined
  // Where the day stands apart from the people, it does so again, with the occasion if there is room. What else is right
  // under the title, or has the layout's place there, is for more than that.
  const isApart = ({ isOfLayout }: DesignPlace) => !isOfLayout || places.every(one => one.isOfLayout)
  const isForDay = (place: DesignPlace, i: number) => {
    const { prompt = '' } = place
    return hasYear.test(prompt) && isApart(place) && (i > 0 || isDay.test(prompt))
  }
  const dated = places.length === 2 ? places.findLast(isForDay) : undefined
  // So does whom to ask.
  const apart = dated ?? (places.length === 2 ? places.find(({ prompt = '' }) => saysContact.test(prompt)) : undefined)
  const itsNames = dated ? ['date', ...(dated.letters > 30 ? ['venue'] : [])] : apart ? ['contact'] : []
  const names = [['subtitle'], ['authors', 'affiliation'], ['venue', 'date'], ['contact']]
  const saidIn = (place: DesignPlace | undefined) =>
    names.map(row =>
      row.flatMap(
        name => (itsNames.includes(name) === (!!apart && place === apart) && asText(written[name]).trim()) || [],
      ),
    )
  const rest = places.filter(place => place !== apart)
  const main = rest.find(({ isOfLayout }) => isOfLayout) ?? rest[0]
  const [subtitle = [], ...more] = saidIn(main)
  const year = hasYear.exec(asText(written.date))?.[0] ?? ''
  // Without a year, the place next to the title would be a hole, and a short line stands well there.
  const line = !year && all.some(isYear) && subtitle.join('').length <= mostNextToTitle ? subtitle.join('') : ''
  const said = line ? more : [subtitle, ...more]
  const together = main ? inRows(said, main) : ''
  // What is too much for one of two places is parted between them, and so are lines of which the first is made for one.
  const isOverfull = !!main && !holds(main, together)
  const isForFirst = !!main?.isLine && together.includes('\n')
  const rows = said.filter(row => row.length > 0)
  const [first = [], ...others] = rows.length > 1 ? rows : linesOf(together).map(one => [one])
  const next = isOverfull || isForFirst ? rest.find(place => place !== main) : undefined
  const other = next && (isOverfull || holds(next, inRows(others, next))) ? next : undefined
  const texts = all.map(place => {
    if (isOfHouse(place)) return place.prompt ?? ''
    if (isYear(place)) return year || line
    if (place === apart) return inRows(saidIn(place), place)
    if (place === other) return inRows(others, place)
    return place !== main ? '' : other ? inRows([first], place) : together
  })
  const most = design.end === 'cover' ? mostOverfull.onDrawnCover : mostOverfull.text
  const isHeld = all.every((place, i) => holds(place, texts[i] ?? '', most))
  return isHeld && (main || saidIn(main).flat().length === 0) ? texts : undefined
}

/** A line may go on in a second one, but not in a third. */
function holds({ letters, isLine }: DesignPlace, text: string, most = mostOverfull.text): boolean {
  const lengths = linesOf(text).map(({ length }) => length)
  return isLine ? lengths.length < 3 && Math.max(...lengths) <= most * letters : text.length <= most * letters
}

/** More lines than it has room for would be tiny there. */
function inRows(said: string[][], { isLine, letters, prompt = '' }: DesignPlace): string {
  const isLong = said.flat().join('  ·  ').length > mostOverfull.text * letters
  const most = isLine && !isLong ? 1 : Math.max(2, linesOf(prompt).length)
  if (said.flat().length <= most) return said.flat().join('\n')
  const rows = said.flatMap(row => row.join(', ') || [])
  return [...rows.slice(0, most - 1), rows.slice(most - 1).join('  ·  ')].join('\n')
}
