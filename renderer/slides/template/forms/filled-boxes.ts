import { commonest } from '../../../../shared/basics/commonest'
import { contrast, luminance } from '../../../../shared/slides/colors'
import type { Box, Gradient } from '../../../../shared/slides/elements'
import type { PanelLook } from '../../../../shared/slides/house/box-looks'
import type { HeadLook } from '../../../../shared/slides/house/table-look'
import { areaOf, bottomOf, sum } from '../../layouts/pieces/geometry'
import { asWritten } from '../../look/colors-on'
import { type DrawnShape, outlinesBelow, wordsOver } from './drawn-shapes'

/** Boxes in a strong colour with light words, where most that a template's people write in boxes stands in such. */
export function filledBoxes(sheets: DrawnShape[][], page: Box, paper: string): PanelLook | undefined {
  const boxes = sheets.flat().filter(one => isBox(one, page))
  const isStrong = ({ fill, words }: DrawnShape) =>
    !!fill && !!words && contrast(fill, paper) >= 2.2 && luminance(words.color) > luminance(fill) + 0.2
  const largestFirst = boxes.filter(isStrong).toSorted((one, other) => areaOf(other) - areaOf(one))
  const alike = commonest(largestFirst, ({ fill }) => fill)
  const { fill, grad, words, radius, stroke = fill, strokeW } = alike[0] ?? {}
  if (!fill || !words || alike.length < 3 || sum(alike.map(areaOf)) < 0.5 * sum(boxes.map(areaOf))) return undefined
  const ofFill = evenFill(fill, grad, words.color)
  return { fills: [ofFill], ink: words.color, radius, ...(stroke !== fill && { stroke, strokeW }) }
}

/** Larger words would get lost at the pale end of a gradient, where a few small ones weren't: all have its darker tone. */
function evenFill(fill: string, grad: Gradient | undefined, ink: string): string {
  const tones = grad?.stops.map(({ color }) => color) ?? []
  const isLost = tones.some(tone => contrast(ink, tone) < asWritten)
  return (isLost && tones.toSorted((one, other) => luminance(one) - luminance(other))[0]) || fill
}

/** Large enough for a few lines, and smaller than what a slide stands on. */
function isBox({ shape, fill, stroke, words, ...box }: DrawnShape, page: Box): boolean {
  const share = areaOf(box) / areaOf(page)
  const isSized = box.w > 0.1 * page.w && box.h > 0.11 * page.h && share > 0.015 && share < 0.5
  return /^(rect|roundRect)$/.test(shape) && !!words && (!!fill || !!stroke) && box.y > 0.1 * page.h && isSized
}

/** Many a house has the worse of two sides in white on a pale grey. */
const leastOnHead = 2

/** Bars with light words that stand on top of a larger box, as its heading, or close over it, or any within its frame. */
export function headsOfBoxes(sheets: DrawnShape[][]): HeadLook | undefined {
  const heads = sheets.flatMap((shapes, sheet) =>
    shapes.flatMap(over => {
      const { fill, words = wordsOver(over, shapes), ...bar } = over
      const isOver = (box: Box) =>
        box.y - bottomOf(bar) > -6 &&
        box.y - bottomOf(bar) < Math.max(6, 0.25 * bar.h) &&
        Math.abs(box.x - bar.x) < 6 &&
        Math.abs(box.w - bar.w) < 12 &&
        box.h > 1.5 * bar.h
      const isInTop = (box: DrawnShape) =>
        box !== over &&
        (!!box.stroke || (!!box.fill && box.fill !== fill)) &&
        Math.abs(box.y - bar.y) < 2 &&
        Math.abs(box.x - bar.x) < 2 &&
        Math.abs(box.w - bar.w) < 4 &&
        box.h > 3 * bar.h
      const isShort = !!words && (words.text.length < 40 || !over.words)
      const isHead = !!fill && isShort && bar.w > 3 * bar.h && contrast(words.color, fill) >= leastOnHead
      const isLight = isHead && luminance(words.color) > luminance(fill)
      const box = isHead && shapes.find(one => (isLight && isOver(one)) || isInTop(one))
      return box
        ? {
            head: fill,
            onHead: words.color,
            gap: Math.max(0, box.y - bottomOf(bar)),
            sheet,
            x: bar.x,
            y: bar.y,
            over,
            box,
          }
        : []
    }),
  )
  const clear = heads.filter(({ head, onHead }) => contrast(onHead, head) >= 3)
  const [first] = commonest(clear, ({ head }) => head)
  if (!first || heads.length < 2) return undefined
  const { head, onHead, gap } = first
  const rows = heads.map(one => heads.filter(other => other.sheet === one.sheet && Math.abs(other.y - one.y) < 3))
  const colors = rows.map(row => row.toSorted((one, other) => one.x - other.x).map(one => one.head))
  const several = colors.filter(row => row.length > 1 && new Set(row).size === row.length)
  const inTurns = several.toSorted((one, other) => other.length - one.length)[0]
  return { head, onHead, ...(gap > 4 && { gap }), ...(inTurns && { inTurns }), ...outlinesBelow(heads) }
}
