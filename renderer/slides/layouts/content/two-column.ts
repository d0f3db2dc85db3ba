/*
 * Sets two contents side by side under a title: words, media, a formula, a chart or a table.
 * `layIn` places both columns for a given inset and largest size, and `fitted` calls it twice,
 * first to find the sizes that fit and then to draw with the smallest of them. Brief words on both
 * sides are laid in again on panels; all else gets a line between the columns. `layoutColumn`
 * places its content from the top of the box and reports the height used, by which the caller then
 * moves it down.
 */
import type { ColumnContent } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout, LayoutContext } from '../context'
import { clipped, type Fitted, fitBullets, fitFormula, fitText } from '../pieces/fit'
import { tallest, withGap } from '../pieces/geometry'
import { captionBlock, pickMedia, placeMedia } from '../pieces/media'
import { type Layer, layers, line, movedDown, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { sizeByRows, squeezeTable, withHigherRows } from '../pieces/table-size'
import { apart, given, heading, paragraph, spaced, type TextBlock, textAt, titleSize } from '../pieces/text'

const gap = 40

/** Around a few words, which stand on panels: alone they would leave most of the slide free. */
const panelPad = 24

export const layoutTwoColumn: Layout<'two-column'> = (slide, context) => {
  const { theme } = context
  const [title, room] = underTitle(slide.title, 24, context)
  // A lone table gets the wider side. Of 1000 to share, a table on the left has 580 and its
  // neighbour 420; two tables, or none, have 500 each.
  const share = !slide.left.table === !slide.right.table ? 0.5 : slide.left.table ? 0.58 : 0.42
  const leftW = (room.w - gap) * share
  const sides = [
    { content: slide.left, name: slide.leftTitle, x: room.x, w: leftW },
    { content: slide.right, name: slide.rightTitle, x: room.x + leftW + gap, w: room.w - gap - leftW },
  ]
  // Both contents begin under the taller of the two headings, so a side without a heading, or with
  // a shorter one, still starts level with the other.
  const layIn = (context: LayoutContext, inset: number, largest: number) => {
    const inner = sides.map(side => ({ ...side, x: side.x + inset, w: side.w - 2 * inset }))
    const heads = inner.map(({ name, w }) =>
      context.m.words(name, w, { ...spaced(Math.max(17, largest + 1), 1.4), ...heading }),
    )
    const y = room.y + inset + withGap(10, { h: tallest(heads) })
    const h = room.y + room.h - inset - y
    const columns = inner.map((side, i) => {
      const column = layoutColumn(side.content, { ...side, y, h }, context, largest)
      const head = heads[i]
      return { ...side, ...column, head: head && textAt('Column Title', head, side.x, room.y + inset, theme.accent) }
    })
    return { y, columns, h: Math.max(60, tallest(columns)) }
  }
  const areTables = slide.left.table && slide.right.table
  /** Words on both sides have one size, and so have tables. */
  const fitted = (inset: number, largest: number) => {
    // The trial is mute, or its warnings would come twice. If the left words fit at 19 and the
    // right ones only at 16, both are drawn from 16. A table beside words isn't counted, and where
    // no size is found, `largest` stays.
    const tried = layIn({ ...context, warn() {} }, inset, largest).columns.flatMap(({ els }) => layers(els))
    const sizes = tried.flatMap(one =>
      (one.t === 'text' && one.name === 'Column') || (one.t === 'table' && areTables) ? one.size : [],
    )
    return layIn(context, inset, Math.min(largest, ...sizes))
  }
  const { y, columns, h } = fitted(0, Math.min(22, context.contentFrame.size ?? 19, titleSize(title)))
  const areWords = sides.every(({ content }) => content.bullets || content.text)
  if (areWords && h < 0.6 * room.h) {
    // On panels, the words may start at up to 22 whatever size the content frame has, since there
    // is height to spare.
    const brief = fitted(panelPad, Math.min(22, titleSize(title)))
    // From the top of the room to the end of the words and the padding, but at least 60% of the
    // room and at most all of it. With 400 of room and 204 taken, a panel is 240 high and moves
    // down by 0.3 * 160 = 48.
    const panelH = Math.min(room.h, Math.max(0.6 * room.h, brief.y - room.y + brief.h + panelPad))
    const down = 0.3 * (room.h - panelH)
    const [left, right] = brief.columns.map(({ head, els }, i) => {
      // `sides` has the outer edges, while the words were laid in by the padding. Panel, heading
      // and words move down together and so keep their distances.
      const panel = rect({ ...room, ...sides[i], h: panelH }, theme.surface, { radius: 12 })
      return layers(panel, head, els).map(one => movedDown(one, down))
    })
    return { els: layers(title, left, withStep(1, context, right)) }
  }
  const [left, right] = columns.map(({ content, head, els, h: used }) => {
    // Words and tables stay at the top, where reading begins. Others are centred against the
    // taller column: 200 beside 300 moves down by 50, while its heading stays.
    const down = content.bullets || content.text || content.table ? 0 : (h - used) / 2
    return [head, layers(els).map(one => movedDown(one, down))]
  })
  // The line is in no step, so it is there before the right column appears.
  const middle = room.x + leftW + gap / 2
  return {
    els: layers(title, left, withStep(1, context, right), line([middle, y + 2], [middle, y + h], theme.line, 1)),
  }
}

/** Placed from the top of its box; `h` is how much of that it takes. */
interface Column {
  els: Layer
  h: number
}

const tooMuchText = 'too much text in a column — fewer points, or shorter ones'

/**
 * The first kind found is drawn, in the order words, media, formula, chart, table; others in the
 * same content are left out. Bullets and text return before the caption is made, so they show
 * none.
 */
function layoutColumn(content: ColumnContent, box: Box, slide: LayoutContext, largest: number): Column {
  const context = { ...slide, build: false } // the slide builds column by column, not point by point
  const { bullets, text, equation, chart, table } = content
  const { x, y, w } = box
  if (bullets) return wordsColumn(fitBullets(context, bullets, box, { from: largest, to: 12 }), box, context)
  if (text) {
    const lines = given(...text.split('\n')).map(line => proseLine(line, context.theme.accent))
    return wordsColumn(fitText(context, apart(lines, 10), box, { from: Math.min(largest, 18), to: 12 }), box, context)
  }

  const caption = captionBlock(content.caption, w, context)
  // The caption's height comes off first, so that what `captioned` adds under an element still
  // ends within the box.
  const room = { x, y, w, h: box.h - withGap(10, caption) }
  const captioned = (element: SlideElement, h: number, between = 10) => ({
    els: [element, caption.at(x, y + h + between)],
    h: h + withGap(between, caption),
  })
  const media = pickMedia(content)
  if (media) {
    const placed = placeMedia(media, media.kind === 'html' ? { ...room, h: Math.min(room.h, 0.75 * w) } : room, context)
    // A picture begins where its heading and its caption do.
    return captioned({ ...placed, x, y }, placed.h)
  }
  if (equation) {
    const formula = fitFormula(context, equation, { w: w - 20, h: box.h - 40 }, { from: 26, to: 12, step: 2 })
    if (formula.w > w || formula.h > box.h) context.warn(tooMuchText)
    // 10 free above the formula, and as much below it in the 20 added to its height.
    const place = { x: x + (w - formula.w) / 2, y: y + 10 }
    return captioned({ t: 'math', ...formula, ...place, color: context.theme.text }, formula.h + 20, 8)
  }
  if (chart) {
    // A chart is no higher than 0.78 of its width: at most 390 in a column of 500.
    const h = Math.min(room.h, 0.78 * w)
    return captioned({ t: 'chart', ...room, h, chart }, h)
  }
  if (!table) return { els: [], h: 0 }
  const start = sizeByRows(table, largest)
  // `flat` can't exceed the start, even where many rows make that less than 12.
  const [sized, fits] = squeezeTable(table, room, { start, flat: Math.min(12, start), least: 9 }, context)
  if (!fits)
    context.warn(
      'the table in a column has too many rows to fit — keep the rows that matter, or give it a slide of its own',
    )
  const tall = withHigherRows(sized, room.h)
  return captioned({ ...tall, x, y }, tall.h)
}

/** Prose often comes as Markdown, with headings and points. */
function proseLine(line: string, accent: string): TextPara {
  // "## Owls" becomes a bold line and "- mice" a point, both without their sign. A hash or a
  // hyphen needs a space after it, so "-5" stays as it is, while "•mice" is a point already.
  const [, sign, words] = /^(#{1,6}\s|[-*]\s|[•·])\s*(.+)/.exec(line) ?? []
  if (!sign || !words) return paragraph(line, accent)
  if (!sign.startsWith('#')) return paragraph(words, accent, { bullet: true })
  return { runs: stressRuns(words, accent, { bold: true }) }
}

function wordsColumn([block, fits]: Fitted<TextBlock>, box: Box, { theme, warn }: LayoutContext): Column {
  if (!fits) warn(tooMuchText)
  // The height reported is that of the clipped block, so the other column and the line are
  // measured against what is drawn.
  const shown = clipped(block, box)
  return { els: textAt('Column', shown, box.x, box.y, theme.text), h: shown.h }
}
