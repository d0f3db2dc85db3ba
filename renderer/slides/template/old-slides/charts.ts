// A template's own charts say in which colours its people draw series, and what they do to the bars that step back.
import { chroma } from '../../../../shared/slides/colors'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { ChartColors } from '../../../../shared/slides/themes'
import { colorChild, type TemplatePalette } from '../drawing/colors'
import type { TemplateLayout } from '../layouts'
import { child, descendants, type Node, rootOf } from '../nodes'

export function chartColorsOf(
  { slides }: TemplateParts,
  layoutOf: (part: string) => TemplateLayout,
): ChartColors | undefined {
  const found = slides.flatMap(({ charts = [], layout }) => {
    const { pal } = layoutOf(layout).context
    return charts.flatMap(xml => {
      const root = rootOf(xml)
      return root ? colorsIn(root, pal) : []
    })
  })
  const colors = Object.assign({}, ...found.toReversed())
  return Object.keys(colors).length > 0 ? colors : undefined
}

function colorsIn(chart: Element, pal: TemplatePalette): ChartColors {
  const fillOf = (node: Node) => colorChild(child(node, 'spPr', 'solidFill'), pal)?.c
  const series = descendants(chart, 'ser')
  const fills = series.flatMap(one => fillOf(one) ?? [])
  const [usual, second] = fills
  if (fills.length > 1) {
    // Beside last year's grey, this year's colour is what counts.
    const isPair = fills.length === 2 && !!usual && !!second && chroma(usual) < 50 && chroma(second) > 80
    return { series: fills, ...(isPair && { quiet: usual, picked: second }) }
  }
  const ofPoints = series.flatMap(one => descendants(one, 'dPt').flatMap(point => fillOf(point) ?? []))
  const [picked] = ofPoints
  return usual && picked && ofPoints.length === 1 && picked !== usual ? { quiet: usual, picked } : {}
}
