import { contrast } from '../../../../shared/slides/colors'
import type { ChartSpec } from '../../../../shared/slides/deck'
import type { Box, Size, SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { ChartRemark } from '../../../../shared/slides/house/chart-look'
import { wordsOn } from '../../../../shared/slides/themes'
import { stressBeside } from '../../charts/chart-colors'
import { wordsBox } from '../../look/looked'
import type { LayoutContext } from '../context'
import { placeWords } from '../design/placed-words'
import { fitText, holdWords, type Sizes, shrinkToFloor, squeeze } from '../pieces/fit'
import { bottomOf, limited, rightOf, withGap } from '../pieces/geometry'
import { finished } from '../pieces/panels'
import { plateAt } from '../pieces/plates'
import { bar, besideStroke, type Layer, layers, movedDown, rect, strokeBefore } from '../pieces/shapes'
import type { Takeaway } from '../pieces/takeaway'
import { paragraph, plain, spaced, type TextBlock, type TextStyle, textAt } from '../pieces/text'
import { figureOfBar, mainFigure } from '../values/main-figure'

/** Their colours were the template's choice. */
export const mainFigureName = 'Main Figure'
export const houseRule = 'House Rule'

/** Where no finished slide tells, it is one more text of the house's, in a narrow column: the chart has the room. */
export function usualRemark({ frame, theme }: LayoutContext): ChartRemark | undefined {
  const words = { font: 'body', color: theme.text, size: frame?.body?.size ?? 18, bold: !!theme.isAllBold } as const
  return frame && { words, width: 0.27 }
}

/** Where the house has a few words below a title that stands beside the chart, unless that is too long. */
export function remarkUnderTitle(text: string, title: SlideElement[], context: LayoutContext): Layer {
  const look = context.frame?.looks?.aside
  const heading = title.find(({ name }) => name === 'Title')
  if (!look || heading?.t !== 'text') return undefined
  const isFree = bottomOf(wordsBox(heading, context.m, context.theme)) < look.box.y
  // What counts most isn't put in small print.
  const size = Math.max(16, look.levels[0]?.size ?? 0)
  const words = placeWords({ text, size }, look, context)
  return isFree && !words.isTooSmall && { ...words.at(words.step, words.asked), name: 'Takeaway' }
}

/** On the page itself, along the whole chart. */
export function remarkBelow(text: string, { w, x }: Box, { m, theme }: LayoutContext): Takeaway {
  const size = limited(theme.chart?.remark?.words.size ?? 16, 14, 22)
  const block = m.words(text, w, spaced(size, 1.35))
  return { size, h: block.h, taken: withGap(16, block), at: y => textAt('Takeaway', block, x, y, theme.text) }
}

/** Beside a chart, as a company's people write it there: often the figure that counts, large over a few words. */
export function remarkOfHouse(
  takeaway: string,
  chart: ChartSpec,
  written: ChartRemark,
  column: Box,
  context: LayoutContext,
): Layer {
  const { box } = written
  const figure = written.figure && (mainFigure(takeaway, chart) ?? withFigureOfBar(takeaway, chart, context))
  // What stands small under a figure would be lost without one.
  const isLost = !!written.figure && !figure && !box && !written.side
  const look = isLost ? { ...written, ...usualRemark(context), figure: undefined } : written
  const isFree = !!box?.plate.outline
  const beside = isFree ? inItsForm(box.plate, column) : column
  // A line along the chart holds a few words at its top, and a card is as high as the chart's, or as the chart.
  const [isHeld, isBeside] = [!!look.side, isFree || look.gap !== undefined]
  const isLevel = !isFree && (isHeld || isBeside || look.isTall)
  const top = isLevel ? limited((look.y ?? 0) - beside.y, 0, 0.25 * beside.h) : 0
  const inset = insetOf(box, beside)
  const isAlone = !box && !look.side && !look.figure
  const before = look.side?.inset ?? (isAlone ? besideStroke : 0)
  const [x, y] = [beside.x + inset.x + before, beside.y + top + inset.y]
  const room = { x, y, w: rightOf(beside) - inset.x - x, h: beside.h - top - 2 * inset.y }
  const said = layers(wordsIn(room, takeaway, chart, { ...look, found: figure }, context))
  const used = Math.max(...said.flatMap(one => (one.t === 'text' ? bottomOf(one) : []))) - y
  // A few words would be lost in a box as high as the chart, unless that has one, too: at its top more than in its middle.
  const isHigh = isBeside || (!!look.isTall && used > (box?.isFromTop ? 0.45 : 0.25) * room.h)
  // Others would leave the rest of their column bare there.
  const down = isHeld || (isHigh && box?.isFromTop) ? 0 : Math.max(0, room.h - used) / 2
  const words = said.map(one => movedDown(one, down))
  const place = isHigh
    ? { ...beside, y: beside.y + top, h: beside.h - top }
    : { ...beside, y: beside.y + top + down, h: used + 2 * inset.y }
  const shadows = box?.shadows?.map(({ fill, x, y }) =>
    plateAt(box.plate, { ...place, x: place.x + x, y: place.y + y }, fill),
  )
  const { theme } = context
  const { edge } = box ?? {}
  const along = edge && (edge.side === 'left' ? { w: edge.size } : { h: edge.size })
  const board = box && [
    finished(plateAt(box.plate, place, box.fill), theme),
    edge && rect({ ...place, ...along }, edge.color, { name: houseRule }),
  ]
  const { width = 0, color } = look.side ?? {}
  const side = color && bar({ ...beside, y: beside.y + top, w: width, h: beside.h - top }, color, houseRule)
  const stroke = isAlone && strokeBefore({ x: beside.x, y: y + down, h: used }, theme.accent)
  return [shadows, board, side, stroke, ...words]
}

/** Pressed flat, what was drawn freely would be another thing. */
function inItsForm(form: Size, column: Box): Box {
  const scale = Math.min(column.w / form.w, column.h / form.h)
  const [w, h] = [scale * form.w, scale * form.h]
  return { x: column.x + (column.w - w) / 2, y: column.y + (column.h - h) / 2, w, h }
}

function insetOf(box: ChartRemark['box'], { w, h }: Size): Record<'x' | 'y', number> {
  if (!box) return { x: 0, y: 0 }
  // In the corners of a round form there is no room.
  if (box.plate.outline) return { x: 0.14 * w, y: 0.14 * h }
  return { x: Math.min(box.inset.x, 24), y: Math.min(box.inset.y, 24) }
}

function wordsIn(
  { x, y, w, h }: Box,
  takeaway: string,
  chart: ChartSpec,
  { words, rule, box, found: figure, ...look }: ChartRemark & { found?: ReturnType<typeof mainFigure> },
  context: LayoutContext,
): Layer {
  const { theme, m } = context
  const ground = box?.fill ?? theme.bg
  const align = box?.isCentred ? ('c' as const) : undefined
  // Among bold words, nobody would see which ones are stressed.
  const own = { font: words.font, bold: words.bold && (!!theme.isAllBold || !takeaway.includes('**')) }
  const color = contrast(words.color, ground) >= 4 ? words.color : wordsOn(ground)
  if (!look.figure || !figure) {
    // Beside several series, a colour would say that a figure is of one of them.
    const isColored = chart.series.length === 1 && contrast(theme.accent, ground) >= 3
    const stress = isColored ? stressBeside(chart, theme, theme.accent, ground) : undefined
    // The only words beside a chart are seen from afar.
    const isAlone = !look.side && (!box || look.isTall || !!box.plate.outline)
    const usual = limited(words.size, 14, 24)
    const sizes = { from: isAlone ? limited(1.25 * words.size, 18, 28) : usual, usual, to: 12 }
    const said = takeaway.replace(stressedFigure, words => words.replace(/ /g, '\u00a0'))
    const block = inFewLines(context, [paragraph(said, stress, { align })], { w, h }, sizes, own)
    return textAt('Takeaway', block, x, y, color)
  }
  const { color: ink, size, ...large } = look.figure
  const [number] = shrinkToFloor(
    { from: Math.min(size, 60), to: 20 },
    size => m.text(plain(figure.text, align), w, { ...large, ...spaced(size, 1.2) }),
    ({ paras, ...style }) => m.width(paras, style) <= 0.96 * w,
  )
  const [over, between] = rule ? (rule.isOver ? [14, 4] : [0, 16]) : [0, 6]
  const figureH = over + number.h + between
  const [{ lead, rest }] = squeeze(
    { from: limited(words.size, 14, 20), to: 12 },
    size => {
      const look = { ...own, ...spaced(size, 1.36), align }
      return { lead: m.words(figure.lead, w, look), rest: m.words(figure.rest, w, look) }
    },
    tried => tried.lead.h + figureH + tried.rest.h <= h,
  )
  const top = y + lead.h
  const below = top + figureH
  const line = rule && { x, w, h: Math.max(0.75, rule.width), y: rule.isOver ? top : below - between / 2 }
  // Read on through the figure, these are no heading, whose lines would be made even.
  return [
    textAt('Text', lead, x, y, color),
    line && bar(line, rule.color),
    textAt(mainFigureName, number, x, top + over, contrast(ink, ground) >= 2.2 ? ink : color),
    textAt('Text', rest, x, below, color),
  ]
}

/** "**16 points**" and "**3 to 7**" are read at one glance, and not over the end of a line. */
const stressedFigure = /\*\*\p{Nd}[^*]{0,17}\*\*/gu

/** A remark that names several figures, none of which counts most, stays as it is. */
function withFigureOfBar(takeaway: string, chart: ChartSpec, { languages }: LayoutContext) {
  const text = /\p{Nd}/u.test(takeaway) ? undefined : figureOfBar(chart, languages)
  return text === undefined ? undefined : { text, lead: undefined, rest: takeaway.replaceAll('**', '') }
}

/** Beside a chart there is little room: a few smaller lines are better than many of one or two words. */
export function inFewLines(
  context: LayoutContext,
  paras: TextPara[],
  room: Size,
  sizes: Sizes & { usual?: number },
  style?: Partial<TextStyle>,
): TextBlock {
  const measure = (size: number) => context.m.text(paras, room.w, { ...style, ...spaced(size, 1.36) })
  const isFine = (block: TextBlock, most: number) =>
    block.h <= room.h && block.h < (most + 0.5) * block.line && holdWords([block], context.m)
  const least = Math.max(sizes.to, 0.75 * sizes.from)
  const [block, areFew] = shrinkToFloor({ from: sizes.from, to: least, step: 0.5 }, measure, tried => isFine(tried, 5))
  if (areFew) {
    // For a word too many, all lines of a column would get short and ragged. Nobody sees that they are so little smaller.
    const lines = Math.round(block.h / block.line)
    const nearly = { from: block.size, to: Math.max(least, 0.94 * block.size), step: 0.5 }
    const [closer, isCloser] = shrinkToFloor(nearly, measure, tried => isFine(tried, lines - 1))
    return lines > 3 && isCloser ? closer : block
  }
  const { usual = sizes.from } = sizes
  const [full] = fitText(context, paras, room, { ...sizes, from: usual }, style)
  // Many large lines would outshout the chart.
  return full.h < 7.5 * full.line
    ? full
    : fitText(context, paras, room, { ...sizes, from: Math.min(usual, 16) }, style)[0]
}
