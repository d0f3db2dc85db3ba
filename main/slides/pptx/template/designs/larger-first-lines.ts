import { childOf, elementsOf, parseXml, type XmlElement } from '../../../../../shared/office/xml'
import type { TemplateDesign } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import { leavesOf, treeOf } from './leaves'
import type { OwnSlides } from './own-slides'
import { frameOf, isAt, letterRows, numberIn } from './places'
import { placeholdersIn } from './read-designs'

/** Tells of places where a figure or a heading stands over small words: on the house's slides, or else on the layout itself. */
export function withLargerFirstLines(
  designs: NamedDesign[],
  sheets: TemplateDesign[],
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): NamedDesign[] {
  const layouts = sheets.flatMap(sheet => sheet.layouts)
  return designs.map(design => {
    const layout = design.slide ? undefined : layouts.find(({ part }) => part === design.part)
    if (!layout) return design
    const shapes = placeholdersIn(elementsOf(parseXml(layout.xml))[0])
    const slides = read.filter(({ slide }) => slide.layout === design.part).map(({ leaves }) => leaves)
    const told = (place: DesignPlace): DesignPlace => {
      const shape = shapes[place.order]?.shape
      const box = frameOf(childOf(shape, 'p:spPr', 'a:xfrm'))
      const [first = 0, below = first] = [1, 2].map(level => sizeOn(level, shape))
      if (!/^(text|content|figure)$/.test(place.kind) || !box || below >= 0.9 * first) return place
      const listsOn = (leaves: { isPlaced: boolean; box: typeof box; lines: string }[]) =>
        leaves.flatMap(one => (one.isPlaced && isAt(box, one.box, size) && one.lines.includes('\n') ? one.lines : []))
      const lists = slides.flatMap(listsOn)
      const shown = lists.length > 0 ? lists : listsOn(leavesOf(treeOf(layout.xml)))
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
