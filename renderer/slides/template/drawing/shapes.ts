/*
 * Turns the nodes of a template's shape tree into slide elements, in points of our page. The walk
 * goes down through groups, handing the mapping and the fill of each to the nodes within, and a
 * node in them becomes a picture, a shape with its words, or nothing. Straight connectors become
 * lines, upright shapes with a plain fill and line become simple elements, and others are drawn as
 * an SVG whose box is found from where its paths reach.
 */
import type { Box, DrawElement, LineElement, SlideElement } from '../../../../shared/slides/elements'
import { type PathSegment, pathBounds, pointsOn } from '../../../../shared/slides/paths'
import { boxOf, grown, middleAcross, middleDown, seenBox } from '../../layouts/pieces/geometry'
import { layers, line as lineFrom } from '../../layouts/pieces/shapes'
import { parsePathData } from '../../layouts/values/path-data'
import { tag } from '../../markup'
import { attribute, child, children, flag, type Node, placeholderMark, withoutAlternatives } from '../nodes'
import { inheritanceOf } from '../own-pages/inherited'
import { standingWords } from '../own-pages/words'
import type { PictureFill, TemplateFill } from './fills'
import { fillChild, readLine, readPicture, shadowOf, shapeFill, svgPaint, type TemplateLine } from './paint'
import { flippedAndTurned, groupMapping, type Mapping, nodeBox, type Placement } from './placement'
import { geometryOf, pathText, presetOf, roomInShape, type ShapePath } from './shape-paths'
import type { PartContext } from './theme'

/** The decorations of a master, a layout or a group: neither placeholders nor tables, charts and diagrams. */
export function treeElements(tree: Node, mapping: Mapping, context: PartContext): SlideElement[] {
  return children(tree)
    .flatMap(withoutAlternatives)
    .flatMap(node => nodeElements(node, mapping, context))
}

/**
 * A group yields what lies in it, already marked by the calls for its own nodes. A placeholder or
 * a node without a box yields nothing.
 */
export function nodeElements(node: Element, mapping: Mapping, context: PartContext): SlideElement[] {
  if (node.localName === 'grpSp') {
    // A group without a fill of its own passes on that of the group around it. The context is
    // copied, so nodes beside the group don't see this fill.
    const groupFill = fillChild(child(node, 'grpSpPr')) ?? context.groupFill
    return treeElements(node, groupMapping(node, mapping), { ...context, groupFill })
  }
  const box = nodeBox(node, mapping)
  if (!box || placeholderMark(node)) return []
  const elements =
    node.localName === 'pic'
      ? framedPicture(node, box, context)
      : layers(shapeElement(node, box, context), wordsInShape(node, box, context))
  return elements.map(element => ({ ...element, tpl: true }))
}

/** The words in a decoration. */
function wordsInShape(shape: Element, place: Placement, context: PartContext): DrawElement | undefined {
  const room = boxOf(roomInShape(place, child(shape, 'spPr')))
  const from = inheritanceOf(shape, { context, above: [] })
  // Laid out from 0, 0, since the element itself stands at the room's x and y, which would
  // otherwise count twice.
  const code = standingWords(shape, { ...room, x: 0, y: 0 }, place.rot, from, context)
  return code ? { t: 'draw', kind: 'html', ...room, code } : undefined
}

/** Half of the line around a picture covers it. What that casts lies under both. */
function framedPicture(picture: Element, box: Placement, context: PartContext): SlideElement[] {
  const [fill, spPr] = [readPicture(child(picture, 'blipFill'), context), child(picture, 'spPr')]
  if (!fill) return []
  const shown = { ...filledWith(fill, box, spPr, context), name: 'Template Picture' }
  const [line, shadow] = [readLine(spPr, child(picture, 'style'), context), shadowOf(spPr, context)]
  // Without a line the picture casts its own shadow. With one, a copy of the shape in the line's
  // colour casts it from below, outline included, and the picture casts none.
  if (!line) return [{ ...shown, casts: shadow }]
  const { paths } = geometryOf(spPr, box, context.k)
  const below = { ...drawnShape(paths, box, { kind: 'solid', col: line.col }, line), casts: shadow }
  return [...(shadow ? [below] : []), shown, drawnShape(paths, box, undefined, line)]
}

/** A photograph in an arch or a circle is seen as far as the shape reaches. */
function filledWith({ part, look }: PictureFill, box: Placement, spPr: Node, context: PartContext): SlideElement {
  const clip = clipIn(spPr, box, context)
  const { w, h, rot, flipH, flipV } = box
  const turned = rot || flipH || flipV ? { w, h, by: rot, flipH, flipV } : undefined
  const seen = seenBox({ ...boxOf(box), turn: rot })
  return { t: 'image', ...boxOf(seen), src: `tpl:${part}`, ...look, clip, turned }
}

/** What an outline other than a rectangle leaves of a picture. */
function clipIn(spPr: Node, box: Box, { k }: PartContext): PathSegment[] | undefined {
  // Freely drawn shapes have no preset, so they go on to be clipped.
  if (presetOf(spPr) === 'rect') return undefined
  const filled = geometryOf(spPr, box, k).paths.filter(({ isFilled }) => isFilled)
  return parsePathData(filled.map(({ d }) => d).join(' ')) ?? undefined
}

export function shapeElement(shape: Element, box: Placement, context: PartContext): SlideElement | undefined {
  const [spPr, style] = [child(shape, 'spPr'), child(shape, 'style')]
  const fill = flag(shape, 'useBgFill') ? context.ground : shapeFill(spPr, style, context)
  const line = readLine(spPr, style, context)
  const shadow = shadowOf(spPr, context)
  const preset = presetOf(spPr) ?? ''
  // A bent or curved connector at most 2 points wide or high hardly shows its bend: a
  // bentConnector3 of 100 by 1.5 becomes a straight line.
  const isStraight = /^line$|Connector1$/.test(preset) || (/Connector\d$/.test(preset) && Math.min(box.w, box.h) <= 2)
  if (isStraight) return line && { ...lineElement(box, line), ...endsOf(spPr) }
  if (!fill && !line) return undefined
  if (fill?.kind === 'pic') return filledWith(fill, box, spPr, context)
  const { paths, length } = geometryOf(spPr, box, context.k)
  const upright = !box.rot && !box.flipH && !box.flipV
  // A plain element is given no turn, flip, gradient, hatch or dashes here, so a shape with any of
  // these must be drawn.
  if (upright && fill?.kind !== 'grad' && fill?.hatch === undefined && !line?.dash) {
    const plain = {
      ...boxOf(box),
      fill: fill?.col.c,
      alpha: fill?.col.a,
      stroke: line?.col.c,
      strokeW: line?.w,
      strokeAlpha: line?.col.a,
      shadow,
    }
    if (preset === 'ellipse' || preset === 'rect') return { t: preset, ...plain }
    if (preset === 'roundRect') return { t: 'rect', ...plain, radius: length('x1') }
  }
  return paths.length > 0 ? { ...drawnShape(paths, box, fill, line), casts: shadow } : undefined
}

/**
 * A missing cap counts as flat. The tail is where a line ends, so `arrow` comes from tailEnd; an
 * oval or a diamond gives no arrow.
 */
function endsOf(spPr: Node): Pick<LineElement, 'arrow' | 'arrowStart' | 'isFlat'> {
  const isFlat = attribute(child(spPr, 'ln'), 'cap') !== 'rnd'
  const isArrow = (end: string) => /triangle|arrow|stealth/.test(attribute(child(spPr, 'ln', end), 'type') ?? '')
  return { isFlat, arrow: isArrow('tailEnd'), arrowStart: isArrow('headEnd') }
}

/**
 * Only half the diagonal is flipped and turned, as the other end lies opposite. In a box of 100 by
 * 40 at 0, 0 with flipH, the line runs from 100, 0 to 0, 40, so the arrows keep their ends.
 */
function lineElement(box: Placement, { col, w, dash }: TemplateLine): LineElement {
  const [across, down] = flippedAndTurned([box.w / 2, box.h / 2], box)
  const [x, y] = [middleAcross(box), middleDown(box)]
  return { ...lineFrom([x - across, y - down], [x + across, y + down], col.c, w), alpha: col.a, dash }
}

/**
 * A shape that is drawn as a picture, with room for the outline and for all that turning, a curve or the tip of a speech
 * bubble brings out of the box.
 */
export function drawnShape(paths: ShapePath[], box: Placement, fill?: TemplateFill, line?: TemplateLine): DrawElement {
  const { rot, flipH, flipV } = box
  const corners = [0, box.w].flatMap(x => [0, box.h].map((y): [number, number] => [x, y]))
  const points = paths.flatMap(({ d }) => pointsOn(parsePathData(d) ?? []))
  // Measured from the middle of the box, about which it is flipped and turned.
  const reached = [...corners, ...points].map(
    ([x, y]): PathSegment => ['L', ...flippedAndTurned([x - box.w / 2, y - box.h / 2], box)],
  )
  const seen = grown(pathBounds(reached), line?.w ?? 0)
  const { w, h } = seen
  // Works from right to left: the middle of the box goes to 0, 0, is flipped, turned, and moved so
  // that what is seen starts at 0, 0. A box of 100 by 40 turned by 90, without a line, is seen
  // from -20, -50: its top left corner goes to -50, -20, then to 20, -50, and ends at 40, 0.
  const transform = pathText(
    ...['translate(', -seen.x, -seen.y, ') rotate(', rot, ') scale(', flipH ? -1 : 1, flipV ? -1 : 1],
    ...[') translate(', -box.w / 2, -box.h / 2, ')'],
  )
  const { attr, defs } = svgPaint(fill, box)
  // Dashes are given in line widths: 4 and 3 on a line of 2 become 8 and 6.
  const stroke = line && {
    stroke: line.col.c,
    'stroke-width': line.w,
    'stroke-opacity': line.col.a,
    'stroke-dasharray': line.dash && pathText(...line.dash.map(length => length * line.w)),
  }
  // As PowerPoint fills: an outline inside another is a hole.
  const drawn = paths.flatMap(({ d, isFilled, isStroked, shade }) => [
    tag('path', { d, ...(isFilled ? attr : { fill: 'none' }), ...(isStroked && stroke) }),
    fill && shade ? tag('path', { d, ...shade }) : '',
  ])
  const code = tag(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', width: w, height: h, viewBox: pathText(0, 0, w, h) },
    defs,
    tag('g', { transform, 'fill-rule': 'evenodd' }, ...drawn),
  )
  return { t: 'draw', kind: 'svg', x: middleAcross(box) + seen.x, y: middleDown(box) + seen.y, w, h, code }
}
