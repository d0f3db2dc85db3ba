import type { Box } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { ChartRemark, RemarkWords } from '../../../../shared/slides/themes'
import { areaOf, bottomOf, liesInside, overlapOf, rightOf } from '../../layouts/pieces/geometry'
import { frameBox, slideMapping } from '../drawing/placement'
import type { TemplateLayout } from '../layouts'
import { descendants, rootOfSlide } from '../nodes'
import { type DrawnShape, drawnShapes, type LineWords, plateOf } from './drawn-shapes'
import { hangersOf } from './hangers'

/** As on the first of its slides that has both a large figure and words beside a chart, or else only words. */
export function remarkBesideCharts(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): ChartRemark | undefined {
  const found = slides.flatMap(slide => {
    const root = slide.charts?.length ? rootOfSlide(slide) : undefined
    const mapping = slideMapping(layoutOf(slide.layout).context.k)
    const frames = root ? descendants(root, 'graphicFrame').filter(one => descendants(one, 'chart').length > 0) : []
    const [frame, ...others] = frames
    if (!frame || others.length > 0) return []
    return remarkBeside(frameBox(frame, mapping), drawnShapes({ slides: [slide] }, layoutOf).flat()) ?? []
  })
  return found.find(({ figure }) => figure) ?? found[0]
}

function remarkBeside(chart: Box, shapes: DrawnShape[]): ChartRemark | undefined {
  const isBeside = (one: Box) => one.y < bottomOf(chart) && bottomOf(one) > chart.y && one.x > rightOf(chart) - 12
  const texts = shapes
    .filter(({ words, ...box }) => words && words.size >= 12 && isBeside(box))
    .toSorted((one, other) => one.y - other.y)
  const [first] = texts
  const boxes = shapes.filter(
    one =>
      (!!one.fill || !!one.stroke) &&
      !liesInside(chart, one, 4) &&
      texts.some(text => text === one || areaOf(overlapOf(text, one)) > 0.6 * areaOf(text)),
  )
  const box = boxes.length > 0 ? boxAround(texts, boxes) : undefined
  const isColumn = texts.every(({ x }) => Math.abs(x - (first?.x ?? 0)) < 12)
  const lines = texts.flatMap(({ words }) => words?.lines ?? [])
  const [figure, words = figure, ...more] = lines
  if (!first || !figure || !words || (boxes.length > 0 && !box) || !isColumn) return undefined
  const isFigure = figure !== words && figure.size >= 1.6 * words.size && figure.text.length <= 14
  // A second one shows that these are what the page is about, and the chart stands beside them.
  if (more.some(({ size }) => size > 1.3 * words.size)) return undefined
  // Words in a box stand in those that the house has everywhere.
  if (!isFigure && box) return undefined
  if (!isFigure && lines.some(({ size }) => size !== figure.size)) return undefined
  const outer = boxes.at(-1) ?? first
  const hangers = box && hangersOf(outer, shapes)
  const isCentred = texts.every(({ words }) => words?.align === 'c')
  const rule = isFigure ? ruleIn(shapes, first, chart) : undefined
  return {
    ...(isFigure ? { figure: lookOf(figure), words: lookOf(words) } : { words: lookOf(figure) }),
    ...(box && { box: { ...box, ...(hangers && { hangers }), ...(isCentred && { isCentred }) } }),
    rule: rule && { width: rule.width, color: rule.color, isOver: rule.y < first.y + 4 },
    top: Math.max(0, outer.y - (hangers ? cardOf(chart, shapes) : chart).y) / chart.h,
    width: outer.w / (rightOf(outer) - chart.x),
    ...(box && { gap: gapToCard(outer, chart, shapes) }),
  }
}

/** Between two cards of one height, of which the first has the chart. */
function gapToCard(box: Box, chart: Box, shapes: DrawnShape[]): number | undefined {
  const card = cardOf(chart, shapes)
  const isLevel = card !== chart && Math.abs(card.y - box.y) < 4 && Math.abs(bottomOf(card) - bottomOf(box)) < 4
  const gap = box.x - rightOf(card)
  return isLevel && gap > 0 && gap < 40 ? gap : undefined
}

/** What it stands on, or itself. */
const cardOf = (chart: Box, shapes: DrawnShape[]): Box =>
  shapes.findLast(one => (!!one.fill || !!one.stroke) && liesInside(chart, one, 4)) ?? chart

/** The one on which all of them stand, with its hard shadow. Several beside each other would be a form of their own. */
function boxAround([first, ...more]: DrawnShape[], boxes: DrawnShape[]): ChartRemark['box'] {
  const box = boxes.at(-1)
  const plate = box && plateOf(box)
  const isOwn = first === box
  const isUnder = ({ w, h, ...at }: Box) =>
    !!box && Math.abs(w - box.w) < 3 && Math.abs(h - box.h) < 3 && Math.abs(at.x - box.x) < 16
  const others = boxes.slice(0, -1)
  if (!first || !plate || !others.every(isUnder) || (isOwn && more.length > 0)) return undefined
  const inset = isOwn ? { x: 16, y: 16 } : { x: Math.max(8, first.x - box.x), y: Math.max(8, first.y - box.y) }
  const shadows = others.flatMap(({ fill, x, y }) => (fill ? { fill, x: x - box.x, y: y - box.y } : []))
  return { plate, fill: box.fill, inset, ...(shadows.length > 0 && { shadows }) }
}

const lookOf = ({ text: _, ...look }: LineWords): RemarkWords => look

/** A thin one across the column of those words. */
function ruleIn(shapes: DrawnShape[], text: Box, chart: Box) {
  const rules = shapes.flatMap(({ fill, stroke, strokeW = 1, words, ...box }) => {
    const color = box.h < 1 ? stroke : fill
    const isAcross = box.h <= 6 && overlapOf({ ...box, y: text.y, h: 1 }, text).w > 0.5 * text.w
    const isNear = box.y > chart.y - 12 && box.y < bottomOf(chart)
    return color && !words && isAcross && isNear ? { y: box.y, width: box.h < 1 ? strokeW : box.h, color } : []
  })
  return rules[0]
}
