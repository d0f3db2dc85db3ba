/*
 * Notes for places with a larger first line how many letters that line can take. For each design
 * it gathers what the slides of its layout hold. For each place it looks first for lines enlarged
 * by hand, then at the sizes of the layout's first two levels, together with how the place is
 * filled. A place without such evidence is returned unchanged.
 */
import { childOf, type XmlElement } from '../../../../../shared/office/xml'
import type { TemplateDesign } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import { type Leaf, leavesOf, treeOf } from './leaves'
import type { OwnSlides } from './own-slides'
import { frameOf, isAt, letterRows, numberIn } from './places'
import { layoutOf } from './read-designs'

/** Tells of places where a figure or a heading stands over small words: on the house's slides, or else on the layout itself. */
export function withLargerFirstLines(
  designs: NamedDesign[],
  sheets: TemplateDesign[],
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): NamedDesign[] {
  return designs.map(design => {
    const layout = layoutOf(design, sheets)
    if (!layout) return design
    const leaves = read.flatMap(one => (one.slide.layout === design.part ? one.leaves : []))
    const told = (place: DesignPlace): DesignPlace => {
      const shape = layout.shapes[place.order]
      const box = frameOf(childOf(shape, 'p:spPr', 'a:xfrm'))
      // A second level without a size counts as being as large as the first, so the comparison
      // with 0.9 below leaves the place as it is.
      const [first = 0, below = first] = [1, 2].map(level => sizeOn(level, shape))
      if (!/^(text|content|figure)$/.test(place.kind) || !box) return place
      const filled = leaves.filter(one => one.isPlaced && isAt(box, one.box, size) && one.lines.includes('\n'))
      const [led] = filled
      // Some write it so by hand.
      if (led && place.kind === 'text' && filled.every(({ isLed }) => isLed))
        return { ...place, firstLine: Math.floor(0.85 * letterRows(box, led.size).perLine) }
      if (below >= 0.9 * first) return place
      const listsAmong = (all: Leaf[]) =>
        all.flatMap(one => (one.isPlaced && isAt(box, one.box, size) && one.lines.includes('\n') ? one.lines : []))
      const lists = listsAmong(leaves)
      // The layout's own text counts only if no slide has several lines in this place.
      const shown = lists.length > 0 ? lists : listsAmong(leavesOf(treeOf(layout.xml)))
      // The length is checked apart, because `every` holds for an empty list.
      if (shown.length === 0 || !shown.every(lines => firstOverRest.test(lines))) return place
      return { ...place, firstLine: Math.floor(0.85 * letterRows(box, first).perLine) }
    }
    return { ...design, places: design.places.map(told) }
  })
}

/** Deeper lines are read with a dash. */
const firstOverRest = /^(?!– ).+(\n– .+)+$/

/** None for points, which have marks. */
function sizeOn(level: number, shape: XmlElement | undefined): number | undefined {
  const own = childOf(shape, 'p:txBody', 'a:lstStyle', `a:lvl${level}pPr`)
  const isPlain = level === 1 || !!childOf(own, 'a:buNone')
  return (isPlain && numberIn(childOf(own, 'a:defRPr'), 'sz')) || undefined
}
