import { customGeometry } from '../../../../shared/office/custom-geometry'
import { el, schemas, wrap } from '../../../../shared/office/write-xml'
import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import { areStrokesOfOne, together } from '../../../../shared/slides/strokes'
import type { NamedDesign, PictureInk } from '../../../../shared/slides/template-designs'
import {
  bottomOf,
  liesInside,
  medianOf,
  middleAcross,
  middleDown,
  middleOf,
  rightOf,
  spanOf,
} from '../../layouts/pieces/geometry'
import { forLargeWords } from '../../look/colors-on'
import { schemeColor } from '../drawing/colors'
import { pictureIn, readLine } from '../drawing/paint'
import type { PartContext } from '../drawing/theme'
import { child, rootOf } from '../nodes'
import type { Leaf } from './leaves'
import { fillOf, largestPlate, lineOf, nearestTo } from './numbered-plates'
import { isSeen } from './words-in-fields'

/** The side of the ground that the outlines of icons are on. */
const side = 256

interface OldIcon {
  part: number
  box: Box
  plate: Box | undefined
  color: string
}

interface Shown extends Leaf {
  ink?: PictureInk
}

/**
 * Pictures of one set have one ground, in whose middle the new icon stands as well. It is as large as what the old one shows
 * there.
 */
function asShown(leaf: Leaf, ink: PictureInk | undefined): Shown {
  const { box } = leaf
  if (!ink || !box) return leaf
  const side = Math.max(ink.share.w * box.w, ink.share.h * box.h)
  return {
    ...leaf,
    ink,
    box: { ...box, x: middleAcross(box) - side / 2, y: middleDown(box) - side / 2, w: side, h: side },
  }
}

/** Around what an icon shows, its ground has some air. */
const withAir = 1.15

/** How wide the lines of icons are that are drawn in these, on that ground. */
const thinLine = 8

/** Each part has its new icon where the old one stood, as large and in the same colour. False where most had none. */
export function drawNewIcons(
  tree: Element,
  given: Leaf[],
  unused: number[],
  { newIcons = [], oldIcons = [], hasLineIcons, iconInks = {}, parts = [], gone = [] }: NamedDesign,
  context: PartContext,
): boolean {
  const leaves = given.map(
    (leaf, order): Shown =>
      oldIcons.includes(order)
        ? asShown(leaf, iconInks[pictureIn(child(leaf.node, 'blipFill'), context.rels) ?? ''])
        : leaf,
  )
  const isUsed = (order: number) => !unused.includes(order)
  const isPlate = ({ node, box }: Leaf, order: number) =>
    !!box &&
    Math.max(box.w, box.h) < largestPlate &&
    isUsed(order) &&
    !gone.includes(order) &&
    !parts.flat().includes(order) &&
    isSeen(node)
  const plates = leaves.filter(isPlate)
  const strokes = oldIcons.filter(isUsed).flatMap(order => leaves[order] ?? [])
  // Where the others have moved to, the words and the plate of a part that is left out may still lie.
  const here = leaves.map((leaf, order) => (isUsed(order) ? leaf : { ...leaf, box: undefined }))
  const shown = { leaves: here, parts: parts.map(part => part.filter(isUsed)) }
  const old = asDrawings(strokes, plates).flatMap(drawing => oldIcon(drawing, shown, context) ?? [])
  const byPart = newIcons.map((_, part) => old.filter(icon => icon.part === part))
  // The sign at one of them may hold words, and stays.
  if (byPart.filter(icons => icons.length > 0).length <= newIcons.length / 2) return false
  const size = withAir * medianOf(old.map(sideOf))
  const thin = (thinLine / side) * size
  const widths = strokes.flatMap(({ node, box, ink }) =>
    ink && box ? ink.stroke * box.w : (readLine(child(node, 'spPr'), child(node, 'style'), context)?.w ?? []),
  )
  // All lines of an icon are outlines: one around these makes them heavier.
  const heavier = hasLineIcons ? Math.min(Math.max(0, medianOf(widths) - thin), thin) : 0
  // Furniture of all heights has one floor.
  const texts = parts.map(part => spanOf(part.flatMap(order => leaves[order]?.box ?? [])))
  const spreadOf = (levelOf: (box: Box) => number) => {
    const levels = old.map(({ part, box }) => levelOf(box) - (texts[part]?.y ?? 0))
    return Math.max(...levels) - Math.min(...levels)
  }
  const stand = spreadOf(bottomOf) < 0.5 * spreadOf(middleDown)
  const across = middleOnPlate(old, middleAcross, size / 4)
  const down = middleOnPlate(old, middleDown, size / 4)
  for (const [part, outline] of newIcons.entries()) {
    const [icon] = byPart[part] ?? []
    const y = icon && (stand && !icon.plate ? bottomOf(icon.box) - size : down(icon) - size / 2)
    const at = icon && { x: (middleInColumn(icon, old, size) ?? across(icon)) - size / 2, y: y ?? 0, w: size, h: size }
    const written = at && rootOf(iconXml(outline, at, { color: icon.color, heavier }, context.k))
    if (written) tree.append(written)
  }
  return true
}

/** On plates alike, old icons stood each a little elsewhere, as far as `most`, so that they looked right. New ones stand alike. */
function middleOnPlate(old: OldIcon[], middle: (box: Box) => number, most: number): (icon: OldIcon) => number {
  const offset = medianOf(old.flatMap(({ box, plate }) => (plate ? middle(box) - middle(plate) : [])))
  return ({ box, plate }) => {
    const usual = plate ? middle(plate) + offset : middle(box)
    return Math.abs(usual - middle(box)) < most ? usual : middle(box)
  }
}

/**
 * Below each other, old icons were each as wide as it took. New ones have one axis there, and begin or end where all of these
 * did.
 */
function middleInColumn({ box, plate }: OldIcon, old: OldIcon[], size: number): number | undefined {
  const column = old.flatMap(one => (!one.plate && one.box.x < rightOf(box) && rightOf(one.box) > box.x ? one.box : []))
  const isOneFor = (levelOf: (box: Box) => number, slack = 1) => {
    const levels = column.map(levelOf)
    return Math.max(...levels) - Math.min(...levels) < slack
  }
  if (plate || isOneFor(middleAcross)) return undefined
  const half = size / withAir / 2
  if (isOneFor(({ x }) => x)) return box.x + half
  if (isOneFor(rightOf)) return rightOf(box) - half
  return isOneFor(middleAcross, size / 2) ? medianOf(column.map(middleAcross)) : undefined
}

/** On its own plate, a flat one is as large as a high one. Elsewhere it has no more room than that takes. */
const sideOf = ({ box: { w, h }, plate }: OldIcon) => (plate ? Math.max(w, h) : Math.sqrt(w * h))

interface Drawing {
  strokes: Shown[]
  plate?: Leaf
}

/** The strokes on the same plate, or those that belong together or are one small group in the file. */
function asDrawings(strokes: Shown[], plates: Leaf[]): Drawing[] {
  const placed = strokes.flatMap(stroke => {
    const { box } = stroke
    return box ? { stroke, box, plate: plates.findLast(one => !!one.box && liesInside(middleOf(box), one.box, 0)) } : []
  })
  const drawings = together(
    placed,
    (one, other) =>
      one.plate === other.plate &&
      (!!one.plate || areStrokesOfOne(one.box, other.box) || areGrouped(one.stroke, other.stroke, strokes)),
  )
  return drawings.map(drawing => ({ strokes: drawing.map(({ stroke }) => stroke), plate: drawing[0]?.plate }))
}

/** As a head above its shoulders. Several icons may be one group, too. */
function areGrouped({ node }: Leaf, other: Leaf, strokes: Leaf[]): boolean {
  const group = node.parentElement
  const members = strokes.filter(one => one.node.parentElement === group)
  const { w = Infinity, h = Infinity } = spanOf(members.flatMap(({ box }) => box ?? [])) ?? {}
  return group?.localName === 'grpSp' && other.node.parentElement === group && Math.max(w, h) < largestPlate
}

function oldIcon(
  { strokes, plate }: Drawing,
  { leaves, parts }: { leaves: Leaf[]; parts: number[][] },
  context: PartContext,
): OldIcon | undefined {
  const box = spanOf(strokes.flatMap(stroke => stroke.box ?? []))
  if (!box) return undefined
  const orders = parts.flat()
  const texts = orders.flatMap(order => leaves[order] ?? [])
  const part = parts.findIndex(places => places.includes(orders[nearestTo(plate?.box ?? box, texts)] ?? -1))
  const color = (name: string) => schemeColor(context.pal, name)
  const isUnder = (leaf: Leaf) =>
    !!leaf.box && !strokes.includes(leaf) && !texts.includes(leaf) && liesInside(middleOf(box), leaf.box, 0)
  const under = leaves.filter(isUnder).flatMap(({ node }) => fillOf(node, context) ?? [])
  const ground = under.at(-1) ?? color('bg1') ?? '#FFFFFF'
  const inks = strokes.flatMap(({ node, ink }) => ink?.color ?? fillOf(node, context) ?? lineOf(node, context) ?? [])
  const [own] = inks.toSorted((one, other) => contrast(other, ground) - contrast(one, ground))
  if (own && contrast(own, ground) > 1.3) return { part, box, plate: plate?.box, color: own }
  // Of a picture that can't be read, nobody knows the colour.
  const others = [color('accent1'), color('tx1'), '#FFFFFF'].flatMap(one => one ?? [])
  return {
    part,
    box,
    plate: plate?.box,
    color: others.find(one => contrast(one, ground) >= forLargeWords) ?? '#000000',
  }
}

function iconXml(
  outline: PathSegment[],
  { x, y, w, h }: Box,
  { color, heavier }: { color: string; heavier: number },
  k: number,
): string {
  const emu = (points: number) => Math.round(points / k)
  const frame = [el('a:off', { x: emu(x), y: emu(y) }), el('a:ext', { cx: emu(w), cy: emu(h) })]
  const fine = (length: number) => Math.round(100 * length)
  const ink = wrap('a:solidFill', el('a:srgbClr', { val: color.slice(1) }))
  return el(
    'p:sp',
    { 'xmlns:p': `${schemas}/presentationml/2006/main`, 'xmlns:a': `${schemas}/drawingml/2006/main` },
    '<p:nvSpPr><p:cNvPr id="1" name="Icon"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>',
    wrap(
      'p:spPr',
      wrap('a:xfrm', ...frame),
      customGeometry(outline, { w: fine(side), h: fine(side) }, (x, y) => ({ x: fine(x), y: fine(y) })),
      ink,
      heavier > 0 ? el('a:ln', { w: emu(heavier) }, ink, '<a:round/>') : '<a:ln><a:noFill/></a:ln>',
    ),
  )
}
