import type { Size } from '../../../../shared/slides/elements'
import { stressBeside } from '../../charts/chart-colors'
import { breakBetweenWords } from '../../look/east-asian-lines'
import type { Layout, LayoutContext } from '../context'
import { bottomOf, isUpright, rightOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { insideOutline } from '../pieces/outlined'
import { bar, type Layer, layers, withStep } from '../pieces/shapes'
import { underTitle, upToTitle } from '../pieces/slide-title'
import { heading, paragraph, type TextBlock, textAt } from '../pieces/text'
import { inFewLines, remarkBeside } from './chart-remark'

export const layoutChart: Layout<'chart'> = ({ title: name, subtitle, chart, takeaway, caption: note }, context) => {
  const { theme, frame } = context
  const [title, usual] = underTitle(name, 22, context)
  // What is drawn over the words beside it leaves a chart its height.
  const ofChart = takeaway ? { ...usual, w: 0.7 * usual.w } : usual
  const free = subtitle ? usual : { ...upToTitle(ofChart, title, context), w: usual.w }
  const room = insideOutline(free, context)
  // In narrow room, words beside the chart would break after each of them.
  const under = isUpright(room) || room.w < 520
  if (takeaway && !under && frame) {
    // It is one more text of the company's, in a narrow column: the chart has the room.
    const w = Math.round(0.27 * room.w)
    const chartW = room.w - w - 30
    const caption = captionBlock(note, chartW, context)
    const box = { ...room, w: chartW, h: room.h - withGap(10, caption) }
    const words = remarkBeside(takeaway, chart, { ...box, x: rightOf(room) - w, w }, context)
    const drawn: Layer = { t: 'chart', ...box, chart }
    return {
      els: layers(
        title,
        drawn,
        caption.at(startOfNote(box.x, context), bottomOf(box) + 10),
        withStep(1, context, words),
      ),
    }
  }
  const w = takeaway && !under ? Math.round(room.w * 0.64) : room.w
  const caption = captionBlock(note, w, context)
  const height = room.h - withGap(10, caption)
  const place = under ? { w: room.w - 18, h: 0.25 * height } : { w: room.w - w - 36, h: height }
  // Beside several series in a company's colours, one would say that a figure is of one of them.
  const stress = frame && chart.series.length > 1 ? undefined : stressBeside(chart, theme)
  const beside = wordsBeside(takeaway, place, stress, context)
  const h = under ? Math.min(height - withGap(28, beside), 0.8 * w) : height
  const box = { ...room, w, h }
  const els = layers(title, { t: 'chart', ...box, chart }, caption.at(startOfNote(box.x, context), bottomOf(box) + 10))
  if (!takeaway) return { els }

  const x = under ? room.x + 18 : rightOf(box) + 36
  const y = under ? bottomOf(box) + withGap(10, caption) + 28 : topIn(box, beside.h)
  const stroke = !theme.isOpen && bar({ x: x - 18, y: y + 4, w: 3, h: Math.max(10, beside.h - 8) }, theme.accent)
  return { els: layers(els, withStep(1, context, stroke, textAt('Takeaway', beside, x, y, theme.text))) }
}

/** Nobody sees where a chart's box begins: what stands below it does where the words of the title do. */
function startOfNote(x: number, { frame }: LayoutContext): number {
  const title = frame?.title
  const further = (title?.x ?? x) - x
  return further > 0 && further < 12 ? x + further : x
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
