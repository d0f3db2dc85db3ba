/*
 * Looks through the slides after the first for words that stand in the same place near the title
 * on at least half of those with a title. Both exported finders only give a test of where a box is
 * against the title. The shared function gathers the boxes that pass, compares them across slides
 * and returns the first place that is common enough, or undefined.
 */
import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { Leaf } from './leaves'
import type { OwnSlides } from './own-slides'

/** Where most slides of a finished deck say their point in one line, in a box of their own right under the title. In EMU. */
export const lineUnderTitles = (own: OwnSlides): TemplateParts['line'] =>
  lineAtTitles(own, ({ y, w, h }, title, { cx, cy }) => {
    const end = title.y + title.h
    return w >= 0.5 * cx && h < 0.12 * cy && y > end - 0.02 * cy && y < end + 0.08 * cy
  })

/** Where most of them name their subject, in small words right over the title. */
export const lineOverTitles = (own: OwnSlides): Box | undefined =>
  lineAtTitles(own, ({ x, y, h }, title, { cx, cy }) => {
    const above = title.y - y - h
    return h < 0.06 * cy && above > -0.02 * cy && above < 0.05 * cy && Math.abs(x - title.x) < 0.02 * cx
  })

function lineAtTitles(
  { read, size }: OwnSlides,
  isThere: (box: Box, title: Box, size: TemplateParts['size']) => boolean,
): TemplateParts['line'] {
  const contents = read.slice(1).flatMap(({ leaves }) => {
    const title = leaves.find(({ isTitle, words }) => isTitle && words)
    if (!title) return []
    const isLine = ({ kind, isPlaced, box }: Leaf) => kind === 'words' && !isPlaced && isThere(box, title.box, size)
    // A titled slide without such a line gives an empty list, so that it still counts in how many
    // there must be.
    return [leaves.filter(isLine).map(line => ({ ...line, isInEnglish: isLatin(line) && !isLatin(title) }))]
  })
  const near = (4 / 540) * size.cy
  const isAt = (box: Box) => (other: Leaf) =>
    (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(other.box[side] - box[side]) <= near)
  const least = Math.max(3, contents.length / 2)
  for (const { box } of contents.flat()) {
    // Takes one line at most from each slide, so two close boxes on one slide don't count twice.
    const there = contents.flatMap(lines => lines.find(isAt(box)) ?? [])
    const { size: count } = new Set(there.map(({ words }) => words))
    const isInEnglish = there.filter(line => line.isInEnglish).length > there.length / 2
    // A company's name repeated on each slide gives a count of 1 and fails here.
    if (there.length >= least && count > there.length / 2 && count >= 3)
      return { ...box, ...(isInEnglish && { isInEnglish }) }
  }
}

/**
 * Words without letters, such as "2030", pass as Latin.
 */
const isLatin = ({ words }: Leaf) => !/(?!\p{Script=Latin})\p{L}/u.test(words)
