import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { leavesInPlace } from './inherited'
import type { Leaf } from './leaves'

/**
 * Where most slides of a finished deck say their point in one line, in a box of their own right under the title. In EMU.
 */
export function lineUnderTitles(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  { cx, cy }: TemplateParts['size'],
): Box | undefined {
  const contents = slides.slice(1).flatMap(slide => {
    const { leaves } = leavesInPlace(slide, sheets)
    const title = leaves.find(({ isTitle, words }) => isTitle && words)
    if (!title) return []
    const end = title.box.y + title.box.h
    const isLine = ({ kind, isPlaced, box: { y, w, h } }: Leaf) =>
      kind === 'words' && !isPlaced && w >= 0.5 * cx && h < 0.12 * cy && y > end - 0.02 * cy && y < end + 0.08 * cy
    return [leaves.filter(isLine)]
  })
  const near = (4 / 540) * cy
  const isAt = (box: Box) => (other: Leaf) =>
    (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(other.box[side] - box[side]) <= near)
  const least = Math.max(3, contents.length / 2)
  return contents.flat().find(({ box }) => {
    const said = contents.flatMap(lines => lines.find(isAt(box))?.words ?? [])
    return said.length >= least && new Set(said).size > said.length / 2 && new Set(said).size >= 3
  })?.box
}
