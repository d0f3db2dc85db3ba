import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import { colorChild } from '../drawing/colors'
import { fillChild } from '../drawing/paint'
import { mappingAround, nodeBox } from '../drawing/placement'
import { child, children, firstOf, type Node, type Placeholder, placeholderMark, placeholderOf } from '../nodes'
import type { Sheet } from '../sheet'

/** The places of the layout and of the master from which one on a slide inherits. */
function inheritedFrom({ type, idx }: Placeholder, above: Placeholder[][]): Element[] {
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

/** From where a shape and its words have what they don't say themselves, and where it stands. */
export function inheritanceOf(node: Element, { context, above }: Pick<Sheet, 'context' | 'above'>) {
  const place = placeholderOf(node)
  const shapes = [node, ...(place ? inheritedFrom(place, above) : [])]
  const kind = titleTypes.includes(place?.type ?? '')
    ? 'title'
    : place && !footTypes.includes(place.type)
      ? 'body'
      : 'other'
  return {
    shapes,
    box: firstOf(shapes, shape => nodeBox(shape, mappingAround(shape, context.k))),
    bodies: shapes.map(shape => child(shape, 'txBody', 'bodyPr')),
    near: (level: string) => shapes.map(shape => child(shape, 'txBody', 'lstStyle', level)),
    far: (level: string) => [child(context.textStyles, `${kind}Style`, level)],
    color: colorChild(child(node, 'style', 'fontRef'), context.pal)?.c,
  }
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
