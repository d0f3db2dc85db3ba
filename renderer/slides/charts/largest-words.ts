import type { ChartSpec } from '../../../shared/slides/deck'
import type { Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { type ChartLook, chartSvg } from './chart'
import { linePitch } from './chart-text'

/** By how much the words may be larger than usual, the best first. */
const zooms = [1.5, 1.4, 1.3, 1.2, 1.1]

/** A chart whose words can be read from the last row, as long as none of them gets lost that way. */
export function chartInLargestWords(
  chart: ChartSpec,
  theme: DeckTheme,
  size: Size,
  { zoom: least = 1, ...look }: ChartLook,
): string {
  const drawnAt = (zoom: number) => chartSvg(chart, theme, size, { ...look, zoom: least * zoom })
  const usual = drawnAt(1)
  // Words that just fit would nearly touch.
  const hasRoom = (zoom: number) =>
    size.h / (least * zoom) >= leastHeight(chart) && saysAllOf(usual, drawnAt(1.08 * zoom))
  const largest = zooms.find(hasRoom)
  return largest ? drawnAt(largest) : usual
}

/** Rows and the lines of a grid have to stay apart. */
function leastHeight({ type, labels, series, axis }: ChartSpec): number {
  if (type === 'hbar') return (axis ? 50 : 30) + 1.3 * linePitch * labels.length * Math.max(1, 0.7 * series.length)
  return 190
}

/** Words may stand in more lines, but none is cut or left out. */
function saysAllOf(usual: string, svg: string): boolean {
  const left = wordsIn(svg)
  return wordsIn(usual).every(word => {
    const place = left.indexOf(word)
    if (place >= 0) left.splice(place, 1)
    return place >= 0
  })
}

function wordsIn(svg: string): string[] {
  return [...svg.matchAll(/>([^<>]+)<\/text>/g)].flatMap(([, text = '']) => text.split(' '))
}
