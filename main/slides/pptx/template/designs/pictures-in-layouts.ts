import { childOf, elementsOf, parseXml } from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import { HousePictures } from './house-pictures'
import { leavesInPlace } from './inherited'
import { frameOf } from './places'
import { placeholdersIn } from './read-designs'

/** With what the house's own slides show in their layouts' places for pictures, where that is part of the page. */
export function withHousePictures(
  designs: NamedDesign[],
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): NamedDesign[] {
  const read = slides.map(slide => ({ slide, leaves: leavesInPlace(slide, sheets).leaves }))
  const house = new HousePictures(read, size, sheets, read.length - 1)
  const layouts = sheets.flatMap(sheet => sheet.layouts)
  return designs.map(design => {
    if (design.slide || !design.places.some(({ kind }) => kind === 'picture')) return design
    const layout = layouts.find(({ part }) => part === design.part)
    const shapes = placeholdersIn(elementsOf(parseXml(layout?.xml ?? ''))[0])
    const shownAt = (order: number) => {
      const box = frameOf(childOf(shapes[order]?.shape, 'p:spPr', 'a:xfrm'))
      const shown = read.flatMap(({ slide, leaves }, i) =>
        slide.layout === design.part
          ? leaves.flatMap(leaf => (leaf.isPlaced && isAt(box, leaf.box, size) && house.partOfPage(leaf, i)) || [])
          : [],
      )
      return shown[0]
    }
    const withPicture = (place: DesignPlace) =>
      place.kind === 'picture' ? { ...place, housePicture: shownAt(place.order) } : place
    return { ...design, places: design.places.map(withPicture) }
  })
}

const isAt = (place: Box | undefined, box: Box, { cx }: TemplateParts['size']) =>
  !!place && (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(place[side] - box[side]) < 0.01 * cx)
