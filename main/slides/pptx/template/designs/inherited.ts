// What the places on a slide have from its layout and its master.
import { attributeOf, childOf, elementsOf, parseXml, type XmlElement } from '../../../../../shared/office/xml'
import { footTypes, titleTypes } from '../../../../../shared/slides/own-layouts'
import type { TemplateDesign } from '../../../../../shared/slides/template'
import { type Leaf, leavesOf, treeOf, withOneTitle } from './leaves'
import { frameOf, isOn, numberIn } from './places'
import { placeholdersIn } from './read-designs'

/** What is on a slide, with the places that it inherits. */
export const leavesInPlace = (xml: string, chain: Chain): Leaf[] =>
  withOneTitle(leavesOf(treeOf(xml), mark => inheritedBy(mark, chain)))

/** A layout's places and its master's, with the styles of that. */
export interface Chain {
  layout: XmlElement[]
  master: XmlElement[]
  styles?: XmlElement
}

export function chainOf(part: string, sheets: TemplateDesign[]): Chain {
  const sheet = sheets.find(({ layouts }) => layouts.some(layout => layout.part === part))
  const rootOf = (xml = '') => elementsOf(parseXml(xml))[0]
  const master = rootOf(sheet?.master.xml)
  const shapesOf = (root: XmlElement | undefined) => placeholdersIn(root).map(({ shape }) => shape)
  return {
    layout: shapesOf(rootOf(sheet?.layouts.find(layout => layout.part === part)?.xml)),
    master: shapesOf(master),
    styles: childOf(master, 'p:txStyles'),
  }
}

export const markOf = (shape: XmlElement) => childOf(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')

/**
 * A missing attribute reads as an empty string, so two marks without a type count as the same type
 * in `inheritedBy`.
 */
export const said = (mark: XmlElement | undefined, name: string) => attributeOf(mark?.attributes ?? '', name) ?? ''

/**
 * Finds the counterparts of a place on the layout and on the master, then takes each property from
 * the nearest source that says something. So a layout that only sets a size still leaves the box
 * and the colour to the master.
 */
export function inheritedBy(mark: XmlElement, { layout, master, styles }: Chain) {
  const [type, idx] = [said(mark, 'type'), said(mark, 'idx')]
  const isTitle = titleTypes.includes(type)
  const isAtFoot = footTypes.includes(type)
  const isAlike = (shape: XmlElement) => {
    const other = said(markOf(shape), 'type')
    // Some files give the footer a number that a place for content has, too.
    const isSame = said(markOf(shape), 'idx') === idx && footTypes.includes(other) === isAtFoot
    // Titles match by type whatever their number, others by number if they have one, and only
    // without one by type.
    return isTitle ? titleTypes.includes(other) : idx ? isSame : other === type
  }
  // The master is searched by type alone: what is neither a title nor at the foot, such as a place
  // for a chart, falls back to its `body` place.
  const kind = isTitle ? 'title' : isAtFoot ? type : 'body'
  const shapes = [layout.find(isAlike), master.find(shape => said(markOf(shape), 'type') === kind)]
  // From the nearest to the farthest: the lookups below stop at the first that answers, so this
  // order decides who wins.
  const levels = [
    ...shapes.map(shape => childOf(shape, 'p:txBody', 'a:lstStyle', 'a:lvl1pPr')),
    childOf(styles, isTitle ? 'p:titleStyle' : 'p:bodyStyle', 'a:lvl1pPr'),
  ]
  const looks = levels.flatMap(level => childOf(level, 'a:defRPr') ?? [])
  // The box is taken whole from one shape, not mixed from both. An explicit `b="0"` on the layout
  // is a non-empty string, so it beats a `b="1"` on the master.
  return {
    box: shapes.flatMap(shape => frameOf(childOf(shape, 'p:spPr', 'a:xfrm')) ?? [])[0],
    size: looks.map(look => numberIn(look, 'sz')).find(Boolean),
    color: looks.flatMap(look => childOf(look, 'a:solidFill') ?? [])[0],
    isBold: isOn(looks.map(look => said(look, 'b')).find(Boolean)),
    align: levels.map(level => said(level, 'algn')).find(Boolean) ?? 'l',
  }
}
