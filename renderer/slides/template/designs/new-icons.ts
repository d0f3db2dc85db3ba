import { customGeometry } from '../../../../shared/office/custom-geometry'
import { el, schemas, wrap } from '../../../../shared/office/write-xml'
import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { medianOf, middleAcross, middleDown, spanOf, touches } from '../../layouts/pieces/geometry'
import { schemeColor } from '../drawing/colors'
import type { PartContext } from '../drawing/theme'
import { rootOf } from '../nodes'
import type { Leaf } from './leaves'
import { fillOf, lineOf, nearestTo } from './numbered-plates'

/** The side of the ground that the outlines of icons are on. */
const side = 256

interface OldIcon {
  part: number
  box: Box
  color: string
}

/** Each part has its new icon where the old one stood, as large and in the same colour. False where most had none. */
export function drawNewIcons(
  tree: Element,
  leaves: Leaf[],
  unused: number[],
  { newIcons = [], oldIcons = [], parts = [], gone = [] }: NamedDesign,
  context: PartContext,
): boolean {
  const isPlate = ({ box }: Leaf, order: number) => !!box && !gone.includes(order) && !parts.flat().includes(order)
  const plates = leaves.filter(isPlate)
  const strokes = oldIcons.flatMap(order => (unused.includes(order) ? [] : (leaves[order] ?? [])))
  const old = asDrawings(strokes).flatMap(drawing => oldIcon(drawing, { leaves, parts, plates }, context) ?? [])
  const byPart = newIcons.map((_, part) => old.filter(icon => icon.part === part))
  // The sign at one of them may hold words, and stays.
  if (byPart.filter(icons => icons.length > 0).length <= newIcons.length / 2) return false
  const size = medianOf(old.map(({ box }) => Math.max(box.w, box.h)))
  for (const [part, outline] of newIcons.entries()) {
    const [first] = byPart[part] ?? []
    const box = spanOf((byPart[part] ?? []).map(icon => icon.box))
    const at = box && { x: middleAcross(box) - size / 2, y: middleDown(box) - size / 2, w: size, h: size }
    const written = first && at && rootOf(iconXml(outline, at, first.color, context.k))
    if (written) tree.append(written)
  }
  return true
}

/** The strokes that lie on each other. */
function asDrawings(strokes: Leaf[]): Leaf[][] {
  const drawings: Leaf[][] = []
  for (const stroke of strokes) {
    const own = drawings.find(one => one.some(({ box }) => !!box && !!stroke.box && touches(box, stroke.box)))
    if (own) own.push(stroke)
    else drawings.push([stroke])
  }
  return drawings
}

function oldIcon(
  drawing: Leaf[],
  { leaves, parts, plates }: { leaves: Leaf[]; parts: number[][]; plates: Leaf[] },
  context: PartContext,
): OldIcon | undefined {
  const box = spanOf(drawing.flatMap(stroke => stroke.box ?? []))
  if (!box) return undefined
  const orders = parts.flat()
  const next =
    orders[
      nearestTo(
        box,
        orders.flatMap(order => leaves[order] ?? []),
      )
    ]
  const part = parts.findIndex(places => places.includes(next ?? -1))
  const isUnder = ({ box: plate }: Leaf) =>
    !!plate &&
    plate.x <= middleAcross(box) &&
    plate.x + plate.w >= middleAcross(box) &&
    plate.y <= middleDown(box) &&
    plate.y + plate.h >= middleDown(box)
  const ground = plates
    .filter(isUnder)
    .flatMap(({ node }) => fillOf(node, context) ?? [])
    .at(-1)
  const own = drawing.flatMap(({ node }) => fillOf(node, context) ?? lineOf(node, context) ?? [])
  const color = (name: string) => schemeColor(context.pal, name)
  // Of a picture, nobody knows the colour.
  const [seen = '#FFFFFF'] = [...own, color('accent1'), color('tx1'), '#FFFFFF', '#000000'].flatMap(one =>
    one && contrast(one, ground ?? color('bg1') ?? '#FFFFFF') >= 2 ? one : [],
  )
  return { part, box, color: seen }
}

function iconXml(outline: PathSegment[], { x, y, w, h }: Box, color: string, k: number): string {
  const emu = (points: number) => Math.round(points / k)
  const frame = [el('a:off', { x: emu(x), y: emu(y) }), el('a:ext', { cx: emu(w), cy: emu(h) })]
  const fine = (length: number) => Math.round(100 * length)
  return el(
    'p:sp',
    { 'xmlns:p': `${schemas}/presentationml/2006/main`, 'xmlns:a': `${schemas}/drawingml/2006/main` },
    '<p:nvSpPr><p:cNvPr id="1" name="Icon"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>',
    wrap(
      'p:spPr',
      wrap('a:xfrm', ...frame),
      customGeometry(outline, { w: fine(side), h: fine(side) }, (x, y) => ({ x: fine(x), y: fine(y) })),
      wrap('a:solidFill', el('a:srgbClr', { val: color.slice(1) })),
      '<a:ln><a:noFill/></a:ln>',
    ),
  )
}
