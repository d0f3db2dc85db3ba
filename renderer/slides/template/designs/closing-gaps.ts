import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import {
  bottomOf,
  liesInside,
  middleAcross,
  middleDown,
  middleOf,
  rightOf,
  spanOf,
} from '../../layouts/pieces/geometry'
import { type Correction, slip } from './correct-place'

/** Words move to where an icon stood before them, and half as far up where one stood over them. */
export function closingGaps(
  texts: PlaceLook[],
  gaps: Box[],
  all: PlaceLook[],
): (look: PlaceLook) => Pick<Correction, 'across' | 'down'> {
  const pairs = gaps.flatMap(gap =>
    texts.map(({ box, levels }) => ({ gap, box, align: levels[0]?.align ?? box.align })),
  )
  const over = pairs.filter(
    ({ gap, box }) => box.y - bottomOf(gap) > -4 && box.y - bottomOf(gap) < 2 * gap.h && isAcross(gap, box),
  )
  const before = pairs.filter(({ gap, box, align = 'l' }) => {
    const apart = box.x - rightOf(gap)
    const isBetween = ({ outer }: PlaceLook) =>
      outer.x > gap.x && rightOf(outer) < box.x + 4 && outer.y < bottomOf(box) && box.y < bottomOf(outer)
    const isBeside = apart > -4 && apart < 2 * gap.w && gap.y < bottomOf(box) && box.y < bottomOf(gap)
    return align === 'l' && isBeside && !all.some(isBetween)
  })
  const up = Math.min(...over.map(({ gap, box }) => box.y - gap.y))
  const isMoved = (box: Box) => over.some(({ gap }) => box.y > gap.y && isAcross(gap, box))
  return ({ box, outer, field }) => {
    // What stands in a band below stays there.
    const isHeld = !!field && !field.isOwn && !gaps.some(gap => liesInside(gap, field.box, 2))
    if (isHeld) return {}
    // A number goes with the words that it stands before.
    const next = texts.find(text => isMoved(text.box) && isRightBefore(outer, text.outer))
    if (over.length > 1) return next || isMoved(box) ? { down: -up / 2 } : {}
    const beside = before.find(one => Math.abs(one.box.x - box.x) < slip)
    return beside ? { across: beside.gap.x - beside.box.x } : {}
  }
}

/**
 * The lines, dots and cards that were drawn for words below icons go up with these. `drawn`: all that stays beside the
 * places, by its order.
 */
export function drawnWithWords(
  looks: PlaceLook[],
  closer: ReturnType<typeof closingGaps>,
  gaps: Box[],
  drawn: ReadonlyMap<number, Box>,
): [number, Correction][] {
  const isRisen = (look: PlaceLook) => look.kind !== 'title' && !look.box.turn && !!closer(look).down
  const risen = looks.filter(isRisen)
  const room = spanOf(risen.map(({ outer }) => outer))
  const [first] = risen
  if (!room || !first) return []
  const top = Math.min(...gaps.map(({ y, h }) => y + 0.25 * h))
  const isHeldBy = (box: Box) => looks.some(look => !isRisen(look) && liesInside(middleOf(look.outer), box, 0))
  const isAmong = (box: Box) =>
    box.y > top && bottomOf(box) < bottomOf(room) + slip && box.x < rightOf(room) && rightOf(box) > room.x
  const { down } = closer(first)
  return [...drawn].flatMap(([order, box]) => (isAmong(box) && !isHeldBy(box) ? [[order, { down }]] : []))
}

const isRightBefore = (one: Box, next: Box) =>
  Math.abs(next.x - rightOf(one)) < 2 * slip && Math.abs(middleDown(one) - middleDown(next)) < slip

const isAcross = (one: Box, other: Box) => middleAcross(one) > other.x && middleAcross(one) < rightOf(other)
