import { sansFont } from '../../../../shared/slides/fonts'
import { escapeHtml } from '../../../content/texts/escape-html'
import { chartTextWidth } from '../../charts/chart-text'
import { withFaces } from '../../deck/template-theme'
import { tag } from '../../markup'
import type { ChartWords, Stroke } from './read-chart'

const fontsOf = ({ face }: ChartWords) => withFaces(sansFont, { latin: face }).css

export const widthOf = (text: string, words: ChartWords) =>
  chartTextWidth(text, fontsOf(words), words.size, words.bold ? 700 : 400)

/** `y`: of the middle of the line. */
export function textAt(
  text: string,
  x: number,
  y: number,
  words: ChartWords,
  anchor: 'start' | 'middle' | 'end' = 'middle',
): string {
  const look = { fill: words.color, 'font-size': words.size, 'font-family': fontsOf(words) }
  const place = { x, y: y + 0.35 * words.size, 'text-anchor': anchor, 'font-weight': words.bold ? 700 : 400 }
  return tag('text', { ...look, ...place }, escapeHtml(text))
}

export const pen = ({ color, width, dash }: Stroke) => ({
  stroke: color,
  'stroke-width': width,
  'stroke-dasharray': dash && `${3 * width} ${2 * width}`,
})
