import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import { fillChild } from '../drawing/paint'
import { child, children, firstOf, type Node, placeholderMark } from '../nodes'
import { type Placeholder, placeholderOf } from '../placeholders'

/** The places of the layout and of the master from which one on a slide inherits. */
export function inheritedFrom({ type, idx }: Placeholder, above: Placeholder[][]): Element[] {
  const isTitle = titleTypes.includes(type)
  const isAtFoot = footTypes.includes(type)
  const kind = isAtFoot ? type : 'body'
  // Some files give the footer a number that a place for content has, too.
  const isSame = (one: Placeholder) => !!idx && one.idx === idx && footTypes.includes(one.type) === isAtFoot
  return above.flatMap((places, i) => {
    const alike = places.filter(one => (isTitle ? titleTypes.includes(one.type) : one.type === (i ? kind : type)))
    return (places.find(one => i === 0 && !isTitle && isSame(one)) ?? alike[0])?.sp ?? []
  })
}

const outlineOf = (settings: Node) => children(settings, 'prstGeom', 'custGeom')[0]
const lineOf = (settings: Node) => child(settings, 'ln')

/**
 * What is drawn of a slide leaves out all places, as those of a layout are empty. Here their pictures are seen, and what
 * the layout fills and outlines them with.
 */
export function showPlace(node: Element, above: Placeholder[][]): void {
  const [place, settings] = [placeholderOf(node), child(node, 'spPr')]
  if (!place || !settings || (node.localName === 'sp' && forThings.includes(place.type))) return
  const shapes = [node, ...inheritedFrom(place, above)]
  const said = [outlineOf, fillChild, lineOf].flatMap(
    read => firstOf(shapes, shape => read(child(shape, 'spPr'))) ?? [],
  )
  const frame = firstOf(shapes, shape => child(shape, 'spPr', 'xfrm'))?.cloneNode(true)
  const others = children(settings).filter(one => one.localName !== 'xfrm' && !said.includes(one))
  // The layout's pictures go by other names.
  const own = said.filter(one => one.localName !== 'blipFill' || node.contains(one)).map(one => one.cloneNode(true))
  // Office reads them in this order only.
  settings.replaceChildren(...(frame ? [frame] : []), ...own, ...others)
  child(node, 'txBody')?.remove()
  placeholderMark(node)?.remove()
}

/** Nobody sees them when they are empty. */
const forThings = ['pic', 'chart', 'tbl', 'dgm', 'media', 'clipArt']
