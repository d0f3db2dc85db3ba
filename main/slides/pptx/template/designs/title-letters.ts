import { allInside, childOf, elementsOf, parseXml } from '../../../../../shared/office/xml'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import type { OwnSlides } from './own-slides'
import { frameOf, letterRows, numberIn } from './places'
import { placeholdersIn } from './read-designs'

/** Set smaller than this share of their size, titles look like other words. */
const leastShare = 0.8

/** On a slant, a title ends where the page does. */
const leftOnSlant = 0.6

/** About as many letters as titles have in a place that holds one line, if these are few. */
export function lettersOfTitles({ slides }: Pick<TemplateParts, 'slides'>): number | undefined {
  // The first is the cover.
  const { xml } = slides[1] ?? slides[0] ?? { xml: '' }
  const title = placeholdersIn(elementsOf(parseXml(xml))[0]).find(({ type }) => type === 'title')?.shape
  const frame = childOf(title, 'p:spPr', 'a:xfrm')
  const box = frameOf(frame)
  const size = ['a:rPr', 'a:endParaRPr'].flatMap(name => allInside(title, name)).map(look => numberIn(look, 'sz'))[0]
  if (!box || !size) return undefined
  const { perLine, lines } = letterRows(box, size)
  const isAslant = numberIn(frame, 'rot') % 5_400_000 !== 0
  const letters = 5 * Math.round(((isAslant ? leftOnSlant : 1) * perLine) / leastShare / 5)
  return (lines === 1 || isAslant) && letters <= 40 ? letters : undefined
}

/** A house whose titles are whole sentences, on two lines, is no house of short ones. */
export function withHouseTitles(designs: NamedDesign[], { read }: Pick<OwnSlides, 'read'>): NamedDesign[] {
  const lengthsOn = (part: string) =>
    read.flatMap(({ slide, leaves }) =>
      slide.layout === part ? leaves.flatMap(({ isTitle, words }) => (isTitle ? words.length : [])) : [],
    )
  return designs.map(design => {
    const longest = 10 * Math.round(Math.max(0, ...lengthsOn(design.part)) / 10)
    const places = design.places.map(place =>
      place.kind === 'title' && longest > place.letters
        ? { ...place, letters: Math.min(longest, 2 * place.letters) }
        : place,
    )
    return { ...design, places }
  })
}
