import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { overlapOf } from '../../layouts/pieces/geometry'
import { correct } from './correct-place'
import type { Leaf } from './leaves'
import { scaleIn } from './spread-parts'

/** Moves the texts of a slide's parts up to where the line stood that a new slide has in none of them. `k`: points an EMU. */
export function raiseTexts(leaves: Leaf[], { parts = [], unused = [], isFixed }: NamedDesign, k: number): void {
  // Above a line, they would leave it.
  if (isFixed) return
  for (const [i, part] of parts.entries()) {
    const [text, line] = [leaves[part.at(-1) ?? -1], leaves[unused[i] ?? -1]]
    if (!text?.box || !line?.box) continue
    const up = text.box.y - line.box.y
    const isBelow = up >= 0.5 * line.box.h && overlapOf({ ...line.box, y: text.box.y }, text.box).w > 0.5 * line.box.w
    if (isBelow) correct(text.node, { down: -up }, k * scaleIn(text.node))
  }
}
