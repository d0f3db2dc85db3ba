import type { Step } from '../../../../shared/slides/deck'
import type { Box, TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout, LayoutContext } from '../context'
import { fill, holdWords, squeeze } from '../pieces/fit'
import {
  boxHeight,
  columnsIn,
  contentTop,
  isUpright,
  limited,
  perRowIn,
  tallest,
  textColumns,
  withGap,
} from '../pieces/geometry'
import { inLongLines, leastBeside } from '../pieces/long-lines'
import { insetOf, panelAt } from '../pieces/panels'
import { noteUnder } from '../pieces/remark'
import { arrow, type Layer, layers, rect, withStep } from '../pieces/shapes'
import { underTitle, upToTitle } from '../pieces/slide-title'
import { given, heading, paragraph, spaced, subheadColor, textAt, titleSize } from '../pieces/text'
import { areSmall, inBestRows, inPlainBoxes, isLow, withoutHole } from './boxed-steps'
import { nameSize, usualSize } from './open-columns'
import { partsAsPoints, standsOpen } from './parts-as-points'
import { type Drawn, rowGap, wayDown } from './step-shapes'
import { inPanelsBelow } from './steps-below'

const pad = 14

/** Of an arrow among words. */
const longArrow = 28

export const layoutPipeline: Layout<'pipeline'> = (slide, context) => {
  const { m, theme } = context
  const [title, whole] = underTitle(slide.title, 30, context)
  const caption = noteUnder(slide.caption, whole.w, context, 'c')
  const room = { ...whole, h: whole.h - withGap(14, caption) }
  const { steps } = slide
  const largest = titleSize(title)
  if (standsOpen(context) && !isUpright(room)) {
    const [words, end, size] = inPanels(steps, steps.length, room, largest, context)
    const areLarge = steps.length < 5 && !areSmall(size, context)
    const framed = areLarge && !isLow(end, room) ? undefined : inPlainBoxes(steps, room, title, context)
    const open: Drawn | undefined = areLarge ? [words, end] : undefined
    const [boxes, bottom] = (framed && framed[1] > (open?.[1] ?? 0) ? framed : open) ?? []
    if (bottom !== undefined) return { els: layers(title, boxes, caption.at(room.x, bottom + 20)) }
    const labels = steps.map(({ label }) => withoutNumber(label))
    // "1. 3 days ahead" would be 1.3 days.
    const isCounted = !labels.some(label => /^\p{Nd}/u.test(label))
    const parts = steps.map(({ text }, i) => ({ head: `${isCounted ? `${i + 1}. ` : ''}${labels[i]}`, text }))
    return partsAsPoints({ title: slide.title, kicker: slide.caption }, parts, context)
  }
  const inHouse =
    context.frame && !isUpright(room)
      ? inBestRows(
          steps.length,
          room,
          upToTitle(room, title, context),
          (perRow, room) =>
            withoutHole(steps, perRow, inPanels(steps, perRow, room, largest, context), () =>
              inPanelsBelow(steps, room, context),
            ),
          !theme.isOpen,
          context,
        )
      : undefined
  if (inHouse) {
    const [boxes, bottom] = inHouse
    return { els: layers(title, boxes, caption.at(room.x, bottom + 20)) }
  }
  const down = isUpright(room) && steps.length <= 6
  const longest = steps.length <= 5 || textColumns(room) > 1 ? 8 : Math.ceil(steps.length / 2)
  const perRow = down ? 1 : Math.min(perRowIn(room, steps.length, 110, 34), longest)
  const rows = Math.ceil(steps.length / perRow)
  const { w, left } = columnsIn(room, perRow, 34)
  const between = rows > 2 && !down ? 22 : rowGap
  const isLast = (i: number) => i === steps.length - 1
  const heightWith = (boxH: number) => boxH * rows + (rows - 1) * between
  const paras = steps.map((step, i) => stepParas(step, isLast(i) ? theme.onAccent : theme.accent))
  const blocksIn = (size: number) => paras.map(words => m.text(words, w - 2 * pad, spaced(size, 1.4)))
  // The boxes fill a template's page anyway, so their words may as well be read from the last row.
  const from = [18, 17, 16].find(size => context.frame && holdWords(blocksIn(size), m)) ?? 15
  const [blocks] = fill({
    sizes: { from, to: 11, step: 0.5 },
    title,
    measure: blocksIn,
    heightOf: measured => heightWith(tallest(measured) + 2 * pad),
    most: room.h,
    suits: measured => holdWords(measured, m) && measured.every(({ h, line }) => h < 3.5 * line),
  })

  const most = (room.h - (rows - 1) * between) / rows
  const least = down ? 76 : limited((0.84 * room.h - (rows - 1) * between) / Math.max(2, rows), 76, w)
  const h = Math.max(Math.min(least, most), tallest(blocks) + 2 * pad)
  const top = contentTop(room, heightWith(h), context)
  const boxes = blocks.map((block, i) => {
    const box = { x: left(i % perRow), y: top + Math.floor(i / perRow) * (h + between), w, h }
    const middle = box.y + h / 2
    return withStep(
      i + 1,
      context,
      i % perRow > 0 && arrow([box.x - 28, middle], [box.x - 6, middle], theme.accent, 2),
      down && i > 0 && arrow([box.x + w / 2, box.y - 36], [box.x + w / 2, box.y - 8], theme.accent, 2),
      isLast(i)
        ? rect(box, theme.accent, { radius: 12 })
        : rect(box, theme.surface, { radius: 12, stroke: theme.line, strokeW: 1 }),
      textAt(
        'Step',
        { ...block, valign: 'middle' },
        box.x + pad,
        middle - block.h / 2,
        isLast(i) ? theme.onAccent : theme.text,
      ),
    )
  })
  return { els: layers(title, boxes, caption.at(room.x, top + heightWith(h) + 14)) }
}

/** Which many a model writes itself. */
const withoutNumber = (label: string) => label.replace(/^\s*\d{1,2}\s*[.):、．]\s*/, '')

/** As a company's people draw steps: what each is called stands on one line with the others, its text below. */
function inPanels(
  steps: Step[],
  perRow: number,
  room: Box,
  largest: number,
  context: LayoutContext,
): [boxes: Layer, bottom: number, size: number] {
  const { m, theme } = context
  // Words need more air around the arrow than boxes.
  const [gap, air] = theme.isOpen ? [28, 14] : [34, 6]
  const { w, left } = columnsIn(room, perRow, gap)
  const rows = Math.ceil(steps.length / perRow)
  const most = (room.h - (rows - 1) * rowGap) / rows
  const inset = insetOf(theme, 16)
  const inner = w - inset - (theme.isOpen ? 0 : 12)
  // There, the arrow stands at the end of its line.
  const nameW = theme.isOpen ? inner - longArrow : inner
  const measure = (size: number) => {
    const heads = steps.map(({ label }) => m.words(label, nameW, { ...heading, ...spaced(size, 1.3) }))
    const texts = steps.map(({ text }) => m.words(text, inner, spaced(Math.max(11, size - 2), 1.4)))
    const headH = tallest(heads)
    return { heads, texts, headH, needed: 20 + headH + withGap(8, { h: tallest(texts) }) + 20 }
  }
  type Measured = ReturnType<typeof measure>
  const fits = (tried: Measured) => tried.needed <= most && holdWords([...tried.heads, ...tried.texts], m)
  const isInLine = ({ heads }: Measured) => heads.every(({ h, line }) => h < 1.9 * line)
  const from = Math.min(limited(largest, 20, 24), nameSize(context))
  // Names of one line each are worth a little of their size.
  const to = Math.min(from, leastBeside(usualSize(context)) + 2)
  const [inLine, isFound] = inLongLines(
    { from, to },
    measure,
    one => one.texts,
    one => fits(one) && isInLine(one),
    m,
  )
  const [usual] = squeeze({ from, to: 11, step: 0.5 }, measure, fits)
  const { heads, texts, headH, needed } = isFound ? inLine : usual
  const h = theme.isOpen ? needed : boxHeight(needed, most)
  const whole = rows * h + (rows - 1) * rowGap
  const first = contentTop(room, whole, context)
  const boxes = heads.map((head, i) => {
    const [x, text] = [left(i % perRow), texts[i]]
    const top = first + Math.floor(i / perRow) * (h + rowGap)
    const start = top + (h - needed) / 2 + 20
    const middle = theme.isOpen ? start + head.line / 2 : top + h / 2
    return withStep(
      i + 1,
      context,
      i % perRow > 0
        ? arrow([x - air - (theme.isOpen ? longArrow : gap - 2 * air), middle], [x - air, middle], theme.accent, 2)
        : i > 0 && wayDown([left(perRow - 1) + w / 2, top - rowGap], [x + w / 2, top], theme.accent, 2),
      panelAt({ x, y: top, w, h }, theme, 12),
      textAt('Step', head, x + inset, start, theme.isOpen ? subheadColor(theme) : theme.accent),
      text && textAt('Text', text, x + inset, start + 8 + headH, theme.text),
    )
  })
  return [boxes, first + whole, heads[0]?.size ?? 0]
}

function stepParas({ label, text }: Step, stress: string): TextPara[] {
  return [
    { runs: stressRuns(label, undefined, { bold: true }), align: 'c' },
    ...given(text).map(words => paragraph(words, stress, { align: 'c', before: 6 })),
  ]
}
