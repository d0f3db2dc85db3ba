import type { Box } from '../../../../shared/slides/elements'
import type { ChartRemark, RemarkWords } from '../../../../shared/slides/house/chart-look'
import type { TemplateParts } from '../../../../shared/slides/template'
import { areaOf, bottomOf, boxOf, liesInside, overlapOf, rightOf } from '../../layouts/pieces/geometry'
import { slideMapping } from '../drawing/placement'
import type { TemplateLayout } from '../layouts'
import { child, type Node, rootOfSlide } from '../nodes'
import { handDrawnBars } from '../old-slides/charts/hand-drawn-bars'
import { framesOn } from '../old-slides/frames-on'
import { type SlideWord, wordsIn } from '../old-slides/slide-word'
import { edgeOf } from '../panels'
import { placeholdersOf } from '../placeholders'
import { closingBox } from './closing-box'
import { type DrawnShape, drawnShapes, type LineWords, plateOf, shapesOnLayout } from './drawn-shapes'

/**
 * As on the first of its slides that has both a large figure and words beside a chart, or else words on a box, which may
 * wait for them on a layout, or else only words. None where these are the names of its slices.
 */
export function remarkBesideCharts(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
  layouts: TemplateLayout[] = [],
): ChartRemark | undefined {
  const pages = slides.flatMap(slide => {
    const isRound = slide.charts?.some(xml => /:(?:pie|doughnut)Chart\b/.test(xml))
    const layout = layoutOf(slide.layout)
    const drawn = slide.charts?.length ? undefined : handDrawnBars(slide, layoutOf)?.around
    const [chart = drawn, ...others] = slide.charts?.length && !isRound ? framesOn(slide, 'chart', layout.context) : []
    if (!chart || others.length > 0) return []
    const shapes = drawnShapes({ slides: [slide] }, layoutOf).flat()
    const inPlaces = drawn ? [] : writtenInPlaces(child(rootOfSlide(slide), 'cSld', 'spTree'), layout)
    return { chart, isDrawn: !!drawn, shapes, inPlaces }
  })
  const found = pages.flatMap(({ chart, isDrawn, shapes }) => {
    const remark = remarkBeside(chart, shapes)
    // Words beside bars that were drawn one by one may be their names, unless they stand on a card.
    return remark && (remark.box || !isDrawn) ? remark : []
  })
  const below = () => pages.flatMap(one => (one.isDrawn ? [] : (remarkBelow(one) ?? [])))[0]
  const inPlace = () =>
    [...pages, ...layouts.flatMap(emptyPage)].flatMap(({ chart, inPlaces }) => {
      const remark = remarkBeside(chart, inPlaces)
      return remark?.box ? remark : []
    })[0]
  return found.find(({ figure }) => figure) ?? found.find(({ box }) => box) ?? inPlace() ?? found[0] ?? below()
}

/** A layout that waits for a chart. */
function emptyPage(layout: TemplateLayout) {
  const tree = layout.sheets.at(-1)?.tree
  const [place, ...others] = placeholdersOf(tree).filter(({ type }) => type === 'chart')
  const chart = place && layout.near(place)
  return chart && others.length === 0 ? [{ chart: boxOf(chart), inPlaces: writtenInPlaces(tree, layout) }] : []
}

/** What stands in a page's places for words, over what its layout draws. */
function writtenInPlaces(tree: Node, layout: TemplateLayout): DrawnShape[] {
  const { context } = layout
  const texts = placeholdersOf(tree).filter(({ type }) => /^(body|obj)$/.test(type))
  const words = texts.flatMap(({ sp }) => wordsIn(sp, slideMapping(context.k), context, layout))
  const filled = layout.plates.flatMap(one =>
    one.t === 'rect' ? { ...plain, ...boxOf(one), fill: one.fill, radius: one.radius } : [],
  )
  return [...shapesOnLayout(layout).filter(one => !one.words), ...filled, ...words.map(asShape)]
}

const plain = { shape: 'rect', tip: 0, isArrow: false }

function asShape({ box, text, size }: SlideWord): DrawnShape {
  const { color = '#000000', bold = false, align = 'l', anchor = 'top' } = box
  const line = { text, size, color, bold, font: 'body' } as const
  return {
    ...plain,
    ...boxOf(box),
    words: { ...line, align, isAtTop: anchor === 'top', isItalic: !!box.italic, lines: [line] },
  }
}

/** Whether its people sum up what a chart says in the wide box at the foot of the page. */
export function areChartsClosed(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
  page: Box,
): boolean {
  const pages = slides.filter(({ charts }) => charts?.length)
  const closed = pages.filter(slide => closingBox(drawnShapes({ slides: [slide] }, layoutOf), page))
  return closed.length > 0.5 * pages.length
}

function remarkBeside(chart: Box, shapes: DrawnShape[]): ChartRemark | undefined {
  const isBeside = (one: Box) => one.y < bottomOf(chart) && bottomOf(one) > chart.y && one.x > rightOf(chart) - 12
  const all = shapes
    .filter(({ words, ...box }) => words && words.size >= 12 && isBeside(box))
    .toSorted((one, other) => one.y - other.y)
  const [first] = all
  const boxes = shapes.filter(
    one =>
      (!!one.fill || !!one.stroke) &&
      !liesInside(chart, one, 4) &&
      !!first &&
      (one === first || areaOf(overlapOf(first, one)) > 0.6 * areaOf(first)),
  )
  const outer = boxes.at(-1) ?? first
  const texts = boxes.length > 0 ? all.filter(one => outer && liesInside(one, outer, 4)) : upToNextFigure(all)
  const box = boxes.length > 0 ? boxAround(texts, boxes, shapes) : undefined
  const isColumn = texts.every(({ x }) => Math.abs(x - (first?.x ?? 0)) < 12)
  const lines = texts.flatMap(({ words }) => words?.lines ?? [])
  const [line, below = line] = lines
  if (!first || !outer || !line || !below || (boxes.length > 0 && !box) || !isColumn) return undefined
  const isFigure = line !== below && line.size >= 1.6 * below.size && isNumber(line.text)
  // Under a figure, what it counts may be stressed, and the sentence after that isn't.
  const words = isFigure ? { ...below, bold: longestOf(lines.slice(1), below).bold } : longestOf(lines, line)
  const isCentred = texts.every(({ words }) => words?.align === 'c')
  return {
    ...(isFigure && { figure: lookOf(line) }),
    words: lookOf(words),
    ...(box && { box: { ...box, ...(isCentred && { isCentred }) } }),
    ...(isFigure ? { rule: ruleIn(shapes, first, chart) } : { side: ruleBefore(shapes, first, chart) }),
    y: outer.y,
    width: outer.w / (rightOf(outer) - chart.x),
    ...(box && { gap: gapToCard(outer, chart, shapes), isTall: outer.h > 0.8 * chart.h }),
  }
}

/** Of several figures, each with its own words, one is lent. */
function upToNextFigure([first, ...others]: DrawnShape[]): DrawnShape[] {
  const size = first?.words?.lines[0]?.size ?? 0
  const next = others.findIndex(({ words }) => isNumber(words?.lines[0]?.text) && (words?.size ?? 0) > 0.9 * size)
  return first ? [first, ...(next < 0 ? others : others.slice(0, next))] : []
}

const isNumber = (text = '') => text.length <= 14 && /\d/.test(text) && !/\p{Script=Latin}{4}/u.test(text)

/** A heading is shorter than what it stands over. */
const longestOf = (lines: LineWords[], first: LineWords) =>
  lines.reduce((most, one) => (one.text.length > most.text.length ? one : most), first)

/** On the page itself, as wide as the chart. Smaller words tell where its numbers are from. */
function remarkBelow({ chart, shapes }: { chart: Box; shapes: DrawnShape[] }): ChartRemark | undefined {
  const text = shapes.find(
    one =>
      one.words &&
      !one.fill &&
      !one.stroke &&
      one.words.size >= 14 &&
      one.y > bottomOf(chart) - 8 &&
      one.w > 0.8 * chart.w,
  )
  const [line] = text?.words?.lines ?? []
  return text && line && { words: { ...lookOf(line), bold: false }, width: 1, isBelow: true }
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
function boxAround([first, ...more]: DrawnShape[], boxes: DrawnShape[], all: DrawnShape[]): ChartRemark['box'] {
  const box = boxes.at(-1)
  const plate = box && plateOf(box)
  const isOwn = first === box
  const isUnder = ({ w, h, ...at }: Box) =>
    !!box && Math.abs(w - box.w) < 3 && Math.abs(h - box.h) < 3 && Math.abs(at.x - box.x) < 16
  const others = boxes.slice(0, -1)
  if (!first || !plate || !others.every(isUnder) || (isOwn && more.length > 0)) return undefined
  const inset = isOwn ? { x: 16, y: 16 } : { x: Math.max(8, first.x - box.x), y: Math.max(8, first.y - box.y) }
  const shadows = others.flatMap(({ fill, x, y }) => (fill ? { fill, x: x - box.x, y: y - box.y } : []))
  const [edge] = all.flatMap(one => edgeOf(one, box, '') ?? [])
  const isFromTop = !!first.words?.isAtTop && first.y - box.y < 0.15 * box.h
  return {
    plate,
    fill: box.fill,
    inset,
    ...(shadows.length > 0 && { shadows }),
    ...(edge && { edge }),
    ...(isFromTop && { isFromTop }),
  }
}

const lookOf = ({ text: _, ...look }: LineWords): RemarkWords => look

/** A thin one across the column of those words. */
function ruleIn(shapes: DrawnShape[], text: Box, chart: Box) {
  const rules = shapes.flatMap(({ fill, stroke, strokeW = 1, words, ...box }) => {
    const color = box.h < 1 ? stroke : fill
    const isAcross = box.h <= 6 && overlapOf({ ...box, y: text.y, h: 1 }, text).w > 0.5 * text.w
    const isNear = box.y > chart.y - 12 && box.y < bottomOf(chart)
    const isOver = box.y < text.y + 4
    return color && !words && isAcross && isNear ? { width: box.h < 1 ? strokeW : box.h, color, isOver } : []
  })
  return rules[0]
}

/** An upright one along them, as high as they are. */
function ruleBefore(shapes: DrawnShape[], text: Box, chart: Box): ChartRemark['side'] {
  const rules = shapes.flatMap(({ fill, stroke, strokeW = 1, words, ...box }) => {
    const color = box.w < 1 ? stroke : fill
    const isUpright =
      box.w <= 6 && box.h > 0.4 * chart.h && overlapOf({ ...box, x: text.x, w: 1 }, text).h > 0.5 * text.h
    const inset = text.x - box.x
    return color && !words && isUpright && inset > 0 && inset < 48
      ? { width: box.w < 1 ? strokeW : box.w, color, inset }
      : []
  })
  return rules[0]
}
