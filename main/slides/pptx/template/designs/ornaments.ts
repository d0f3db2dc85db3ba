import type { Box } from '../../../../../shared/slides/elements'
import { isPerson } from '../../../../../shared/slides/names'
import { isNameOnly, namesCustomer, showsOldTalk } from '../../../../../shared/slides/old-pictures'
import type { TemplatePart } from '../../../../../shared/slides/template'
import type { Leaf } from './leaves'

/**
 * Whether a picture belongs to the form of a finished slide, and not to what that said: the wheels around its figures, a
 * little drawing over each step, the strip of film or the water that lies beneath all of its words.
 */
export function isOrnament(leaf: Leaf, leaves: Leaf[], rels: TemplatePart['rels']): boolean {
  if (leaf.kind !== 'picture' || leaf.isPlaced) return false
  const pictures = leaves.filter(({ kind, isPlaced }) => kind === 'picture' && !isPlaced)
  const alike = pictures.filter(other => isOfOneSize(leaf, other))
  if (alike.length > 1 && alike.every(plate => leaves.some(isInMiddleOf(plate.box)))) return true
  if (showsOldTalk(leaf.said, true)) return false
  const isSame = (other: Leaf) => rels[other.picture ?? ''] === rels[leaf.picture ?? '']
  // Nobody shows one photograph twice, nor calls several by one name.
  const isOfOneKind = (other: Leaf) => isSame(other) || (!!leaf.told && isDrawing(leaf) && other.told === leaf.told)
  return (alike.length > 1 && alike.every(isOfOneKind)) || liesUnder(leaf, leaves)
}

/** One little drawing for each part of a slide, as its people chose it for what that said. */
export function signsAmong(held: Leaf[]): Leaf[] {
  const pictures = held.filter(({ kind }) => kind === 'picture')
  const [first] = pictures
  const isSign = (leaf: Leaf) => isDrawing(leaf) && !showsOldTalk(leaf.said, true)
  const areAlike = !!first && pictures.length > 1 && pictures.every(one => isSign(one) && isOfOneSize(first, one))
  return areAlike ? pictures : []
}

/** A sign in the middle of a disc that was drawn for it alone, and would be empty without it. */
export function isOnOwnPlate(leaf: Leaf, leaves: Leaf[]): boolean {
  const isAlone = leaves.filter(one => one.kind === 'picture' && isOfOneSize(leaf, one)).length === 1
  const { x, y } = middleOf(leaf.box)
  const isPlate = ({ kind, box }: Leaf) =>
    kind === 'drawn' &&
    box.w > leaf.box.w &&
    box.w < 3 * leaf.box.w &&
    box.h < 3 * leaf.box.h &&
    Math.abs(middleOf(box).x - x) < 0.1 * box.w &&
    Math.abs(middleOf(box).y - y) < 0.1 * box.h
  return leaf.kind === 'picture' && isAlone && leaves.some(isPlate)
}

export const isOfOneSize = ({ box }: Leaf, other: Leaf, more = 0.05) =>
  Math.abs(other.box.w - box.w) <= more * box.w && Math.abs(other.box.h - box.h) <= more * box.h

/** A few words in its very middle, as in a wheel. */
const isInMiddleOf = (plate: Box) => (leaf: Leaf) =>
  leaf.kind === 'words' &&
  leaf.words.length <= 12 &&
  leaf.box.w < plate.w &&
  Math.abs(middleOf(leaf.box).x - middleOf(plate).x) < 0.05 * plate.w &&
  Math.abs(middleOf(leaf.box).y - middleOf(plate).y) < 0.1 * plate.h

const middleOf = ({ x, y, w, h }: Box) => ({ x: x + w / 2, y: y + h / 2 })

/** Signs tell what the words beside them say. */
const isDrawing = ({ told }: Leaf) => isNameOnly(told) && !isPerson(told) && !namesCustomer(told)

/** All that was written on the slide itself stands on it. */
function liesUnder(leaf: Leaf, leaves: Leaf[]): boolean {
  const words = leaves.filter(({ kind, isPlaced }) => kind === 'words' && !isPlaced)
  const { x, y, w, h } = leaf.box
  const isOn = (one: Leaf) => {
    const middle = middleOf(one.box)
    return (
      leaves.indexOf(one) > leaves.indexOf(leaf) && middle.x > x && middle.x < x + w && middle.y > y && middle.y < y + h
    )
  }
  return words.length > 1 && isDrawing(leaf) && words.every(isOn)
}
