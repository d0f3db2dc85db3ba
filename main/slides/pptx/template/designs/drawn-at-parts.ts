import type { Box } from '../../../../../shared/slides/elements'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import type { Leaf } from './leaves'

/** What is drawn at and between the parts of a slide, and tells what else may stand there. `near`: a small distance. */
export function drawnAtParts(
  parts: Leaf[][],
  leaves: Leaf[],
  near: number,
): Pick<NamedDesign, 'isChain' | 'isJoined' | 'isLinked' | 'labelsOf' | 'saysMore'> {
  const isWithin = ({ kind, box }: Leaf) =>
    kind === 'drawn' && parts.some(([head, text]) => head && text && isBetween(box, head.box, text.box))
  const arrows = leaves.filter(({ isArrow }) => isArrow)
  const within = arrows.filter(isWithin)
  const heads = parts.flatMap(([first]) => (first ? [first.box] : []))
  const lines = leaves.filter(({ kind, fill, isPlaced }) => kind === 'drawn' && !fill && !isPlaced)
  const isJoining = ({ box }: Leaf) => heads.filter(head => runsThrough(box, head, near)).length > 1
  const links = leaves.filter(({ isLink }) => isLink)
  const pictured = pictureWithLabels(parts, leaves)
  const isLinked = parts.length > 2 && links.length >= parts.length - 1
  return {
    ...(parts.length > 2 && arrows.length - within.length >= parts.length - 1 && { isChain: true }),
    ...((isLinked || lines.some(isJoining)) && { isJoined: true }),
    ...(isLinked && { isLinked }),
    ...(pictured && { labelsOf: pictured.told }),
    ...((within.length >= parts.length || haveOwnDrawings(parts, leaves)) && { saysMore: true }),
  }
}

/** Lines that are drawn over it end at its details. Under it, they would only lead to the whole. */
function pictureWithLabels(parts: Leaf[][], leaves: Leaf[]): Leaf | undefined {
  const isPointed = ({ kind, box }: Leaf, order: number) =>
    kind === 'picture' &&
    leaves.slice(order).filter(one => isLine(one) && endsInside(one.box, box)).length >= parts.length
  return parts.length > 2 ? leaves.find(isPointed) : undefined
}

const isLine = ({ preset = '' }: Leaf) => /^line$|connector/i.test(preset)

function endsInside(line: Box, { x, y, w, h }: Box): boolean {
  const [right, bottom] = [line.x + line.w, line.y + line.h]
  const isApart = right < x || line.x > x + w || bottom < y || line.y > y + h
  const isWithin = line.x >= x && right <= x + w && line.y >= y && bottom <= y + h
  const isAcross = (line.x <= x && right >= x + w) || (line.y <= y && bottom >= y + h)
  return !isApart && !isWithin && !isAcross
}

/** From the one to the other, below or beside it. */
function isBetween({ x, y, w, h }: Box, head: Box, text: Box): boolean {
  const [across, down] = [x + w / 2, y + h / 2]
  const areBoth = (isOver: (box: Box) => boolean) => isOver(head) && isOver(text)
  const isBelow = areBoth(box => across > box.x && across < box.x + box.w) && down > head.y + head.h && down < text.y
  const isBeside = areBoth(box => down > box.y && down < box.y + box.h) && across > head.x + head.w && across < text.x
  return isBelow || isBeside
}

/** Through its middle, or up to its edge at that height. What lies across that parts it from others. */
function runsThrough(line: Box, { x, y, w, h }: Box, near: number): boolean {
  const [across, down] = [x + w / 2, y + h / 2]
  return line.w > line.h
    ? line.y - h / 4 < down && line.y + line.h + h / 4 > down && line.x < x + w + near && line.x + line.w > x - near
    : line.x - w / 4 < across && line.x + line.w + w / 4 > across && line.y < y + h + near && line.y + line.h > y - near
}

/** Several shapes at each, and not the same ones at all parts: a thing of which its words speak, or a face. */
export function haveOwnDrawings(parts: Leaf[][], leaves: Leaf[]): boolean {
  const ends = parts.map(part => Math.max(...part.map(leaf => leaves.indexOf(leaf)))).toSorted((a, b) => a - b)
  const drawings = ends.map((end, i) => {
    const own = leaves.slice((ends[i - 1] ?? -1) + 1, end).filter(({ kind, isPlaced }) => kind === 'drawn' && !isPlaced)
    return own.map(({ box: { w, h } }) => `${Math.round(w / 1e4)}x${Math.round(h / 1e4)}`)
  })
  return drawings.every(({ length }) => length > 3) && new Set(drawings.map(String)).size > 1
}
