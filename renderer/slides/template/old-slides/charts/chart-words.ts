// How large a template's own charts are written, and how they say what they measure.
import type { Box } from '../../../../../shared/slides/elements'
import type { ChartWords } from '../../../../../shared/slides/house/chart-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { bottomOf, rightOf } from '../../../layouts/pieces/geometry'
import { colorChild } from '../../drawing/colors'
import type { PartContext } from '../../drawing/theme'
import { type DrawnShape, drawnShapes } from '../../forms/drawn-shapes'
import type { TemplateLayout } from '../../layouts'
import { attribute, child, descendants, rootOf, whole } from '../../nodes'
import { framesOn } from '../frames-on'

/** As on the first slide with a chart that has an axis, and the first that says over one what it measures. */
export function chartWordsOf(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): ChartWords | undefined {
  const found = slides.flatMap(slide => {
    const { context } = layoutOf(slide.layout)
    const charts = (slide.charts ?? []).flatMap(xml => rootOf(xml) ?? [])
    const written = charts.flatMap(chart => wordsIn(chart, context) ?? [])
    // Frames, and after them shapes, are looked up only once a chart has given its letters,
    // because a measure is worth nothing without words to attach it to.
    const frames = written.length > 0 ? framesOn(slide, 'chart', context) : []
    const shapes = frames.length > 0 ? drawnShapes({ slides: [slide] }, layoutOf).flat() : []
    const [measure] = frames.flatMap(frame => measureOver(frame, shapes) ?? [])
    // The line found over a frame goes to all the words of this slide and replaces a measure read
    // from a chart's title.
    return written.map(words => ({ ...words, ...(measure && { measure }) }))
  })
  const [first] = found
  // The measure may come from a later chart than the sizes do, if the first one says nothing about
  // it.
  const measure = found.find(one => one.measure)?.measure
  return first && { ...first, ...(measure && { measure }) }
}

function wordsIn(chart: Element, context: PartContext): ChartWords | undefined {
  // The order of the kinds lets a shown category axis go before a value axis.
  const axes = ['catAx', 'dateAx', 'valAx'].flatMap(kind => descendants(chart, kind))
  // An axis without a delete element counts as shown.
  const [shown] = axes.filter(axis => attribute(child(axis, 'delete'), 'val') !== '1')
  const usual = child(chart, 'txPr')
  const labels = lettersIn(shown && child(shown, 'txPr'), context) ?? lettersIn(usual, context)
  // A chart without a shown axis, such as a ring, tells nothing, even if it sets letters for the
  // whole chart.
  if (!shown || !labels) return undefined
  const numbers = descendants(chart, 'dLbls').flatMap(one => lettersIn(child(one, 'txPr'), context) ?? [])[0]
  const title = child(chart, 'chart', 'title')
  const measure = title && lettersIn(title, context)
  return {
    ...labels,
    ...(numbers && { numbers: numbers.size }),
    ...(measure && { measure: { bold: false, ...measure } }),
  }
}

/** The look that the first letters in there are given. */
function lettersIn(node: Element | undefined, context: PartContext) {
  // Letters of runs go before defaults. Size, colour and weight are all read from this one
  // element, so a colour that is set elsewhere is not picked up.
  const look = node && [...descendants(node, 'rPr'), ...descendants(node, 'defRPr')].find(one => attribute(one, 'sz'))
  const size = whole(look, 'sz')
  if (!look || !size) return undefined
  const color = colorChild(child(look, 'solidFill'), context.pal)?.c
  const bold = attribute(look, 'b')
  // A hundredth of a point is 127 EMU, and k scales EMU to slide units: 1400 * 127 / 12700 gives
  // 14. Weight is left out when unstated, which lets the title's default of not bold stand.
  return { size: size * 127 * context.k, ...(color && { color }), ...(bold && { bold: bold === '1' }) }
}

/** A short line of its own right above the chart, which begins where that does. */
function measureOver(chart: Box, shapes: DrawnShape[]): ChartWords['measure'] {
  // The lower edge must lie between 16 above and 12 below the chart's top: for a chart at 100, a
  // line ending at 98 passes. The left edges may differ by less than 20, and the line may pass the
  // chart's right edge by less than 40.
  const isOver = (one: Box) =>
    bottomOf(one) > chart.y - 16 &&
    one.y < chart.y &&
    bottomOf(one) < chart.y + 12 &&
    Math.abs(one.x - chart.x) < 20 &&
    rightOf(one) < rightOf(chart) + 40
  const text = shapes.find(one => one.words?.lines.length === 1 && one.words.size <= 20 && isOver(one))?.words
  return text && { size: text.size, color: text.color, bold: text.bold }
}
