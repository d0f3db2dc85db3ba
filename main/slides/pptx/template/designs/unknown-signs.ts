import type { Box } from '../../../../../shared/slides/elements'
import { speaks } from '../../../../../shared/slides/names'
import type { TemplatePart, TemplateParts } from '../../../../../shared/slides/template'
import { isPhotograph } from './house-pictures'
import type { Leaf } from './leaves'
import { isMiddleIn } from './old-icons'
import { isOfOneSize, signsAmong } from './ornaments'

/**
 * Little pictures on discs alike, each about what was said beside it. Where they have no names, nobody can tell whether they
 * suit new words. `also`: those without a disc, each right over its words. Answers their places among `leaves`.
 */
export function unknownSigns(
  leaves: Leaf[],
  rels: TemplatePart['rels'],
  { cx }: TemplateParts['size'],
  also: boolean,
): number[] {
  const isLittle = ({ w, h }: Box) => Math.max(w, h) < 0.1 * cx
  const isSign = ({ kind, box, isPlaced, picture = '' }: Leaf) =>
    kind === 'picture' && isLittle(box) && !isPlaced && !isPhotograph(rels[picture])
  // A telephone and a letter suit whoever can be reached.
  if (leaves.some(({ words }) => /\S@\S|www\./.test(words))) return []
  const signs = leaves.filter(isSign)
  const onDiscs = signs.flatMap(leaf => {
    const disc = discUnder(leaf, leaves)
    return disc ? { leaf, disc } : []
  })
  const alike = onDiscs.flatMap(({ leaf, disc }) =>
    onDiscs.filter(other => isOfOneSize(disc, other.disc)).length > 1 ? leaf : [],
  )
  const found = alike.length > 0 || !also ? alike : overWords(signs, leaves, 0.07 * cx)
  return signsAmong(found).length > 0 ? [] : found.map(leaf => leaves.indexOf(leaf))
}

/** It was drawn for this picture alone. A portrait fills its own. */
function discUnder(picture: Leaf, leaves: Leaf[]): Leaf | undefined {
  const side = Math.max(picture.box.w, picture.box.h)
  return leaves.find(
    ({ kind, fill, box }) =>
      kind === 'drawn' &&
      !!fill &&
      Math.min(box.w, box.h) > 1.25 * side &&
      Math.max(box.w, box.h) < 3 * side &&
      isMiddleIn(picture.box, { x: box.x + 0.4 * box.w, y: box.y + 0.4 * box.h, w: 0.2 * box.w, h: 0.2 * box.h }) &&
      !leaves.some(one => one.kind === 'words' && isMiddleIn(one.box, box)),
  )
}

/** Three or more of one size. Faces are larger or have names under them, and most logos are wider than high. */
function overWords(signs: Leaf[], leaves: Leaf[], most: number): Leaf[] {
  const texts = leaves.filter(({ kind }) => kind === 'words')
  const isOver = ({ x, y, w, h }: Box) =>
    texts.some(({ box }) => {
      const below = box.y - y - h
      return x + w / 2 > box.x && x + w / 2 < box.x + box.w && below > -0.3 * h && below < 1.5 * h
    })
  const [first] = signs
  const areIcons = signs.every(
    one =>
      !!first &&
      isOfOneSize(first, one) &&
      !one.isRound &&
      one.box.w < most &&
      Math.abs(one.box.w - one.box.h) < 0.2 * one.box.h &&
      isOver(one.box),
  )
  const areNamed = texts.some(({ lines }) => speaks(lines.split('\n')[0]))
  return signs.length > 2 && areIcons && !areNamed ? signs : []
}
