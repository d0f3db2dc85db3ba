// Across the bars of a finished slide, lines may show what each was to reach.
import { numberOf } from './amounts'
import type { Box } from './elements'

export interface DrawnTarget {
  order: number
  /** The place of the words that tell it. */
  place: number
  /** From where its bar begins. */
  length: number
  /** These words stand at the line. */
  isLabelled: boolean
}

interface Bar extends Pick<Box, 'x' | 'w'> {
  order: number
  /** The place of its number. */
  place: number
}

interface Leaf {
  order: number
  kind: string
  box: Box
  lines: string
  /** A new slide has others for its words. */
  isSaid: boolean
}

export function drawnTargets(bars: Bar[], leaves: Leaf[]): DrawnTarget[] {
  const valueAt = (place: number) => targetIn(leaves[place]?.lines ?? '') ?? 0
  const unit = Math.max(...bars.map(({ w }) => w)) / Math.max(...bars.map(({ place }) => valueAt(place)))
  const said = leaves.filter(({ isSaid, order }) => isSaid && bars.every(({ place }) => place !== order))
  return leaves.flatMap(({ order, kind, box }): DrawnTarget[] => {
    const bar = bars.find(one => one.order !== order && isAcross(box, leaves[one.order]?.box))
    if (kind !== 'drawn' || !bar) return []
    const at = box.x + box.w / 2
    const length = at - bar.x
    const distance = (one: Leaf) => Math.abs(middleOf(one.box) - middleOf(box))
    const [label] = said
      .filter(one => Math.abs(valueAt(one.order) * unit - length) < slack)
      .toSorted((one, other) => distance(one) - distance(other))
    if (!label || length < 2 * slack) return []
    const isLabelled = at > label.box.x && at < label.box.x + label.box.w
    return [{ order, place: label.order, length, isLabelled }]
  })
}

/** "80% by March", "Target 2027: 80 %", "at least 40" */
export function targetIn(text: string): number | undefined {
  const [digits] = /\d[\d.,]*(?=\s?%)/.exec(text) ?? /\d[\d.,]*/.exec(text) ?? []
  return digits ? numberOf(digits) : undefined
}

/** In EMU: hands that draw are as exact as this. */
const slack = 45_000

const isAcross = ({ y, w, h }: Box, bar: Box | undefined) =>
  !!bar && w < slack && h > bar.h && y <= bar.y && y + h >= bar.y + bar.h

const middleOf = ({ y, h }: Box) => y + h / 2
