import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import { fillChild } from '../drawing/paint'
import { attribute, child, children, descendants, firstOf, type Node, placeholderMark } from '../nodes'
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

/** Most places stand where their layout has them, with its air around the words and their direction, and don't say it. */
export function withOwnBoxes(tree: Element, above: Placeholder[][]): Element {
  const copy = tree.cloneNode(true) as Element
  for (const node of children(copy, 'sp', 'pic')) {
    const [place, settings, body] = [placeholderOf(node), child(node, 'spPr'), child(node, 'txBody', 'bodyPr')]
    if (!place) continue
    const shapes = inheritedFrom(place, above)
    const frame = firstOf(shapes, shape => child(shape, 'spPr', 'xfrm'))
    if (settings && frame && !child(settings, 'xfrm')) settings.prepend(frame.cloneNode(true))
    for (const name of ['lIns', 'tIns', 'rIns', 'bIns', 'vert']) {
      const usual = firstOf(shapes, shape => attribute(child(shape, 'txBody', 'bodyPr'), name))
      if (body && usual && attribute(body, name) === undefined) body.setAttribute(name, usual)
    }
  }
  return copy
}

const outlineOf = (settings: Node) => children(settings, 'prstGeom', 'custGeom')[0]
const lineOf = (settings: Node) => child(settings, 'ln')

/**
 * What is drawn of a slide leaves out all places, as those of a layout are empty. Here their pictures are seen, and what
 * the layout fills and outlines them with.
 */
export function showPlaces(tree: Element, above: Placeholder[][]): void {
  for (const node of [...descendants(tree, 'sp'), ...descendants(tree, 'pic')]) showPlace(node, above)
}

export function showPlace(node: Element, above: Placeholder[][]): void {
  const [place, settings] = [placeholderOf(node), child(node, 'spPr')]
  if (!place || !settings || (node.localName === 'sp' && forThings.includes(place.type))) return
  const shapes = [node, ...inheritedFrom(place, above)]
  const said = [outlineOf, fillChild, lineOf].flatMap(
    read => firstOf(shapes, shape => read(child(shape, 'spPr'))) ?? [],
  )
  const others = children(settings).filter(one => one.localName !== 'xfrm' && !said.includes(one))
  // The layout's pictures go by other names.
  const own = said.filter(one => one.localName !== 'blipFill' || node.contains(one)).map(one => one.cloneNode(true))
  // Office reads them in this order only.
  settings.replaceChildren(...children(settings, 'xfrm'), ...own, ...others)
  child(node, 'txBody')?.remove()
  placeholderMark(node)?.remove()
}

/** Nobody sees them when they are empty. */
const forThings = ['pic', 'chart', 'tbl', 'dgm', 'media', 'clipArt']
