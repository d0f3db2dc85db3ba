/*
 * Compares where the words of a title end with where its sample ended, and moves the nearby text
 * below by the difference. The sample is placed and measured in the same way as the new words, so
 * that the two ends can be compared. Drawn shapes and other texts then limit the move.
 */
import type { TextElement } from '../../../../shared/slides/elements'
import type { FieldFit, PlaceLook } from '../../../../shared/slides/template-designs'
import { wordsBox } from '../../look/looked'
import type { LayoutContext } from '../context'
import { bottomOf, liesInside, middleOf, overlapOf } from '../pieces/geometry'
import { placeWords } from './placed-words'

/**
 * What stands right under the title of a finished slide keeps its distance from a longer one, as far as there is room
 * below: how its box changes for that.
 */
export function underLongerTitle(
  texts: ReadonlyMap<PlaceLook, TextElement>,
  context: LayoutContext,
): [PlaceLook, FieldFit][] {
  const { m, theme, page, design } = context
  const [title, text] = [...texts].find(([{ kind, box }]) => kind === 'title' && !box.turn && !box.downwards) ?? []
  if (!title || !text || !title.sample) return []
  const old = wordsBox(placeWords({ text: title.sample }, title, context).at(0), m, theme)
  const grown = bottomOf(wordsBox(text, m, theme)) - bottomOf(old)
  const seen = [...texts].map(([look, own]) => ({ look, own, box: wordsBox(own, m, theme) }))
  // The gap must be smaller than a letter of the title is high. For the overlap, the box is lifted
  // to the title's height, so that only its sides count.
  const isUnder = ({ own, box }: (typeof seen)[number]) => {
    const gap = box.y - bottomOf(old)
    return own !== text && gap > 0 && gap < text.size && overlapOf({ ...box, y: old.y }, old).w > 0
  }
  const next = seen.find(isUnder)
  if (!next || grown < 2) return []
  const { look, own, box } = next
  const drawn = [title.plate, ...(design?.behind ?? []), ...(design?.frame.under ?? [])].flatMap(one =>
    one && 'h' in one ? one : [],
  )
  // Whatever the middle of the text lies in, the page or a drawn shape, has to hold it after the
  // move as well.
  const ends = [page, ...drawn].filter(one => liesInside(middleOf(box), one, 0)).map(bottomOf)
  const below = [...drawn, ...seen.map(other => other.box)].filter(
    one => one.y >= bottomOf(box) - 2 && overlapOf({ ...one, y: box.y, h: box.h }, box).w > 0,
  )
  // This is below zero where the text is too close to an edge already; `up` is then positive, and
  // nothing moves.
  const room = Math.min(...ends, ...below.map(({ y }) => y)) - bottomOf(box) - 0.5 * own.size
  const up = -Math.min(grown, room)
  return up < -2 ? [[look, { across: 0, wider: 0, taller: 0, wordsAcross: 0, down: up, up }]] : []
}
