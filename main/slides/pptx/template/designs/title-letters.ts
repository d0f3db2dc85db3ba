import { allInside, childOf, elementsOf, parseXml } from '../../../../../shared/office/xml'
import type { TemplateParts } from '../../../../../shared/slides/template'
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
