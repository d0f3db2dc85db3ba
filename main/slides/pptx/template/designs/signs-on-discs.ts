import type { Box } from '../../../../../shared/slides/elements'
import type { TemplatePart, TemplateParts } from '../../../../../shared/slides/template'
import { isPhotograph } from './house-pictures'
import type { Leaf } from './leaves'
import { isOfOneSize, signsAmong } from './ornaments'

/**
 * Little pictures on discs alike, each about what was said beside it. Where they have no names, nobody can tell whether they
 * suit new words. Answers their places among `leaves`.
 */
export function unknownSigns(leaves: Leaf[], rels: TemplatePart['rels'], { cx }: TemplateParts['size']): number[] {
  const isLittle = ({ w, h }: Box) => Math.max(w, h) < 0.1 * cx
  const found = leaves.flatMap((leaf, order) => {
    const isSign = isLittle(leaf.box) && !leaf.isPlaced && !isPhotograph(rels[leaf.picture ?? ''])
    const disc = isSign ? discUnder(leaf, leaves) : undefined
    return disc ? { leaf, order, disc } : []
  })
  const alike = found.filter(({ disc }) => found.filter(other => isOfOneSize(disc, other.disc)).length > 1)
  return signsAmong(alike.map(({ leaf }) => leaf)).length > 0 ? [] : alike.map(({ order }) => order)
}

/** It was drawn for this picture alone. A portrait fills its own. */
export function discUnder(picture: Leaf, leaves: Leaf[]): Leaf | undefined {
  const { w, h } = picture.box
  const side = Math.max(w, h)
  const isDisc = ({ kind, fill, box }: Leaf) =>
    kind === 'drawn' &&
    !!fill &&
    Math.min(box.w, box.h) > 1.25 * side &&
    Math.max(box.w, box.h) < 3 * side &&
    isMiddleIn(picture.box, { x: box.x + 0.4 * box.w, y: box.y + 0.4 * box.h, w: 0.2 * box.w, h: 0.2 * box.h }) &&
    !leaves.some(one => one.kind === 'words' && isMiddleIn(one.box, box))
  return picture.kind === 'picture' ? leaves.find(isDisc) : undefined
}

function isMiddleIn(inner: Box, { x, y, w, h }: Box): boolean {
  const [across, down] = [inner.x + inner.w / 2, inner.y + inner.h / 2]
  return across >= x && across <= x + w && down >= y && down <= y + h
}
