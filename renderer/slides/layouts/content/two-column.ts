import type { ColumnContent, SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout, LayoutContext } from '../context'
import { clipped, type Fitted, fitBullets, fitFormula, fitText, houseShare, largestSize } from '../pieces/fit'
import { boxHeight, contentTop, isUpright, tallest, withGap } from '../pieces/geometry'
import { captionBlock, pickMedia, placeMedia } from '../pieces/media'
import { panelAt } from '../pieces/panels'
import { peopleIn, withBoldName } from '../pieces/people'
import { type Layer, layers, line, movedDown, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { sizeByRows, squeezeTable, withFiguresAtEnds } from '../pieces/table-size'
import { apart, given, heading, paragraph, spaced, subheadColor, type TextBlock, textAt } from '../pieces/text'
import { largestWords, pointsApart, usualSize } from './open-columns'

const usualGap = 40

/** Around a few words, which stand on panels: alone they would leave most of the slide free. */
const panelPad = 24

export const layoutTwoColumn: Layout<'two-column'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 24, context)
  return { els: layers(title, (isUpright(room) ? underEachOther : sideBySide)(slide, room, context)) }
}

type Arrangement = (slide: SlideOf<'two-column'>, room: Box, context: LayoutContext) => Layer

const sideBySide: Arrangement = (slide, room, context) => {
  const [isLeftWide, isRightWide] = [slide.left, slide.right].map(side => needsWidth(side, room, context))
  const gap = usualGap
  const share = isLeftWide === isRightWide ? 0.5 : isLeftWide ? 0.58 : 0.42
  const leftW = (room.w - gap) * share
  const sides = [
    { content: slide.left, name: slide.leftTitle, x: room.x, w: leftW },
    { content: slide.right, name: slide.rightTitle, x: room.x + leftW + gap, w: room.w - gap - leftW },
  ]
  const panels = sides.map((side, i) => ({ ...side, x: side.x - i * 10, w: side.w + 10 }))
  const layIn = (context: LayoutContext, headSize: number, largest?: number, inset = 0, apart?: number) => {
    const inner = (inset ? panels : sides).map(side => ({ ...side, x: side.x + inset, w: side.w - 2 * inset }))
    const heads = inner.map(({ name, w }) => columnTitle(name, w, context, headSize))
    const y = room.y + inset + withGap(10, { h: tallest(heads) })
    const h = room.h - inset - (y - room.y)
    const columns = inner.map((side, i) => ({
      ...side,
      head: heads[i],
      ...layoutColumn(side.content, { ...side, y, h }, context, largest, apart),
    }))
    return { y, columns }
  }
  const fitted = (largest?: number, inset?: number) => {
    const quiet = { ...context, warn() {} }
    const tried = layIn(quiet, mostHead, largest, inset).columns
    const placed = tried.flatMap(({ els }) => layers(els))
    const words = placed.flatMap(sizeOfWords)
    // Two tables are alike, but one has no say in how large the words beside it are.
    const size = Math.min(...(words.length > 0 ? words : placed.flatMap(sizeOfTable)))
    // Side by side, points are as far from each other, though some take more lines.
    const apart = Math.min(...layIn(quiet, headOver(size), size, inset).columns.flatMap(distanceOfPoints))
    return layIn(context, headOver(size), size, inset, apart)
  }
  const areWords = sides.every(({ content }) => content.bullets || content.text)
  const { isOpen } = context.theme
  const { y, columns } =
    isOpen && areWords
      ? largestAiry(fitted, room, context)
      : fitted(Math.min(context.frame ? 20 : 19, largestWords(context)))
  const h = Math.max(60, tallest(columns))
  if (!isOpen && areWords && h < 0.6 * room.h) {
    const brief = fitted(Math.min(22, largestWords(context)), panelPad)
    const needed = brief.y - room.y + tallest(brief.columns) + panelPad
    const h = context.frame ? boxHeight(needed, room.h) : Math.max(needed, 0.6 * room.h)
    const box = { y: room.y, h: Math.min(room.h, h) }
    const down = contentTop(room, box.h, context, 0.3) - room.y
    const [left, right] = brief.columns.map(({ head, x, w, els }) => {
      const panel = { ...box, x: x - panelPad, w: w + 2 * panelPad }
      const title = head && columnHead(head, x, room.y + panelPad, context)
      return layers(panelAt(panel, context.theme, 12), title, els).map(one => movedDown(one, down))
    })
    return [left, withStep(1, context, right)]
  }
  const [left, right] = columns.map(({ content, head, x, els, h: used }) => {
    const down = content.bullets || content.text || content.table ? 0 : (h - used) / 2
    return [head && columnHead(head, x, room.y, context), layers(els).map(one => movedDown(one, down))]
  })
  const middle = room.x + leftW + gap / 2
  const rule = !isOpen && line([middle, y + 2], [middle, y + h], context.theme.line, 1)
  return [left, withStep(1, context, right), rule]
}

/** A chart does where a title at its side leaves both columns narrow. */
const needsWidth = ({ table, chart }: ColumnContent, room: Box, { frame }: LayoutContext) =>
  !!table || (!!chart && !!frame && room.w < 700)

/** As large as a company writes, where that leaves some air. */
function largestAiry<Tried extends { y: number; columns: Column[] }>(
  fitted: (largest: number) => Tried,
  room: Box,
  context: LayoutContext,
): Tried {
  const most = largestWords(context)
  const house = context.frame ? Math.round(usualSize(context)) : 0
  for (let size = Math.min(house, most); size > 24; size--) {
    const tried = fitted(size)
    if (tried.y - room.y + tallest(tried.columns) <= houseShare * room.h) return tried
  }
  return fitted(Math.min(24, most))
}

/** The second begins where the first ends. */
const underEachOther: Arrangement = (slide, room, context) => {
  const most = (room.h - usualGap) / 2
  const largest = largestSize(19, room, context)
  const columnAt = (y: number, content: ColumnContent, name: string | undefined): Column => {
    const head = columnTitle(name, room.w, context, headOver(largest))
    const above = withGap(10, head)
    const { els, h } = layoutColumn(content, { ...room, y: y + above, h: most - above }, context, largest)
    return { els: [columnHead(head, room.x, y, context), els], h: above + h }
  }
  const first = columnAt(room.y, slide.left, slide.leftTitle)
  const middle = room.y + first.h + usualGap / 2
  const second = columnAt(middle + usualGap / 2, slide.right, slide.rightTitle)
  const rule = line([room.x, middle], [room.x + room.w, middle], context.theme.line, 1)
  return [first.els, withStep(1, context, second.els), rule]
}

const columnHead = (head: TextBlock, x: number, y: number, { theme }: LayoutContext) =>
  textAt('Column Title', head, x, y, subheadColor(theme))

const leastHead = 17
const mostHead = 20

/** The heading of a column is never smaller than its words. */
const headOver = (words: number) => (words < Infinity ? Math.max(leastHead, words + 1) : leastHead)

function columnTitle(text: string | undefined, w: number, { m }: LayoutContext, size: number): TextBlock {
  const titleOf = (size: number) => m.words(text, w, { ...spaced(size, 1.4), ...heading })
  const title = titleOf(size)
  // A long one takes no more room than it must.
  return title.h <= title.line + 1 ? title : titleOf(leastHead)
}

/** Placed from the top of its box; `h` is how much of that it takes. */
interface Column {
  els: Layer
  h: number
}

const tooMuchText = 'too much text in a column'

const sizeOfWords = (element: SlideElement) => (element.name === 'Column' && element.t === 'text' ? element.size : [])
const sizeOfTable = (element: SlideElement) => (element.t === 'table' ? element.size : [])

const distanceOfPoints = ({ content, els }: Column & { content: ColumnContent }) =>
  layers(els).flatMap(one => {
    const isList = !!content.bullets && one.t === 'text' && one.paras.length > 1
    return isList ? Math.max(...one.paras.map(({ before = 0 }) => before)) : []
  })

/** Words on both sides have one size, so none is set larger than `largest`, and no points further from each other than `apart`. */
function layoutColumn(content: ColumnContent, box: Box, slide: LayoutContext, largest = 19, apart?: number): Column {
  const context = { ...slide, build: false } // the slide builds column by column, not point by point
  const { bullets, text, equation, chart, table } = content
  const { x, y, w } = box
  if (bullets) {
    const most = apart ?? (context.frame ? Math.round(pointsApart * largest) : undefined)
    return wordsColumn(fitBullets(context, bullets, box, { from: largest, to: 12 }, most), box, context)
  }
  if (text) {
    // A few words beside points are as large as these.
    const from = context.frame && text.length < 160 ? largest : Math.min(largest, 18)
    return wordsColumn(fitText(context, proseIn(text, context.theme.accent), box, { from, to: 12 }), box, context)
  }

  // A picture stands in the middle of its column, while charts and tables fill theirs.
  const caption = captionBlock(content.caption, w, context, context.frame && !chart && !table ? 'c' : undefined)
  const room = { x, y, w, h: box.h - withGap(10, caption) }
  const captioned = (element: SlideElement, h: number, between = 10) => ({
    els: [element, caption.at(x, y + h + between)],
    h: h + withGap(between, caption),
  })
  const media = pickMedia(content)
  if (media) {
    const placed = placeMedia(media, media.kind === 'html' ? { ...room, h: Math.min(room.h, 0.75 * w) } : room, context)
    // On the program's own pages it begins where its heading and its caption do.
    return captioned({ ...placed, y, ...(!context.frame && { x }) }, placed.h)
  }
  if (equation) {
    const formula = fitFormula(context, equation, { w: w - 20, h: box.h - 40 }, { from: 26, to: 12, step: 2 })
    if (formula.w > w || formula.h > box.h) context.warn(tooMuchText)
    const place = { x: x + (w - formula.w) / 2, y: y + 10 }
    return captioned({ t: 'math', ...formula, ...place, color: context.theme.text }, formula.h + 20, 8)
  }
  if (chart) {
    // Whoever draws one in a template fills the column with it.
    const h = Math.min(room.h, (context.frame ? 1.1 : 0.78) * w)
    return captioned({ t: 'chart', ...room, h, chart }, h)
  }
  if (!table) return { els: [], h: 0 }
  const [sized, fits] = squeezeTable(
    table,
    room,
    { start: Math.min(sizeByRows(table), largest), flat: Math.min(12, largest), least: 9 },
    context,
  )
  if (!fits)
    context.warn(
      'the table in a column has too many rows to fit — keep the rows that matter, or give it a slide of its own',
    )
  const h = Math.min(sized.h, room.h)
  return captioned({ ...withFiguresAtEnds(sized), x, y, h }, h)
}

/** Whoever can be asked has a few lines close together. */
function proseIn(text: string, accent: string): TextPara[] {
  const people = peopleIn(text)
  const linesOf = (lines: string[]) => given(...lines).map(line => proseLine(line, accent))
  if (!people) return apart(linesOf(text.split('\n')), 10)
  return people.flatMap((person, i) => {
    const [name, ...others] = apart(linesOf(withBoldName(person)), 2)
    return name ? [{ ...name, before: i > 0 ? 18 : 0 }, ...others] : others
  })
}

/** Prose often comes as Markdown, with headings and points. */
function proseLine(line: string, accent: string): TextPara {
  const [, sign, words] = /^(#{1,6}\s|[-*]\s|[•·])\s*(.+)/.exec(line) ?? []
  if (!sign || !words) return paragraph(line, accent)
  if (!sign.startsWith('#')) return paragraph(words, accent, { bullet: true })
  return { runs: stressRuns(words, accent, { bold: true }) }
}

function wordsColumn([block, fits]: Fitted<TextBlock>, box: Box, { theme, warn }: LayoutContext): Column {
  if (!fits) warn(tooMuchText)
  const shown = clipped(block, box)
  return { els: textAt('Column', shown, box.x, box.y, theme.text), h: shown.h }
}
