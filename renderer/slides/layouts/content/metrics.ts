import type { Metric } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { Layout, LayoutContext } from '../context'
import { fill, largestSize, reserve, shrinkToFloor } from '../pieces/fit'
import {
  boxHeight,
  columnsIn,
  contentTop,
  isUpright,
  limited,
  narrowed,
  perRowIn,
  sum,
  tallest,
  topIn,
  withGap,
} from '../pieces/geometry'
import { leastBeside } from '../pieces/long-lines'
import type { TextMeasurer } from '../pieces/measurer'
import { insetOf, panelAt } from '../pieces/panels'
import { noteUnder } from '../pieces/remark'
import { type Layer, layers, line, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, plain, spaced, type TextStyle, textAt, titleSize } from '../pieces/text'
import { usualSize } from './open-columns'

export const layoutMetrics: Layout<'metrics'> = (slide, context) => {
  const { frame, theme } = context
  const [title, area] = underTitle(slide.title, 30, context)
  const { isOpen } = theme
  // Without boxes, they begin where the title does, or stand in the middle as it does.
  const isAtLeft = !!isOpen && frame?.title?.align !== 'c'
  const caption = noteUnder(slide.caption, area.w, context, isAtLeft ? 'l' : 'c')
  const { metrics } = slide
  const room = { ...narrowed(area, 440 * metrics.length), h: area.h - withGap(16, caption) }
  const grid = gridFor(metrics, room, isAtLeft, titleSize(title), theme, context)
  const { rows, most, isWide, isInMiddle } = grid
  const measureAt = (size: number) => measured(metrics, size, grid, room, theme, context)
  const areLines = (tried: Measured) => tried.figures.every(({ label }) => label.h < 1.9 * label.line)
  const inLine = (size: number) => areLines(measureAt(size))
  const [filled] = fill({
    sizes: {
      from: isOpen
        ? limited(usualSize(context), 16, 24)
        : isWide
          ? ((isInMiddle ? [24, 22, 20, 18, 17, 16] : [18, 17, 16]).find(inLine) ?? 18)
          : 16,
      to: 10,
      step: 0.5,
    },
    title,
    measure: measureAt,
    heightOf: tried => tried.needed,
    most,
    isInTemplate: !!frame,
    // Labels smaller than what is said below all of them would look like an afterthought.
    share: frame && rows > 1 ? 0.98 : frame && caption.h > 0 ? 0.9 : undefined,
    // Wide cards with larger words would be a wall of colour.
    suits: tried =>
      (isOpen || !isWide) &&
      tried.figures.every(({ value, label }) => value.size >= 1.4 * label.size) &&
      tried.figures.every(({ label }) => label.h <= (isWide ? 1 : 2) * label.line + 1),
  })
  // Labels of one line each are worth a little of their size.
  const [inLines, areInLines] = shrinkToFloor(
    { from: filled.size, to: 0.85 * filled.size, step: 0.5 },
    measureAt,
    areLines,
  )
  const sized = areInLines ? inLines : filled
  const { figures, needed } = sized
  const usualH = isUpright(room) ? Math.min(180, 0.8 * most) : Math.min(210, 0.5 * most)
  const h = Math.min(most, frame ? (isOpen ? needed : boxHeight(needed, most)) : Math.max(needed, usualH))
  const whole = rows * h + 16 * (rows - 1)
  // In the middle, each number stands in one line with its words.
  const isInLine = isInMiddle && figures.every(({ label, note }) => label.h < 1.5 * label.line && !note.h)
  // Nothing drawn around them begins where content begins, so that they would only hang under the title.
  const isBareRow = frame && isOpen && rows === 1 && !isUpright(room)
  const top = isBareRow ? topIn(room, whole, 0.4) : contentTop(room, whole, context)
  const cards = figures.map((figure, i) => {
    const box = {
      x: grid.left(i % grid.perRow),
      y: top + Math.floor(i / grid.perRow) * (h + 16),
      w: grid.widthOf(i % grid.perRow),
      h,
    }
    return withStep(i + 1, context, drawFigure(figure, box, { ...grid, ...sized, isInLine }, theme, context))
  })
  const rules =
    frame && isOpen && rows === 1
      ? metrics.slice(1).map((_, i) => {
          const x = (grid.left(i) + grid.widthOf(i) + grid.left(i + 1)) / 2
          return line([x, top + sized.pad], [x, top + whole - sized.pad], theme.muted, 0.75)
        })
      : undefined
  return { els: layers(title, rules, cards, caption.at(area.x, top + whole + 16)) }
}

/** How figures stand on their page. */
interface Grid {
  perRow: number
  rows: number
  /** Of each, and where those of a row begin. */
  widthOf(column: number): number
  left(column: number): number
  /** The height that each has at most. */
  most: number
  /** They are as wide as the page, and have their words beside the number, which begin `beside` it. */
  isWide: boolean
  beside: number
  isInMiddle: boolean
  side: 'l' | 'c'
  /** Of the numbers. */
  style: TextStyle
}

function gridFor(
  metrics: Metric[],
  room: Box,
  isAtLeft: boolean,
  titleAt: number,
  theme: DeckTheme,
  context: LayoutContext,
): Grid {
  const { m, frame } = context
  const { isOpen } = theme
  // On the bare page, the figures themselves are what one sees.
  const [gap, leastValue, leastH] = isOpen ? [40, 34, 84] : [24, frame ? 34 : 24, 110]
  const usual = isUpright(room)
    ? metrics.length === 4
      ? 2
      : 1
    : perRowIn(room, metrics.length, isOpen ? 100 : 130, gap)
  const values = metrics.flatMap(({ value }) => plain(value))
  const largest = (frame ? 20 : 0) + (metrics.length <= 2 ? 60 : metrics.length === 3 ? 52 : 44)
  const styleIn = (perRow: number, share = 0.88, from = largest) =>
    shrinkToFloor(
      { from, to: 10, step: 2 },
      figureStyle,
      // They stay on one line, and where the typeface is missing, another and wider one takes its place.
      tried => m.width(values, tried) <= share * (columnsIn(room, perRow, gap).w - 2 * insetOf(theme, 14)),
    )[0]
  // A number is what its card is for: where it would be no larger than a label, fewer cards stand in a row.
  const fewer = [2, 1].find(count => count < usual && metrics.length % count === 0 && styleIn(count).size >= leastValue)
  const areLow = fewer && styleIn(usual).size < leastValue && room.h >= (metrics.length / fewer) * leastH
  // Side by side on the bare page of a company, they would leave most of it empty, unless it's wide.
  const isHigh = !!frame && !isUpright(room) && room.w < 2 * room.h
  const areRows = isOpen && isAtLeft && isHigh && room.h >= metrics.length * leastH
  const perRow = areLow ? fewer : areRows ? 1 : usual
  const rows = Math.ceil(metrics.length / perRow)
  const { w, left } = columnsIn(room, perRow, gap)
  // A card as wide as the page has its words beside the number.
  const isWide = !!frame && perRow === 1 && rows > 1 && !isUpright(room)
  const most = (room.h - 16 * (rows - 1)) / rows
  // Its words need room, too, in a size that is read as easily as the company's own.
  const wordsH = (metrics.some(({ note }) => note?.trim()) ? 3 : 1.4) * leastBeside(usualSize(context)) + 42
  const highest = frame && rows > 1 ? Math.floor((0.97 * most - (isWide ? 28 : wordsH)) / 1.2) : Infinity
  const usualStyle = styleIn(perRow, isWide ? 0.36 : undefined, Math.min(largest, highest))
  const isRow = isOpen && !!frame && rows === 1 && perRow > 1 && usualStyle.size < 1.35 * titleAt
  const uneven = isRow ? unevenColumns(metrics, room, gap, Math.min(largest, 1.6 * titleAt), m) : undefined
  const { style, ...columns } =
    uneven && uneven.style.size > 1.1 * usualStyle.size ? uneven : { style: usualStyle, left, widthOf: () => w }
  const beside = isWide ? Math.min(0.42 * w, m.width(values, style) + 44) : 0
  const isInMiddle = isWide && !isAtLeft && !!isOpen
  const side = isAtLeft || isInMiddle || (isWide && isOpen) ? 'l' : 'c'
  return { perRow, rows, ...columns, most, isWide, beside, isInMiddle, side, style }
}

const figureStyle = (size: number): TextStyle => ({ ...heading, ...spaced(size, 1.2) })

/** Beside short numbers, a long one has a wider column, rather than make all of them as small as a title. */
function unevenColumns(metrics: Metric[], room: Box, gap: number, from: number, m: TextMeasurer) {
  const gaps = (metrics.length - 1) * gap
  const [{ style, widths }] = shrinkToFloor(
    { from: Math.round(from), to: 10, step: 2 },
    size => {
      const style = figureStyle(size)
      return { style, widths: metrics.map(({ value }) => Math.max(130, m.width(plain(value), style) / reserve)) }
    },
    tried => sum(tried.widths) + gaps <= 0.94 * room.w,
  )
  const spare = (room.w - gaps - sum(widths)) / widths.length
  const widthOf = (column: number) => (widths[column] ?? 0) + spare
  const left = (column: number) => room.x + sum(widths.slice(0, column)) + column * (spare + gap)
  return { style, widthOf, left }
}

/** All of them with labels of that size. */
function measured(
  metrics: Metric[],
  size: number,
  { perRow, rows, widthOf, isWide, beside, side, style }: Grid,
  room: Box,
  theme: DeckTheme,
  context: LayoutContext,
) {
  const { m, frame } = context
  const scale = Math.min(1, size / 16)
  const sized = (size: number, pitch: number) => spaced(Math.round(2 * size) / 2, pitch)
  const wordsIn = (size: number, pitch: number) => ({
    ...sized(largestSize(size, room, context), pitch),
    align: side,
  })
  // On a company's page, small words are still to be read.
  const noteSize = Math.max(0.78 * size, frame ? Math.min(size, 14) : 0)
  const figures = metrics.map(({ value, label, note }, i) => {
    const w = widthOf(i % perRow)
    const inner = w - beside - 2 * insetOf(theme, 10)
    return {
      value: m.text(plain(value, side), w - 2 * insetOf(theme, 14), { ...style, ...sized(scale * style.size, 1.2) }),
      label: m.words(label, inner, wordsIn(size, 1.38)),
      note: m.words(note, inner, wordsIn(noteSize, 1.44)),
    }
  })
  const heightOf = (piece: 'value' | 'label' | 'note') => tallest(figures.map(figure => figure[piece]))
  const pad = Math.round(scale * (isWide ? 12 : rows > 1 ? 16 : 32))
  const words = heightOf('label') + withGap(8, { h: heightOf('note') })
  const labelTop = pad + heightOf('value') + pad / 2 + 2
  const needed = isWide ? Math.max(heightOf('value'), words) + 2 * pad : labelTop + words + pad
  return { size, figures, pad, labelTop, needed, labelH: heightOf('label') }
}

type Measured = ReturnType<typeof measured>

function drawFigure(
  { value, label, note }: Measured['figures'][number],
  box: Box,
  { isWide, beside, isInLine, pad, labelTop, labelH, needed, figures }: Grid & Measured & { isInLine: boolean },
  theme: DeckTheme,
  { m }: LayoutContext,
): Layer {
  const { x, y, w, h } = box
  const first = y + Math.max(0, h - needed) / 2
  const [number, words] = [m.width(value.paras, value), m.width(label.paras, label)]
  const start = (w - number - words - 14) / 2
  const starts = isInLine ? { value: start, label: start + number + 14 } : { value: 0, label: beside }
  const middle = (piece: { h: number }) => y + (h - piece.h) / 2
  const labelY = isWide ? middle({ h: label.h + withGap(8, note) }) : first + labelTop
  // In a row, all notes begin at one height, also where one of the labels has two lines. A single one follows its own.
  const isAlone = figures.filter(one => one.note.h > 0).length === 1
  const noteY = labelY + (isWide || isAlone ? label.h : labelH) + 8
  return [
    panelAt(box, theme, 14),
    textAt('Value', value, x + starts.value + insetOf(theme, 14), isWide ? middle(value) : first + pad, theme.accent),
    textAt('Label', label, x + starts.label + insetOf(theme, 10), labelY, theme.text),
    textAt('Note', note, x + beside + insetOf(theme, 10), noteY, theme.muted),
  ]
}
