import type { ChartSpec } from '../../../shared/slides/deck'
import type { DeckTheme } from '../../../shared/slides/themes'
import { sum } from '../layouts/pieces/geometry'
import { tag } from '../markup'
import { seriesColor } from './chart-colors'
import { chartText, chartTextWidth, fitWithEllipsis } from './chart-text'

/** The names of several series, line by line: in a narrow chart they need more than one. */
export type Legend = LegendEntry[][]

interface LegendEntry {
  name: string
  /** The place of its series. */
  index: number
  w: number
}

const apart = 16
const besideSwatch = 16
/** At the picture's edge: some programs set the words a little wider. */
const spare = 4
export const legendPitch = 18

export const lengthOf = (line: LegendEntry[]) => sum(line.map(({ w }) => w + apart)) - apart

export function legendOf({ series }: ChartSpec, theme: DeckTheme, width: number): Legend {
  const fonts = theme.body.css
  const lines: Legend = []
  for (const [index, { name: whole }] of series.length > 1 ? series.entries() : []) {
    const name = fitWithEllipsis(whole, width - besideSwatch, fonts)
    const entry = { name, index, w: besideSwatch + chartTextWidth(name, fonts) }
    const line = lines.at(-1)
    if (line && lengthOf([...line, entry]) <= width) line.push(entry)
    else lines.push([entry])
  }
  return lines
}

/** The legend stands at the top right. */
export function drawLegend(legend: Legend, chart: ChartSpec, theme: DeckTheme, width: number): string[] {
  return legend.flatMap((line, row) => {
    const top = row * legendPitch
    let next = Math.max(0, width - lengthOf(line) - spare)
    return line.flatMap(({ name, index, w }) => {
      const x = next
      next += w + apart
      const fill = seriesColor(chart, theme, index)
      const swatch = tag('rect', { x, y: top + 7, width: 10, height: 10, rx: 2.5, fill })
      return [swatch, chartText(name, x + besideSwatch, top + 16, { fill: theme.text })]
    })
  })
}
