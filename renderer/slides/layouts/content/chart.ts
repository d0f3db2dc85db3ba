import type { Box, Size, SlideElement, TextPara } from '../../../../shared/slides/elements'
import { stressBeside } from '../../charts/chart-colors'
import { breakBetweenWords } from '../../look/east-asian-lines'
import type { Layout, LayoutContext } from '../context'
import { fitText, type Sizes, shrinkToFloor } from '../pieces/fit'
import { bottomOf, isUpright, limited, rightOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { insideOutline } from '../pieces/outlined'
import { inkOn, insetOf, panelAt } from '../pieces/panels'
import { bar, type Layer, layers, withStep } from '../pieces/shapes'
import { underTitle, upToTitle } from '../pieces/slide-title'
import { heading, paragraph, spaced, type TextBlock, type TextStyle, textAt, titleSize } from '../pieces/text'
import { remarkOfHouse } from './chart-remark'

export const layoutChart: Layout<'chart'> = ({ title: name, subtitle, chart, takeaway, caption: note }, context) => {
  const { theme } = context
  const [title, usual] = underTitle(name, 22, context)
  // A card behind it begins where all others do.
  const free = subtitle || theme.backings?.chart ? usual : upToTitle(usual, title, context)
  const room = insideOutline(free, context)
  // Beside several series, a colour would say that a figure is of one of them.
  const stressOn = (accent: string, ground?: string) =>
    chart.series.length > 1 ? undefined : stressBeside(chart, theme, accent, ground)
  const { isLast = false, remark: own } = theme.chart ?? {}
  if (takeaway && own && !isUpright(room) && room.w >= 520) {
    const w = Math.round(room.w * limited(own.width, 0.27, 0.36))
    const chartW = room.w - w - (own.gap ?? 30)
    const caption = captionBlock(note, chartW, context)
    const box = { ...room, w: chartW, h: room.h - withGap(10, caption) }
    const words = remarkOfHouse(takeaway, chart, own, { ...box, x: rightOf(room) - w, w }, context)
    const drawn: Layer = { t: 'chart', ...box, chart }
    return { els: layers(title, drawn, caption.at(box.x, bottomOf(box) + 10), withStep(1, context, words)) }
  }
  if (takeaway && theme.panel && !isUpright(room) && room.w >= 520) {
    const w = Math.round(room.w * 0.3)
    const chartW = room.w - w - 24
    const caption = captionBlock(note, chartW, context)
    const h = room.h - withGap(10, caption)
    const [x, beside] = isLast ? [room.x + w + 24, room.x] : [room.x, room.x + chartW + 24]
    const remark = inPanel(takeaway, { ...room, x: beside, w, h }, title, stressOn, context)
    const drawn: Layer = { t: 'chart', ...room, x, w: chartW, h, chart }
    return { els: layers(title, drawn, caption.at(x, room.y + h + 10), withStep(1, context, remark)) }
  }
  // In narrow room, words beside the chart would break after each of them.
  const under = isUpright(room) || room.w < 520
  const w = takeaway && !under ? Math.round(room.w * (isLast ? 0.56 : 0.64)) : room.w
  const caption = captionBlock(note, w, context)
  const most = room.h - withGap(10, caption)
  const place = under ? { w: room.w - 18, h: 0.25 * most } : { w: room.w - w - 36, h: most }
  const words = wordsBeside(takeaway, place, stressOn(theme.accent), context)
  const h = under ? Math.min(most - withGap(28, words), 0.8 * w) : most
  const box = { ...room, x: isLast ? rightOf(room) - w : room.x, w, h }
  const els = layers(title, { t: 'chart', ...box, chart }, caption.at(box.x, bottomOf(box) + 10))
  if (!takeaway) return { els }

  const x = under ? room.x + 18 : isLast ? room.x + (theme.isOpen ? 0 : 18) : rightOf(box) + 36
  const y = under ? bottomOf(box) + withGap(10, caption) + 28 : topIn(box, words.h)
  const stroke = !theme.isOpen && bar({ x: x - 18, y: y + 4, w: 3, h: Math.max(10, words.h - 8) }, theme.accent)
  return { els: layers(els, withStep(1, context, stroke, textAt('Takeaway', words, x, y, theme.text))) }
}

function wordsBeside(
  takeaway: string | undefined,
  place: Size,
  stress: string | undefined,
  context: LayoutContext,
): TextBlock {
  const { theme, m } = context
  const paras = takeaway ? [paragraph(takeaway, stress)] : []
  const fitted = inFewLines(context, paras, place, { from: 22, to: 14 }, heading)
  // Chinese and Japanese may take a line more here, where there is room for it, and break between words.
  const whole = textAt('Takeaway', { ...fitted, h: place.h }, 0, 0, theme.text)
  if (!whole) return fitted
  breakBetweenWords(whole, theme, m)
  return m.text(whole.paras, fitted.w, { ...fitted, size: whole.size, line: whole.line })
}

/** On a company's template it stands in a box like its others, beside the middle of the chart. */
function inPanel(
  words: string,
  box: Box,
  title: SlideElement[],
  stressOn: (accent: string, ground?: string) => string | undefined,
  context: LayoutContext,
): Layer {
  const { theme } = context
  const ink = inkOn(0, theme)
  const inset = insetOf(theme, 16)
  const room = { w: box.w - inset - 16, h: box.h - 40 }
  // It is one more text of the house's, and no second title.
  const from = Math.min(titleSize(title), 24, Math.max(14, context.frame?.body?.size ?? 24))
  const stress = ink.accent === ink.text ? ink.text : stressOn(ink.accent, theme.panel?.fills[0])
  const block = inFewLines(context, [paragraph(words, stress)], room, { from, to: 12 })
  const h = Math.min(block.h, room.h)
  const y = topIn(box, h + 40)
  const text = textAt('Takeaway', { ...block, w: room.w, h, valign: 'middle' }, box.x + inset, y + 20, ink.text)
  return [panelAt({ ...box, y, h: h + 40 }, 0, theme, 12), text]
}

/** Beside a chart there is little room: a few smaller lines are better than many of one or two words. */
function inFewLines(
  context: LayoutContext,
  paras: TextPara[],
  room: Size,
  sizes: Sizes,
  style?: Partial<TextStyle>,
): TextBlock {
  const [block, areFew] = shrinkToFloor(
    { from: sizes.from, to: Math.max(sizes.to, 0.75 * sizes.from), step: 0.5 },
    size => context.m.text(paras, room.w, { ...style, ...spaced(size, 1.36) }),
    ({ h, line }) => h <= room.h && h < 5.5 * line,
  )
  return areFew ? block : fitText(context, paras, room, sizes, style)[0]
}
