import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { bottomOf, liesInside, middleDown, rightOf } from '../pieces/geometry'

/**
 * On a finished slide, old words of one length stood in the middle of their boxes. New ones beside each other begin at one
 * height all the same, also where one has three lines and the next has one.
 */
export function startingTogether(
  texts: ReadonlyMap<PlaceLook, TextElement>,
  { m, design }: LayoutContext,
): Map<PlaceLook, TextElement> {
  const looks = [...texts.keys()]
  const topOf = (look: PlaceLook, said?: string) => {
    const { paras, w, h, ...text } = texts.get(look) ?? { paras: [], w: 0, h: 0, size: 0, line: 0 }
    // A name or the like may be smaller than the line over it.
    const written = said?.split('\n').map((line, i) => ({ ...(paras[i] ?? paras[0]), runs: [{ text: line }] })) ?? paras
    return Math.max(0, (h - m.text(written, w, text).h) / 2)
  }
  const under = design?.behind ?? []
  const isList = (look: PlaceLook) => {
    const { paras = [] } = texts.get(look) ?? {}
    return paras.length > 1 && paras.every(({ inherited }) => (inherited?.align ?? 'l') !== 'c')
  }
  const starts = new Map(
    looks.flatMap((look): [PlaceLook, number][] => {
      const row = looks.filter(other => other === look || belongs(look, other, looks))
      const areBoxed = row.some(one => isBoxed(one, looks, under))
      // There, one line stands in the middle, and the first points of lists are compared across the gap between them.
      if (!isInMiddle(look) || row.some(one => hasMark(one, under)) || (areBoxed && !row.every(isList))) return []
      const tops = row.map(one => topOf(one))
      // As far below its head as the old words, which may have been more.
      const asBefore = !areBoxed && hasHead(look.box, looks) ? row.map(one => topOf(one, one.sample)) : []
      const start = Math.min(...tops, ...asBefore)
      if (Math.max(...tops) - start < 2) return []
      return [[look, look.box.y + start]]
    }),
  )
  return new Map(
    [...texts].map(([look, text]) => {
      const own = starts.get(look)
      if (own === undefined) return [look, text]
      // Boxes of two heights were set by eye.
      const near = [...starts].flatMap(([other, y]) =>
        isAside(look.box, other.box) && Math.abs(y - own) < 1.4 * text.size ? y : [],
      )
      const top = Math.max(look.box.y, Math.min(own, ...near))
      const start = top - look.box.y
      const moved = { ...text, y: text.y + start, h: text.h - start, valign: 'top' as const }
      return [look, { ...moved, inherits: text.inherits && { ...text.inherits, down: top - look.outer.y } }]
    }),
  )
}

const isAside = (one: Box, other: Box) => rightOf(other) <= one.x + 2 || other.x >= rightOf(one) - 2

const isInMiddle = ({ box, kind, isInField }: PlaceLook) =>
  box.anchor === 'middle' && !box.turn && kind === 'text' && !isInField

/** Of the same kind, and beside it or also under a head. */
function belongs({ box, levels }: PlaceLook, other: PlaceLook, all: PlaceLook[]): boolean {
  const isAlike = isInMiddle(other) && other.levels[0]?.size === levels[0]?.size && Math.abs(other.box.h - box.h) < 12
  const isInRow = Math.abs(other.box.y - box.y) < 6 && isAside(box, other.box)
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

/** It has a box of its own. */
function isBoxed({ box }: PlaceLook, looks: PlaceLook[], under: SlideElement[]): boolean {
  return under.some(one => {
    if (!isLevelWith(one, box) || !liesInside(box, one, 4)) return false
    const held = looks.filter(look => liesInside(look.box, one, 4))
    return held.every(look => Math.abs(middleDown(look.box) - middleDown(box)) < 5)
  })
}

/** An icon or a number is beside it. */
const hasMark = ({ box }: PlaceLook, under: SlideElement[]) =>
  under.some(one => {
    if (!isLevelWith(one, box)) return false
    const gap = Math.max(one.x - rightOf(box), box.x - rightOf(one))
    return gap > -2 && gap < 40 && one.h > 12 && bottomOf(one) > box.y
  })

const isLevelWith = (one: SlideElement, box: Box): one is SlideElement & Box =>
  'y' in one && one.h <= 4 * box.h && Math.abs(middleDown(one) - middleDown(box)) <= 5
