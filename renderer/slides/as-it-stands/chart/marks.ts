/*
 * Turns the words and strokes of a chart into text and SVG attributes. `widthOf` measures with the
 * same fonts, size and weight with which `textAt` writes, so the room reckoned from it fits the
 * text.
 */
import { sansFont } from '../../../../shared/slides/fonts'
import { chartText, chartTextWidth, type Words } from '../../charts/chart-text'
import { withFaces } from '../../deck/template-theme'
import type { ChartWords, Stroke } from './read-chart'

const fontsOf = ({ face }: ChartWords) => withFaces(sansFont, { latin: face }).css

const weightOf = ({ bold }: ChartWords) => (bold ? 700 : 400)

export const widthOf = (text: string, words: ChartWords) =>
  chartTextWidth(text, fontsOf(words), words.size, weightOf(words))

/** `y`: of the middle of the line. */
export function textAt(text: string, x: number, y: number, words: ChartWords, anchor: Words['anchor'] = 'middle') {
  const { color: fill, size } = words
  // Text is placed by its baseline, which lies about 0.35 of the size under the middle: 7 lower at
  // size 20.
  return chartText(text, x, y + 0.35 * size, { fill, size, weight: weightOf(words), anchor, fonts: fontsOf(words) })
}

/**
 * Dashes are stored in line widths: 4 and 3 at a width of 2 become "8 6".
 */
export const pen = ({ color, opacity, width, dash }: Stroke) => ({
  stroke: color,
  'stroke-opacity': opacity,
  'stroke-width': width,
  'stroke-dasharray': dash?.map(length => length * width).join(' '),
})
