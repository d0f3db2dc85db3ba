import type { Box, DrawElement, LineElement, SlideElement } from '../../../../shared/slides/elements'
import { type PathSegment, pathBounds, pointsOn } from '../../../../shared/slides/paths'
import { boxOf, grown, middleAcross, middleDown, seenBox } from '../../layouts/pieces/geometry'
import { parsePathData } from '../../layouts/values/path-data'
import { tag } from '../../markup'
import { attribute, child, children, flag, type Node, placeholderMark, withoutAlternatives } from '../nodes'
import { connectorPath } from './connectors'
import { customPath } from './custom-path'
import type { PictureFill, TemplateFill } from './fills'
import { pathText } from './outline'
import { fillChild, opacityOf, readLine, readPicture, shadowOf, shapeFill, svgPaint, type TemplateLine } from './paint'
import { groupMapping, type Mapping, nodeBox, type Placement, turnOf } from './placement'
import { cornerRadius, creasesIn, presetName, presetPath } from './preset-path'
import type { PartContext } from './theme'
import { shapeTextElement } from './words-in-shape'

/** The decorations of a master, a layout or a group: neither placeholders nor tables, charts and diagrams. */
export function treeElements(tree: Node, mapping: Mapping, context: PartContext): SlideElement[] {
  return children(tree)
    .flatMap(withoutAlternatives)
    .flatMap(node => nodeElements(node, mapping, context))
}

export function nodeElements(node: Element, mapping: Mapping, context: PartContext): SlideElement[] {
  if (node.localName === 'grpSp') {
    const groupFill = fillChild(child(node, 'grpSpPr')) ?? context.groupFill
    return treeElements(node, groupMapping(node, mapping), { ...context, groupFill })
  }
  const box = nodeBox(node, mapping)
  if (!box || placeholderMark(node)) return []
  const elements =
    node.localName === 'pic'
      ? framedPicture(node, box, context)
      : [shapeElement(node, box, context), shapeTextElement(node, box, context)]
  return elements.flatMap(element => (element ? { ...element, tpl: true } : []))
}

/** Half of the line around a picture covers it. What that casts lies under both. */
function framedPicture(picture: Element, box: Placement, context: PartContext): SlideElement[] {
  const [fill, spPr] = [readPicture(child(picture, 'blipFill'), context), child(picture, 'spPr')]
  if (!fill) return []
  const shown = { ...filledWith(fill, box, spPr, context), name: 'Template Picture' }
  const [line, shadow] = [readLine(spPr, child(picture, 'style'), context), shadowOf(spPr, context)]
  const path = line && outlineOf(spPr, box, context)
  if (!line || !path) return [{ ...shown, ...(shadow && { casts: shadow }) }]
  const below = shadow && { ...drawnShape(path, box, { kind: 'solid', col: line.col }, line), casts: shadow }
  return [...(below ? [below] : []), shown, drawnShape(path, box, undefined, line)]
}

/** A photograph in an arch or a circle is seen as far as the shape reaches. */
function filledWith({ part, look }: PictureFill, box: Placement, spPr: Node, context: PartContext): SlideElement {
  const clip = clipIn(spPr, box, context)
  const { w, h, rot, flipH, flipV } = box
  const turned = (rot || flipH || flipV) && { w, h, by: rot, flipH, flipV }
  const seen = seenBox({ ...boxOf(box), turn: rot })
  return { t: 'image', ...boxOf(seen), src: `tpl:${part}`, ...look, ...(clip && { clip }), ...(turned && { turned }) }
}

/** What an outline other than a rectangle leaves of a picture. */
export function clipIn(spPr: Node, box: Box, context: PartContext): PathSegment[] | undefined {
  const isRect = presetOf(spPr) === 'rect'
  const path = isRect ? undefined : outlineOf(spPr, box, context)
  return (path && parsePathData(path)) || undefined
}

function outlineOf(spPr: Node, box: Box, { k }: PartContext): string | undefined {
  const drawn = child(spPr, 'custGeom')
  return drawn ? customPath(drawn, box, k) : presetPath(child(spPr, 'prstGeom'), box)
}

/** Most places don't say that they are boxes. None of what is drawn freely. */
const presetOf = (spPr: Node) => (child(spPr, 'custGeom') ? undefined : (presetName(child(spPr, 'prstGeom')) ?? 'rect'))

/** "flowChartConnector" is none of them, but a circle. */
const lineLike = /^line$|Connector\d/

export function shapeElement(shape: Element, box: Placement, context: PartContext): SlideElement | undefined {
  const [spPr, style] = [child(shape, 'spPr'), child(shape, 'style')]
  const fill = flag(shape, 'useBgFill') ? context.ground : shapeFill(spPr, style, context)
  const line = readLine(spPr, style, context)
  const preset = child(spPr, 'prstGeom')
  const geometry = presetOf(spPr) ?? ''
  const shadow = shadowOf(spPr, context)
  const bent = line && Math.min(box.w, box.h) > 2 && connectorPath(preset, box)
  if (bent) return drawnShape(bent, box, undefined, line)
  if (lineLike.test(geometry)) return line && { ...lineElement(box, line), ...endsOf(spPr) }
  if (!fill && !line) return undefined
  if (fill?.kind === 'pic') return filledWith(fill, box, spPr, context)
  const upright = !box.rot && !box.flipH && !box.flipV
  if (upright && fill?.kind !== 'grad' && fill?.hatch === undefined && !line?.dash) {
    const plain = {
      ...boxOf(box),
      fill: fill?.col.c,
      alpha: fill && opacityOf(fill.col),
      stroke: line?.col.c,
      strokeW: line?.w,
      ...(line && line.col.a < 1 && { strokeAlpha: line.col.a }),
      ...(shadow && { shadow }),
    }
    if (geometry === 'ellipse' || geometry === 'rect') return { t: geometry, ...plain }
    if (geometry === 'roundRect') return { t: 'rect', ...plain, radius: cornerRadius(preset, box) }
  }
  const path = outlineOf(spPr, box, context)
  const creases = creasesIn(preset, box) ?? customPath(child(spPr, 'custGeom'), box, context.k, 'lines')
  return path || (creases && line)
    ? { ...drawnShape(path ?? '', box, fill, line, creases), ...(shadow && { casts: shadow }) }
    : undefined
}

function endsOf(spPr: Node): Pick<LineElement, 'arrow' | 'arrowStart' | 'isFlat'> {
  const isFlat = attribute(child(spPr, 'ln'), 'cap') !== 'rnd'
  const isArrow = (end: string) => /triangle|arrow|stealth/.test(attribute(child(spPr, 'ln', end), 'type') ?? '')
  return { isFlat, ...(isArrow('tailEnd') && { arrow: true }), ...(isArrow('headEnd') && { arrowStart: true }) }
}

function lineElement({ x, y, w, h, rot, flipH, flipV }: Placement, { col, w: width, dash }: TemplateLine): LineElement {
  const [across, down] = [flipH ? -w / 2 : w / 2, flipV ? -h / 2 : h / 2]
  const [cos, sin] = turnOf(rot)
  const [dx, dy] = [across * cos - down * sin, across * sin + down * cos]
  const [centreX, centreY] = [x + w / 2, y + h / 2]
  return {
    t: 'line',
    x1: centreX - dx,
    y1: centreY - dy,
    x2: centreX + dx,
    y2: centreY + dy,
    color: col.c,
    ...(col.a < 1 && { alpha: col.a }),
    w: width,
    dash,
  }
}

/**
 * A shape that is drawn as a picture, with room for the outline and for all that turning, a curve or the tip of a speech
 * bubble brings out of the box. `creases`: lines within its outline.
 */
export function drawnShape(
  d: string,
  box: Box & Partial<Placement>,
  fill?: TemplateFill,
  line?: TemplateLine,
  creases = '',
): DrawElement {
  const { rot = 0, flipH, flipV } = box
  const [cos, sin] = turnOf(rot)
  const corners = [0, box.w].flatMap(x => [0, box.h].map((y): [number, number] => [x, y]))
  const reached = [...corners, ...pointsOn(parsePathData(`${d} ${creases}`) ?? [])].map(([x, y]): PathSegment => {
    const [across, down] = [(x - box.w / 2) * (flipH ? -1 : 1), (y - box.h / 2) * (flipV ? -1 : 1)]
    return ['L', across * cos - down * sin, across * sin + down * cos]
  })
  const seen = grown(pathBounds(reached), line?.w ?? 0)
  const { w, h } = seen
  const transform = pathText(
    ...['translate(', -seen.x, -seen.y, ') rotate(', rot, ') scale(', flipH ? -1 : 1, flipV ? -1 : 1],
    ...[') translate(', -box.w / 2, -box.h / 2, ')'],
  )
  const { attr, defs } = svgPaint(fill, box)
  const stroke = line && {
    stroke: line.col.c,
    'stroke-width': line.w,
    'stroke-opacity': opacityOf(line.col),
    'stroke-dasharray': line.dash && pathText(...line.dash.map(length => length * line.w)),
  }
  // As PowerPoint fills: an outline inside another is a hole.
  const path = tag('path', { d, transform, 'fill-rule': 'evenodd', ...attr, ...stroke })
  const code = tag(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', width: w, height: h, viewBox: pathText(0, 0, w, h) },
    defs,
    path,
    creases && stroke ? tag('path', { d: creases, transform, fill: 'none', ...stroke }) : '',
  )
  return { t: 'draw', kind: 'svg', x: middleAcross(box) + seen.x, y: middleDown(box) + seen.y, w, h, code }
}
