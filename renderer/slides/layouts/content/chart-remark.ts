import { contrast } from '../../../../shared/slides/colors'
import type { ChartSpec } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import { type ChartRemark, wordsOn } from '../../../../shared/slides/themes'
import { stressBeside } from '../../charts/chart-colors'
import type { LayoutContext } from '../context'
import { fitText, shrinkToFloor } from '../pieces/fit'
import { bottomOf, limited } from '../pieces/geometry'
import { hung } from '../pieces/hung'
import { finished } from '../pieces/panels'
import { plateAt } from '../pieces/plates'
import { bar, type Layer, layers, movedDown } from '../pieces/shapes'
import { paragraph, plain, spaced, textAt } from '../pieces/text'
import { figureOfBar, mainFigure } from '../values/main-figure'

/** Its colour was the template's choice. */
export const mainFigureName = 'Main Figure'

/** Beside a chart, as a company's people write it there: often the figure that counts, large over a few words. */
export function remarkOfHouse(
  takeaway: string,
  chart: ChartSpec,
  look: ChartRemark,
  beside: Box,
  context: LayoutContext,
): Layer {
  const { box } = look
  const top = Math.min(look.top, 0.25) * beside.h
  const inset = box ? { x: Math.min(box.inset.x, 24), y: Math.min(box.inset.y, 24) } : { x: 0, y: 0 }
  const [x, y] = [beside.x + inset.x, beside.y + top + inset.y]
  const room = { x, y, w: beside.w - 2 * inset.x, h: beside.h - top - 2 * inset.y }
  const written = layers(wordsIn(room, takeaway, chart, look, context))
  const used = Math.max(...written.flatMap(one => (one.t === 'text' ? bottomOf(one) : []))) - y
  const isLevel = look.gap !== undefined
  const words = isLevel ? written.map(one => movedDown(one, Math.max(0, room.h - used) / 2)) : written
  const place = { ...beside, y: beside.y + top, h: isLevel ? beside.h - top : used + 2 * inset.y }
  const shadows = box?.shadows?.map(({ fill, x, y }) =>
    plateAt(box.plate, { ...place, x: place.x + x, y: place.y + y }, fill),
  )
  const board = box && finished(plateAt(box.plate, place, box.fill), context.theme)
  return [shadows, hung(board, place, box?.hangers, []), ...words]
}

function wordsIn(
  { x, y, w, h }: Box,
  takeaway: string,
  chart: ChartSpec,
  { words, rule, box, ...look }: ChartRemark,
  context: LayoutContext,
): Layer {
  const { theme, m } = context
  const ground = box?.fill ?? theme.bg
  const align = box?.isCentred ? 'c' : undefined
  const figure = look.figure && (mainFigure(takeaway, chart) ?? withFigureOfBar(takeaway, chart, context))
  const own = { font: words.font, bold: words.bold }
  const color = contrast(words.color, ground) >= 4 ? words.color : wordsOn(ground)
  if (!look.figure || !figure) {
    const stress = contrast(theme.accent, ground) >= 3 ? stressBeside(chart, theme, theme.accent, ground) : undefined
    const sizes = { from: limited(words.size, 16, 22), to: 12 }
    const [block] = fitText(context, [paragraph(takeaway, stress, { align })], { w, h }, sizes, own)
    return textAt('Takeaway', block, x, y, color)
  }
  const { color: ink, size, ...large } = look.figure
  const [number] = shrinkToFloor(
    { from: Math.min(size, 60), to: 20 },
    size => m.text(plain(figure.text, align), w, { ...large, ...spaced(size, 1.2) }),
    ({ paras, ...style }) => m.width(paras, style) <= 0.96 * w,
  )
  const [over, between] = rule ? (rule.isOver ? [14, 4] : [0, 16]) : [0, 6]
  const below = y + over + number.h + between
  const sizes = { from: limited(words.size, 14, 20), to: 12 }
  const [block] = fitText(context, plain(figure.rest, align), { w, h: y + h - below }, sizes, own)
  const line = rule && { x, w, h: Math.max(0.75, rule.width), y: rule.isOver ? y : below - between / 2 }
  return [
    line && bar(line, rule.color),
    textAt(mainFigureName, number, x, y + over, contrast(ink, ground) >= 2.2 ? ink : color),
    textAt('Takeaway', block, x, below, color),
  ]
}

/** A remark that names several figures, none of which counts most, stays as it is. */
function withFigureOfBar(takeaway: string, chart: ChartSpec, { languages }: LayoutContext) {
  const text = /\p{Nd}/u.test(takeaway) ? undefined : figureOfBar(chart, languages.main)
  return text === undefined ? undefined : { text, rest: takeaway.replaceAll('**', '') }
}
