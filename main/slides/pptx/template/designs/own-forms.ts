import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import type { Leaf } from './leaves'
import type { OwnSlides } from './own-slides'
import { inParts } from './parts-alike'

/** Fewer slides may be samples of the layouts. */
const leastSlides = 5

/**
 * The slides on which a company's people have drawn several parts alike over a usable layout: key figures, steps, two sides,
 * requests.
 */
export function readOwnForms({ read, designs, size }: OwnSlides): NamedDesign[] {
  if (read.length < leastSlides) return []
  return designs.flatMap(design => {
    const own = inParts({ ...design, isForm: true }, read, size)
    const { parts } = own
    const { leaves = [] } = read.find(({ slide }) => slide.part === design.slide) ?? {}
    // Without a picture of what was said in each, they would be bare. Instead of icons, there are numbers.
    const isMissed = (order: number) => leaves[order]?.kind === 'picture' && !design.oldIcons?.includes(order)
    const gone = design.gone?.filter(isMissed) ?? []
    if (!parts || gone.length >= parts.length) return []
    const placeOf = (order: number) => own.places.filter(place => place.order === order)
    const [title, ...rest] = own.places
    const others = rest.filter(({ order }) => !parts.flat().includes(order))
    return {
      ...own,
      ...(leavesBlankRow(own, leaves) && { hasBlankRow: true }),
      places: [...(title ? [title] : []), ...parts.flat().flatMap(placeOf), ...others],
    }
  })
}

/**
 * Where people put an icon at each part of a layout by hand, that has no place for them and looks bare without: whoever asks
 * for it gets such a slide.
 */
export const withOwnIcons = (designs: NamedDesign[], forms: NamedDesign[], { read }: OwnSlides): NamedDesign[] =>
  designs.map(design => {
    const isFilled = ({ part, oldIcons, places }: NamedDesign) =>
      part === design.part &&
      !!oldIcons &&
      places.length === design.places.length &&
      places.every(({ kind, isOfLayout }) => kind === 'title' || isOfLayout)
    const [own, ...others] = forms.filter(isFilled)
    const isAlways = read.filter(({ slide }) => slide.layout === design.part).length === 1 + others.length
    return own && isAlways ? { ...own, name: design.name, isUntold: true } : design
  })

/** Over figures, numbers would say nothing: where icons stood over all words, nothing does. */
function leavesBlankRow({ parts = [], places, oldIcons = [], hasFigures, isJoined }: NamedDesign, leaves: Leaf[]) {
  const areFigures = hasFigures && parts.flat().some(order => /^\D?\d/.test(leaves[order]?.words ?? ''))
  const end = Math.max(...oldIcons.flatMap(order => leaves[order]?.box ?? []).map(({ y, h }) => y + h))
  const isBelow = ({ kind, order }: DesignPlace) => kind === 'title' || (leaves[order]?.box.y ?? 0) >= end
  return !!areFigures && !isJoined && oldIcons.length > 1 && places.every(isBelow)
}
