/*
 * Reads from the charts on a template's slides how wide the gaps between bars are, how thick axis
 * and series lines are, and whether lines go without markers. Each chart is parsed with the
 * context of its slide's layout and gives a partial answer, and the answers are then merged key by
 * key.
 */
import type { ChartForms } from '../../../../../shared/slides/house/chart-look'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { limited } from '../../../layouts/pieces/geometry'
import { readLine } from '../../drawing/paint'
import type { TemplateLayout } from '../../layouts'
import { attribute, child, children, descendants, rootOf, whole } from '../../nodes'

/** As in the first of its own charts that has bars, and the first that has lines. */
export function chartFormsOf(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): ChartForms {
  const charts = slides.flatMap(({ charts = [], layout }) =>
    charts.flatMap(xml => {
      const root = rootOf(xml)
      return root ? { root, context: layoutOf(layout).context } : []
    }),
  )
  const found = charts.map(({ root, context }): ChartForms => {
    const [[bars], [lines]] = [descendants(root, 'barChart'), descendants(root, 'lineChart')]
    const gap = whole(child(bars, 'gapWidth'), 'val')
    // The category axis counts only in a chart with bars, so that of a pure line chart is ignored.
    const axis = bars && readLine(child(descendants(root, 'catAx')[0], 'spPr'), undefined, context)
    const [series] = children(lines, 'ser')
    const line = readLine(child(series, 'spPr'), undefined, context)
    // The gap is a percentage of the bar's width, so 40 becomes 0.4. Keys without a value are left
    // out, since an undefined one would hide that of a later chart in the merge.
    return {
      ...(gap !== undefined && { gap: limited(gap / 100, 0.25, 1.2) }),
      ...(axis && { axis: { width: limited(axis.w, 0.75, 2), color: axis.col.c } }),
      ...(line && { line: limited(line.w, 2, 3.5) }),
      ...(attribute(child(series, 'marker', 'symbol'), 'val') === 'none' && { isBare: true }),
    }
  })
  return Object.assign({}, ...found.toReversed())
}
