import { isFarewell } from '../../../../shared/slides/old-talk'
import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { bottomOf, limited, touches } from '../../layouts/pieces/geometry'
import { child, descendants } from '../nodes'
import { correct } from './correct-place'
import type { Leaf } from './leaves'
import { scaleIn } from './spread-parts'

/** In points of our page. Whose template it is stands in smaller ones. */
const leastToRead = 12

/**
 * Under its thanks, a last page may have nothing but small print at its foot. What a new talk says there stands below the
 * thanks, large enough to be read. `size`: that of the thanks. `k`: points of the page an EMU.
 */
export function raiseSmallPrint(leaves: Leaf[], { places }: NamedDesign, size: number, k: number): void {
  const [thanks, print, ...others] = places
  const isPrint = print?.kind === 'text' && (print.points ?? leastToRead) < leastToRead
  const [title, line] = [thanks, print].map(place => leaves[place?.order ?? -1])
  if (!isPrint || others.length > 0 || !isFarewell(thanks?.prompt ?? '') || !title?.box || !line?.box) return
  const own = limited(0.45 * size, 16, 24)
  const below = { ...title.box, y: bottomOf(title.box) + 0.2 * size, h: 2.6 * own }
  const isFree = leaves.every(({ box }) => !box || box === title.box || box === line.box || !touches(box, below))
  if (!isFree || line.box.y < below.y) return
  const moved = {
    across: below.x - line.box.x,
    wider: below.w - line.box.w,
    down: below.y - line.box.y,
    taller: below.h - line.box.h,
  }
  correct(line.node, moved, k * scaleIn(line.node))
  child(line.node, 'txBody', 'bodyPr')?.setAttribute('anchor', 't')
  for (const name of ['rPr', 'endParaRPr'])
    for (const look of descendants(line.node, name)) look.setAttribute('sz', String(Math.round(own / (127 * k))))
}
