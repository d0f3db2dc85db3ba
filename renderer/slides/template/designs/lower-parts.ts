import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { bottomOf, liesInside, overlapOf, spanOf } from '../../layouts/pieces/geometry'
import { correct } from './correct-place'
import type { Leaf } from './leaves'
import { marksOfParts } from './marks-of-parts'
import { scaleIn } from './spread-parts'

/**
 * Moves the parts of a slide, and what is drawn for them, half as far down as the line below them reached that a new slide
 * doesn't have. `unused`: of parts that it doesn't have either. `k`: points of the page an EMU.
 */
export function lowerParts(
  leaves: Leaf[],
  { parts = [], shown, places, isWithoutLine }: NamedDesign,
  unused: number[],
  k: number,
): void {
  const boxOf = (order: number) => leaves[order]?.box ?? []
  const [line] = places.flatMap(({ order, isUnderParts }) => (isUnderParts ? boxOf(order) : []))
  const columns = parts.slice(0, shown).flatMap(part => spanOf(part.flatMap(boxOf)) ?? [])
  const words = spanOf(columns)
  if (!isWithoutLine || !line || !words || overlapOf({ ...line, y: words.y }, words).w < 0.5 * line.w) return
  const others = places.flatMap(({ order }) => (parts.flat().includes(order) ? [] : order))
  const all = leaves.flatMap(({ node, box }, order) =>
    box && !others.includes(order) && !unused.includes(order) ? [{ node, box, order }] : [],
  )
  // Discs over the words of each part go with these, and so does the line through them.
  const marks = marksOfParts(all, columns, true)
  const top = Math.min(words.y, ...all.flatMap(({ box, order }) => (marks.has(order) ? box.y : [])))
  const held = all.filter(
    ({ box }) =>
      liesInside(box, { ...words, y: top, h: line.y - top }, 0.1 * words.w) &&
      bottomOf(box) > top &&
      bottomOf(box) <= line.y + 0.5 * line.h,
  )
  const area = spanOf(held.map(({ box }) => box)) ?? words
  // A line along the upper edge of their boxes goes with these.
  const drawn = all.filter(one => held.includes(one) || liesInside(one.box, area, 4))
  const end = Math.max(...drawn.map(({ box }) => bottomOf(box)))
  const down = (bottomOf(line) - end) / 2
  if (down > 0) for (const { node } of drawn) correct(node, { down }, k * scaleIn(node))
}
