import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { Leaf } from './leaves'

/**
 * Small drawings beside the words of a finished slide, each about what was said there: a snowflake over "Winter". Those
 * that are the same at each place, or stand on other slides as well, say nothing of their own. Answers their places
 * among `leaves`.
 */
export function iconsOfOldWords(leaves: Leaf[], others: Leaf[][], { cx }: TemplateParts['size']): number[] {
  const isSmall = ({ w, h }: Box) => Math.max(w, h) < 0.1 * cx
  const drawn = leaves.flatMap((leaf, order) =>
    leaf.kind === 'drawn' && isSmall(leaf.box) && leaf.box.w > 0 && leaf.box.h > 0 ? order : [],
  )
  const drawings = touching(drawn, leaves)
  const plates = platesAmong(drawings, leaves)
  const icons = drawings.flatMap(drawing => {
    const orders = drawing.filter(order => !plates.has(order))
    const parts = orders.flatMap(order => leaves[order] ?? [])
    const box = around(parts.map(part => part.box))
    const outline = parts.flatMap(part => part.outline ?? []).join()
    const holdsWords = leaves.some(({ kind, box: words }) => kind === 'words' && isMiddleIn(words, box))
    const isIcon = !!outline && !holdsWords && isSmall(box) && Math.min(box.w, box.h) > 0.012 * cx
    return isIcon ? { orders, outline, box, isOnPlate: orders.length < drawing.length } : []
  })
  const isElsewhere = ({ outline, box }: (typeof icons)[number]) =>
    others.some(slide => slide.some(one => one.outline && outline.includes(one.outline) && isMiddleIn(one.box, box)))
  const gone = icons.filter(
    icon => icons.filter(({ outline }) => isSameDrawing(outline, icon.outline)).length === 1 && !isElsewhere(icon),
  )
  // One alone may be a logo.
  if (gone.length < 2) return []
  // Beside bare leaves, one with its icon would look forgotten.
  const beside = gone.some(({ isOnPlate }) => isOnPlate) ? icons.filter(({ isOnPlate }) => isOnPlate) : []
  return [...new Set([...gone, ...beside])].flatMap(({ orders }) => orders)
}

/** The leaf or drop that several icons have behind them, each in its own colour or turned another way, is the house's. */
function platesAmong(drawings: number[][], leaves: Leaf[]): Set<number> {
  const holders = drawings.flatMap(orders => {
    const own = orders.flatMap(order => {
      const leaf = leaves[order]
      return leaf ? { order, leaf } : []
    })
    const [largest, ...others] = own.toSorted((one, other) => areaOf(other.leaf) - areaOf(one.leaf))
    return largest?.leaf.outline &&
      others.length > 0 &&
      others.every(({ leaf }) => isMiddleIn(leaf.box, largest.leaf.box))
      ? largest
      : []
  })
  const isAlike = (one: Leaf, other: Leaf) =>
    stepsOf(one) === stepsOf(other) && Math.abs(one.box.w - other.box.w) < 0.1 * one.box.w
  return new Set(
    holders.flatMap(({ order, leaf }) => (holders.filter(one => isAlike(leaf, one.leaf)).length > 1 ? order : [])),
  )
}

const areaOf = ({ box: { w, h } }: Leaf) => w * h

const stepsOf = ({ outline }: Leaf) => outline?.match(/\d+/g)?.length

/** Pebbles drawn by hand, and circles that a program turned into outlines, are never quite the same. */
function isSameDrawing(one: string, other: string): boolean {
  if (one === other) return true
  const [numbers = [], others = []] = [one, other].map(outline => outline.match(/\d+/g)?.map(Number) ?? [])
  const slack = 0.3 * Math.max(...numbers)
  const isNear = (number: number, i: number) => Math.abs(number - (others[i] ?? Infinity)) <= slack
  return numbers.length > 0 && numbers.length === others.length && numbers.every(isNear)
}

/** Groups of shapes that lie on each other, as the strokes of one drawing do. */
function touching(orders: number[], leaves: Leaf[]): number[][] {
  const groups: number[][] = []
  for (const order of orders) {
    const box = leaves[order]?.box
    const isOn = (group: number[]) => group.some(other => !!box && meets(box, leaves[other]?.box))
    const own = groups.filter(isOn)
    groups.splice(0, groups.length, ...groups.filter(group => !own.includes(group)), [...own.flat(), order])
  }
  return groups
}

const meets = (one: Box, other: Box | undefined) =>
  !!other &&
  one.x < other.x + other.w &&
  other.x < one.x + one.w &&
  one.y < other.y + other.h &&
  other.y < one.y + one.h

function isMiddleIn(inner: Box, { x, y, w, h }: Box): boolean {
  const [across, down] = [inner.x + inner.w / 2, inner.y + inner.h / 2]
  return across > x && across < x + w && down > y && down < y + h
}

function around(boxes: Box[]): Box {
  const [x, y] = [Math.min(...boxes.map(box => box.x)), Math.min(...boxes.map(box => box.y))]
  const [right, bottom] = [Math.max(...boxes.map(box => box.x + box.w)), Math.max(...boxes.map(box => box.y + box.h))]
  return { x, y, w: right - x, h: bottom - y }
}
