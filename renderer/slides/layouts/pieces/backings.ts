import type { Box, Size, SlideElement, TableElement, TextElement } from '../../../../shared/slides/elements'
import type { Backing } from '../../../../shared/slides/house/chart-look'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { areaOf, bottomOf, boxOf, liesInside, sum } from './geometry'
import { plateAt } from './plates'
import { rect } from './shapes'

const sides = ['left', 'top', 'right', 'bottom'] as const

/** Charts and tables stand on what the house's own ones do, unless there is a box below them already. */
export function withBackings(els: SlideElement[], { backings, table }: DeckTheme, last = Infinity): SlideElement[] {
  const isBare = (one: SlideElement & { t: 'chart' | 'table' }) =>
    !els.some(other => (other.t === 'rect' || other.t === 'path') && !!other.fill && liesInside(one, other, 4))
  return els.flatMap(one => {
    if ((one.t !== 'chart' && one.t !== 'table') || one.tpl || !isBare(one)) return one
    const looks = backings?.[one.t]
    if (!looks) return one
    const placed = one.t === 'chart' ? { ...one, ...roomOn(looks, one) } : one
    const cards = looks.map(look => behind(look, placed))
    if (one.t === 'chart') return [...cards, placed]
    // Where the house's own tables begin, the card is around them.
    const isInPlace = Math.abs(one.x - (table?.edges?.left ?? 0)) < 1
    const held = isCard(looks) && inside(looks, one, isInPlace)
    if (held) {
      // Where its columns have nothing to spare, it reaches the sides of its card.
      const across = isInPlace || held.w < one.w ? {} : { left: 0, right: 0 }
      const note = looks.some(({ holdsNote }) => holdsNote) ? noteBelow(held, els) : undefined
      const all = note ? { ...held, h: bottomOf(note) - held.y } : held
      const card = looks.map(look => behind({ ...look, further: { ...look.further, ...across } }, all))
      const lowest = bottomOf(one) + heightOfCard({ backings })
      const isFree = (other: SlideElement) =>
        other === note || !('h' in other) || other.y < bottomOf(one) || other.y > lowest - 1
      return els.every(other => other === one || isFree(other)) &&
        card.every(box => !('h' in box) || bottomOf(box) <= last + 1)
        ? [...card, held]
        : one
    }
    // A shadow is for tables whose rows are all filled: their words stand on that.
    const { band, between } = table ?? {}
    return band && between ? [...cards, rect(boxOf(one), between, { name: 'Card', step: one.step }), one] : one
  })
}

/** It reaches further than the table on all sides. */
const isCard = (looks: Backing[]) => looks.every(({ further }) => sides.every(side => further[side] > 4))

/** How much higher a table is with the card on which it stands. */
export function heightOfCard({ backings: { table: looks = [] } = {} }: Pick<DeckTheme, 'backings'>): number {
  const free = (side: 'top' | 'bottom') => Math.max(0, ...looks.map(({ further }) => further[side]))
  return isCard(looks) ? free('top') + free('bottom') : 0
}

/** What is free below a note that the house has on the card of its tables. */
export function freeUnderNote({ backings: { table: looks = [] } = {} }: Pick<DeckTheme, 'backings'>): number {
  const held = isCard(looks) ? looks.filter(({ holdsNote }) => holdsNote) : []
  return Math.max(0, ...held.map(({ further }) => further.bottom))
}

/** Whether a chart or a table stands on something that a layout draws there, and not on the bare page. */
export function isOnCard(one: SlideElement, under: SlideElement[], page: Size): boolean {
  const isUnder = (other: SlideElement) =>
    (other.t === 'rect' || other.t === 'draw' || other.t === 'image') && areaOf(other) < 0.8 * areaOf(page)
  return (
    (one.t === 'chart' || one.t === 'table') &&
    under.some(other => isUnder(other) && 'x' in other && liesInside(one, other, 12))
  )
}

/** A table is as high as its rows: its card begins where it did, and ends lower. */
function inside(looks: Backing[], one: TableElement, isInPlace: boolean): TableElement {
  const { x, y, w } = roomOn(looks, one)
  return isInPlace ? { ...one, y } : narrower(one, { x, y, w })
}

/** Its columns give what they have to spare. Where that is too little, it reaches the sides of its box. */
function narrower(table: TableElement, at: Omit<Box, 'h'>): TableElement {
  const { cols, spare = [], w } = table
  const [less, free] = [w - at.w, sum(spare)]
  if (less <= 0) return { ...table, ...at }
  if (free < less) return { ...table, y: at.y }
  const left = (width: number, i: number) => width - ((spare[i] ?? 0) * less) / free
  return { ...table, ...at, cols: cols.map(left), spare: spare.map(width => width * (1 - less / free)) }
}

const noteBelow = (table: TableElement, els: SlideElement[]) =>
  els.find(one => one.t === 'text' && one.y > bottomOf(table) - 1 && one.y < bottomOf(table) + 32) as
    | TextElement
    | undefined

/** A chart gets smaller, so that all of it keeps to its place. */
function roomOn(looks: Backing[], { x, y, w, h }: Box) {
  const [left = 0, top = 0, right = 0, bottom = 0] = sides.map(side =>
    Math.max(0, ...looks.map(({ further }) => further[side])),
  )
  return { x: x + left, y: y + top, w: w - left - right, h: h - top - bottom }
}

function behind(
  { fill, further, sheet, ...look }: Backing,
  one: SlideElement & { t: 'chart' | 'table' },
): SlideElement {
  const { x, y, w, h } = boxOf(one)
  const { left, top, right, bottom } = further
  const box = { x: x - left, y: y - top, w: w + left + right, h: h + top + bottom }
  const own = { name: 'Card', step: one.step }
  return sheet ? { ...plateAt(sheet, box, fill), ...own } : rect(box, fill, { ...look, ...own })
}
