// A template's own charts say in which colours its people draw series, and what they do to the bars that step back.
import { chroma, contrast, hueDistance, luminance } from '../../../../shared/slides/colors'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { ChartColors } from '../../../../shared/slides/themes'
import { colorChild, type TemplatePalette } from '../drawing/colors'
import type { TemplateLayout } from '../layouts'
import { attribute, child, descendants, type Node, rootOf } from '../nodes'

/**
 * Each readable chart yields a partial answer, and these are merged key by key, so the pair of one
 * chart may stand beside the series of another. Undefined means that the charts told nothing.
 */
export function chartColorsOf(
  { slides }: TemplateParts,
  layoutOf: (part: string) => TemplateLayout,
  layouts: TemplateLayout[],
): ChartColors | undefined {
  // Without slides only the palette of the first layout can speak; quiet stays undefined if there
  // is no layout or no fitting accent.
  if (slides.length === 0) return { isNew: true, quiet: layouts[0] && paleGreyIn(layouts[0].context.pal) }
  const found = slides.flatMap(({ charts = [], layout }) => {
    const { pal } = layoutOf(layout).context
    return charts.flatMap(xml => {
      const root = rootOf(xml)
      return root ? { ...colorsIn(root, pal), ...(hasNamesBelow(root) && { hasNamesBelow: true }) } : []
    })
  })
  // Later arguments win in Object.assign, so the list is reversed to let the earliest chart decide
  // each key.
  const colors = Object.assign({}, ...found.toReversed())
  return Object.keys(colors).length > 0 ? colors : undefined
}

/** A house that has one among its colours keeps it for what steps back. */
function paleGreyIn({ scheme }: TemplatePalette): string | undefined {
  const accents = [1, 2, 3, 4, 5, 6].flatMap(n => scheme[`accent${n}`] ?? [])
  // The lower bound drops tones that hardly differ from white, the upper one greys too dark to
  // recede.
  return accents.find(
    color => chroma(color) <= 15 && contrast(color, '#FFFFFF') >= 1.35 && contrast(color, '#FFFFFF') < 2,
  )
}

function hasNamesBelow(chart: Element): boolean {
  const [place] = descendants(chart, 'legendPos')
  return attribute(place, 'val') === 'b' && descendants(chart, 'ser').length > 1
}

function colorsIn(chart: Element, pal: TemplatePalette): ChartColors {
  const fillOf = (node: Node) => colorChild(child(node, 'spPr', 'solidFill'), pal)?.c
  const series = descendants(chart, 'ser')
  const fills = series.flatMap(one => fillOf(one) ?? [])
  // Two or more filled series settle it here, and the colours of single points are then not looked
  // at.
  if (fills.length > 1) return { series: fills, ...pairIn(fills) }
  const [usual] = fills
  const ofPoints = series.flatMap(one => descendants(one, 'dPt').flatMap(point => fillOf(point) ?? []))
  const timesOf = (color: string) => ofPoints.filter(other => other === color).length
  const singles = [...new Set(ofPoints)].filter(color => timesOf(color) === 1)
  const others = [...new Set(ofPoints.filter(color => !singles.includes(color)))]
  // Of the points 3E6470, 3E6470 and C6F135, the last occurs once and is picked, while the
  // repeated one is quiet. If no colour repeats, the fill of the series is quiet, as with 404040
  // and one point in F08300.
  const [quiet = usual, ...more] = others
  const [picked] = singles
  const isOne = singles.length === 1 && more.length === 0
  return isOne && quiet && picked && picked !== quiet ? { quiet, picked } : {}
}

/** Beside last year's grey, this year's colour is what counts, and beside a pale tone the full one. */
function pairIn([first, second, ...others]: string[]): Pick<ChartColors, 'quiet' | 'picked'> | undefined {
  if (!first || !second || others.length > 0) return undefined
  // Order matters here, as only the first of the two can be the grey one. The checks after this go
  // by luminance instead.
  if (chroma(first) < 50 && chroma(second) > 80) return { quiet: first, picked: second }
  const [full, pale] = luminance(first) < luminance(second) ? [first, second] : [second, first]
  const isTone = hueDistance(full, pale) < 0.08 && luminance(pale) > luminance(full) + 0.15
  const isFaint = luminance(pale) > 0.5 && chroma(pale) < 60 && chroma(full) > 80
  return isTone || isFaint ? { quiet: pale, picked: full } : undefined
}
