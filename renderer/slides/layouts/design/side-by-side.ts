import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template'
import type { LayoutContext } from '../context'
import { bottomOf, liesInside, rightOf } from '../pieces/geometry'

/**
 * On a finished slide, old words of one length stood in the middle of their boxes. New ones beside each other begin at one
 * height all the same, also where one has three lines and the next has one.
 */
export function startingTogether(
  texts: ReadonlyMap<PlaceLook, TextElement>,
  { m, frame }: LayoutContext,
): Map<PlaceLook, TextElement> {
  const looks = [...texts.keys()]
  const topOf = (look: PlaceLook) => {
    const { paras, w, h, ...text } = texts.get(look) ?? { paras: [], w: 0, h: 0, size: 0, line: 0 }
    return Math.max(0, (h - m.text(paras, w, text).h) / 2)
  }
  return new Map(
    [...texts].map(([look, text]) => {
      const row = looks.filter(other => other === look || belongs(look, other, looks))
      const tops = row.map(topOf)
      const start = Math.min(...tops)
      const isEven = Math.max(...tops) - start < 2
      if (!isInMiddle(look) || isEven || row.some(one => isAlone(one, looks, frame?.under ?? []))) return [look, text]
      const down = look.box.y - look.outer.y + start
      const moved = { ...text, y: text.y + start, h: text.h - start, valign: 'top' as const }
      return [look, { ...moved, inherits: text.inherits && { ...text.inherits, down } }]
    }),
  )
}

const isInMiddle = ({ box, kind }: PlaceLook) => box.anchor === 'middle' && !box.turn && kind === 'text'

/** Of the same kind, and beside it or also under a head. */
function belongs({ box, levels }: PlaceLook, other: PlaceLook, all: PlaceLook[]): boolean {
  const isAlike = isInMiddle(other) && other.levels[0]?.size === levels[0]?.size && Math.abs(other.box.h - box.h) < 12
  const isInRow =
    Math.abs(other.box.y - box.y) < 6 && (rightOf(other.box) <= box.x + 2 || other.box.x >= rightOf(box) - 2)
  return isAlike && (isInRow || [box, other.box].every(one => hasHead(one, all)))
}

const hasHead = (box: Box, all: PlaceLook[]) =>
  all.some(
    ({ box: head, levels }) =>
      head.h < box.h &&
      head.y < box.y &&
      bottomOf(head) > box.y - (levels[0]?.size ?? 0) &&
      bottomOf(head) < bottomOf(box) &&
      head.x < rightOf(box) &&
      box.x < rightOf(head),
  )

/** It has a box of its own, or an icon or a number beside it: there, one line stands in the middle. */
function isAlone({ box }: PlaceLook, looks: PlaceLook[], under: SlideElement[]): boolean {
  const middle = (one: Box) => one.y + one.h / 2
  return under.some(one => {
    if (!('y' in one) || one.h > 4 * box.h || Math.abs(middle(one) - middle(box)) > 5) return false
    const held = looks.filter(look => liesInside(look.box, one, 4))
    const gap = Math.max(one.x - rightOf(box), box.x - rightOf(one))
    const isMark = gap > -2 && gap < 40 && one.h > 12 && bottomOf(one) > box.y
    return isMark || (held.length === 1 && held[0]?.box === box)
  })
}
