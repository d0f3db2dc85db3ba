import type { Box } from '../../../../../shared/slides/elements'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import type { Leaf } from './leaves'
import { shapeAt } from './parts-in-rows'

/**
 * One of several parts alike may stand out in colours of its own, as the step that the old talk was about. `near`: a small
 * distance.
 */
export function pickedPart(
  parts: Leaf[][],
  leaves: Leaf[],
  icons: number[],
  near: number,
): Pick<NamedDesign, 'picked'> {
  const drawn = leaves.filter(({ kind, isPlaced }, order) => kind === 'drawn' && !isPlaced && !icons.includes(order))
  const places = (parts[0] ?? []).map((_, at) => parts.flatMap(part => part[at] ?? []))
  const rows = [...places, ...drawn.flatMap(one => rowFrom(one, parts, drawn, near))]
  // Unlike each other, as the countries on a map.
  for (const place of places) {
    const shapes = new Set(place.flatMap(one => shapeAt(one, place, drawn) ?? []))
    if (shapes.size === parts.length && !rows.flat().some(leaf => shapes.has(leaf))) rows.push([...shapes])
  }
  const signs = largestAt(
    parts,
    icons.flatMap(order => leaves[order] ?? []),
  )
  // Where each has colours of its own, the words go with these.
  const [part = -1, ...others] = new Set(rows.flatMap(oddIn))
  if (part < 0 || others.length > 0 || oddIn(signs).some(odd => odd !== part)) return {}
  const picked = [...rows, signs].filter(row => oddIn(row).length > 0)
  return { picked: { part, rows: picked.map(row => row.map(leaf => leaves.indexOf(leaf))) } }
}

/** The house may always pick its first step or its goal. */
export function describePicked({ picked, parts = [] }: NamedDesign): string[] {
  if (!picked) return []
  const stressed = 'the part whose heading you write in **'
  const outer = { 0: 'first', [parts.length - 1]: 'last' }[picked.part]
  return [`${outer ? `its ${outer} part stands out, or ` : 'one can stand out: '}${stressed}`]
}

/** The only one that isn't painted as all others are, and -1 where more differ. None where all are alike. */
function oddIn(row: Leaf[]): number[] {
  const paints = row.map(({ paint }) => paint)
  const looks = new Set(paints).size
  if (looks < 2) return []
  const isOnly = (paint: string) => paints.indexOf(paint) === paints.lastIndexOf(paint)
  return [row.length > 2 && looks === 2 ? paints.findIndex(isOnly) : -1]
}

/** What stands at each part as this does at the first one, or beside it on a line that all have. */
function rowFrom(one: Leaf, parts: Leaf[][], drawn: Leaf[], near: number): Leaf[][] {
  const [first] = parts[0] ?? []
  if (!first) return []
  const likeAt = ([head]: Leaf[]) => {
    const apart = (leaf: Leaf) =>
      (['x', 'y'] as const).map(side => {
        const own = middleOf(leaf, side) - middleOf(one, side)
        return Math.min(Math.abs(own), Math.abs(own - (head ? middleOf(head, side) - middleOf(first, side) : 0)))
      })
    return drawn.filter(
      leaf =>
        apart(leaf).every(distance => distance < near) &&
        (['w', 'h'] as const).every(side => Math.abs(leaf.box[side] - one.box[side]) <= 0.5 * one.box[side]),
    )
  }
  // One may lie on another, as part of a ring does on the whole.
  const here = likeAt([first])
  const found = parts.flatMap(part => {
    const there = part[0] === first ? here : likeAt(part).filter(leaf => !here.includes(leaf))
    return there[here.indexOf(one)] ?? []
  })
  return found[0] === one && new Set(found).size === parts.length ? [found] : []
}

/** Of the strokes of each icon. */
function largestAt(parts: Leaf[][], icons: Leaf[]): Leaf[] {
  const distance = (icon: Leaf, [head]: Leaf[]) =>
    head ? Math.hypot(middleOf(icon, 'x') - middleOf(head, 'x'), middleOf(icon, 'y') - middleOf(head, 'y')) : Infinity
  const nearest = (icon: Leaf) => parts.toSorted((one, other) => distance(icon, one) - distance(icon, other))[0]
  const areaOf = ({ box }: Leaf) => box.w * box.h
  return parts.flatMap(part =>
    icons
      .filter(icon => nearest(icon) === part)
      .toSorted((one, other) => areaOf(other) - areaOf(one))
      .slice(0, 1),
  )
}

const middleOf = ({ box }: { box: Box }, side: 'x' | 'y') => box[side] + box[side === 'x' ? 'w' : 'h'] / 2
