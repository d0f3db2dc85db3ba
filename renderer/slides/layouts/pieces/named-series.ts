import { contrast } from '../../../../shared/slides/colors'
import type { LaidSlide } from '../../../../shared/slides/elements'
import { themeOn } from '../../../../shared/slides/own-ground'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { colorsOfSeries, highlighted, themeForLines } from '../../charts/chart-colors'

/**
 * What has one colour in a chart has it in the next one, too, also if that names it in another order or has bars for lines:
 * thin lines choose first. Only where another series is picked out, that one has the colour of what counts.
 */
export function inOneColorByName(slides: LaidSlide[], usual: DeckTheme): void {
  const known = new Map<string, string>()
  const charts = slides.flatMap(({ els, theme = usual }) =>
    els.flatMap(one => {
      if (one.t !== 'chart' || one.chart.series.length < 2) return []
      const { chart } = one
      const own = themeOn(one.ground, theme)
      const look = chart.type === 'line' ? themeForLines(own) : own
      const colors = colorsOfSeries(chart, look)
      const picked = highlighted(chart) === 'series' ? chart.highlight : undefined
      return { one, colors, picked, bg: look.bg, names: chart.series.map(({ name }) => name) }
    }),
  )
  const rankOf = ({ one, picked }: (typeof charts)[number]) => (picked ? 0 : 2) + (one.chart.type === 'line' ? 0 : 1)
  let main: string | undefined
  for (const { one, colors, picked, bg, names } of charts.toSorted((a, b) => rankOf(a) - rankOf(b))) {
    main ??= picked
    if (picked !== undefined && picked !== main) continue
    const given = names.flatMap(name => known.get(name) ?? [])
    if (given.length === names.length && given.every(color => contrast(color, bg) >= 1.5)) one.colors = given
    else for (const [i, name] of names.entries()) if (!known.has(name)) known.set(name, colors[i] ?? '')
  }
}
