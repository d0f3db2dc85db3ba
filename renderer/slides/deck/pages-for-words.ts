import { named } from '../../../shared/slides/layout-names'
import type { DeckDesigns, NamedDesign } from '../../../shared/slides/template-designs'

/**
 * The slide or the layout that a company has for what somebody said, and for one sentence alone: the names of layouts tell,
 * or what their designer wrote in them.
 */
export function pagesForWords(designs: NamedDesign[]): NonNullable<DeckDesigns['forWords']> {
  const layouts = designs.filter(design => !design.slide && holdsOnlyWords(design))
  const find = (isFor: RegExp) =>
    (layouts.find(({ name }) => isFor.test(name)) ?? layouts.find(design => isFor.test(promptOf(design))))?.name
  const onSlide = designs.find(({ isForQuotes }) => isForQuotes)?.name
  return { quote: onSlide ?? find(named.quote), statement: find(named.statement) }
}

/** Besides a picture of the house, which stays. */
function holdsOnlyWords({ name, places }: NamedDesign): boolean {
  const words = places.filter(({ housePicture }) => !housePicture)
  const isForMore = named.section.test(name) || named.end.test(name)
  return !isForMore && words.length > 0 && words.length < 4 && words.every(({ kind }) => /^(title|text)$/.test(kind))
}

/** The first that its designer wrote anything in. That of a picture says what this shows. */
const promptOf = ({ places }: NamedDesign) =>
  places.find(({ prompt, housePicture }) => prompt && !housePicture)?.prompt ?? ''
