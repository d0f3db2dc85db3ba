import type { NamedDesign, TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import type { Leaf } from './leaves'
import { leavesInPlace } from './own-ends'
import { designsOn } from './slide-designs'

/** Fewer slides may be samples of the layouts. */
const leastSlides = 5

/**
 * The slides on which a company's people have drawn several parts alike over a usable layout: key figures, steps, two sides,
 * requests.
 */
export function readOwnForms(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): NamedDesign[] {
  if (slides.length < leastSlides) return []
  const read = slides.map(slide => ({ slide, leaves: leavesInPlace(slide, sheets).leaves }))
  return designsOn(read, size, sheets, slides.length - 1).flatMap(design => {
    const leaves = read.find(({ slide }) => slide.part === design.slide)?.leaves ?? []
    const held = design.places.slice(1).flatMap(({ order }) => leaves[order] ?? [])
    const parts = partsAmong(held, size)?.map(part => part.map(leaf => leaves.indexOf(leaf)))
    if (!parts) return []
    const placeOf = (order: number) => design.places.filter(place => place.order === order)
    const [title, ...rest] = design.places
    const others = rest.filter(({ order }) => !parts.flat().includes(order))
    return { ...design, parts, places: [...(title ? [title] : []), ...parts.flat().flatMap(placeOf), ...others] }
  })
}

/** What belongs together, where all that the slide says, but for one line, stands in several places alike. */
function partsAmong(held: Leaf[], { cx, cy }: TemplateParts['size']): Leaf[][] | undefined {
  const isAlike = (one: Leaf) => (other: Leaf) =>
    Math.abs(one.box.w - other.box.w) < 0.02 * cx &&
    Math.abs(one.box.h - other.box.h) < 0.03 * cy &&
    Math.abs(one.size - other.size) < 100
  const isDrawn = held.length >= 4 && !held.every(({ isPlaced }) => isPlaced)
  if (!isDrawn || !held.every(({ kind }) => kind === 'words')) return undefined
  const kinds = held.filter((one, i) => held.findIndex(isAlike(one)) === i).map(one => held.filter(isAlike(one)))
  const rows = kinds.filter(({ length }) => length > 1)
  const [first = [], ...others] = rows
  const isEven = others.length > 0 && others.every(({ length }) => length === first.length)
  return isEven && kinds.length - rows.length <= 1 ? first.map((_, i) => rows.flatMap(row => row[i] ?? [])) : undefined
}
