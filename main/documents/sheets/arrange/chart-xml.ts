/*
 * Writes the XML of one chart from a rule and the cells that it shows. `chartXml` settles title
 * and legend, then has the series written and, except for a pie, two axes. What differs from type
 * to type stands in the table `kinds`; `seriesXml` puts its pieces around the references and
 * copies that `ChartCells` gives. Nothing is kept between calls. The parts are joined as text in
 * the order in which they are written here, so moving one changes the file.
 */
import { el, escapeXml, namespaces, schemas, wrap } from '../../../../shared/office/write-xml'
import type { ChartRule, ChartType } from '../rules'
import type { ChartCells } from './chart-cells'

export const chartNamespace = `${schemas}/drawingml/2006/chart`

const colors = ['4472C4', 'ED7D31', 'A5A5A5', 'FFC000', '5B9BD5', '70AD47']
/**
 * Starts again after the last colour: with six of them, series 6, counted from 0, looks like
 * series 0.
 */
const colorOf = (i: number) => colors[i % colors.length] ?? ''
const solid = (color: string) => wrap('a:solidFill', el('a:srgbClr', { val: color }))
const filled = (color: string) => wrap('c:spPr', solid(color))

/** What the file says of one type of chart. The order of all its elements is fixed. */
interface Kind {
  element: string
  beforeSeries: string
  afterSeries: string
  /** `length`: how many values it has. */
  lookOfSeries(color: string, length: number): string
  /**
   * Stands after the values. Bars, areas and pies have nothing to say there.
   */
  endOfSeries?: string
}

/**
 * The plot names its axes by these ids. `axesXml` gives the same 1 and 2, so both places must
 * change together.
 */
const axisIds = '<c:axId val="1"/><c:axId val="2"/>'
const oneColor = '<c:varyColors val="0"/>'
const straight = '<c:smooth val="0"/>'

const bars = (way: string): Kind => ({
  element: 'c:barChart',
  beforeSeries: `<c:barDir val="${way}"/><c:grouping val="clustered"/>${oneColor}`,
  afterSeries: `<c:gapWidth val="80"/>${axisIds}`,
  // Bars below zero keep the colour of their series.
  lookOfSeries: color => `${filled(color)}<c:invertIfNegative val="0"/>`,
})

const kinds: Record<ChartType, Kind> = {
  column: bars('col'),
  bar: bars('bar'),
  line: {
    element: 'c:lineChart',
    beforeSeries: `<c:grouping val="standard"/>${oneColor}`,
    afterSeries: `<c:marker val="1"/>${axisIds}`,
    // Widths of lines are in EMU, 12700 to a point: 28575 makes 2.25 points.
    lookOfSeries: color =>
      `${wrap('c:spPr', el('a:ln', { w: 28_575 }, solid(color)))}<c:marker><c:symbol val="none"/></c:marker>`,
    endOfSeries: straight,
  },
  area: {
    element: 'c:areaChart',
    beforeSeries: `<c:grouping val="standard"/>${oneColor}`,
    afterSeries: axisIds,
    lookOfSeries: filled,
  },
  scatter: {
    element: 'c:scatterChart',
    beforeSeries: `<c:scatterStyle val="lineMarker"/>${oneColor}`,
    afterSeries: axisIds,
    // The style `lineMarker` joins the points, so the line gets no fill and the circles alone
    // carry the colour.
    lookOfSeries: color =>
      `<c:spPr><a:ln w="19050"><a:noFill/></a:ln></c:spPr><c:marker><c:symbol val="circle"/><c:size val="7"/>${filled(color)}</c:marker>`,
    endOfSeries: straight,
  },
  pie: {
    element: 'c:pieChart',
    beforeSeries: '<c:varyColors val="1"/>',
    afterSeries: '<c:firstSliceAng val="0"/>',
    // Here the slices differ in colour, not the series, so the colour handed in is ignored. Of 40
    // values, the first 30 get a colour from the list; `varyColors` leaves the others to the
    // program.
    lookOfSeries: (_, length) =>
      `${slices(Math.min(30, length))}<c:dLbls><c:showLegendKey val="0"/><c:showVal val="0"/><c:showCatName val="0"/><c:showSerName val="0"/><c:showPercent val="1"/><c:showBubbleSize val="0"/></c:dLbls>`,
  },
}

const slices = (count: number) =>
  Array.from({ length: count }, (_, i) =>
    wrap('c:dPt', el('c:idx', { val: i }), el('c:bubble3D', { val: 0 }), filled(colorOf(i))),
  ).join('')

export function chartXml(rule: ChartRule, cells: ChartCells): string {
  const { type } = rule
  const [first = 0, ...others] = cells.series
  const isOne = others.length === 0
  // An empty title in the rule counts as none, hence `||`. A single series then lends its head;
  // with several, the legend names them instead.
  const title = rule.title || (isOne && cells.hasHead ? cells.titleOf(first) : '')
  const hasLegend = type === 'pie' || !isOne
  return el(
    'c:chartSpace',
    { 'xmlns:c': chartNamespace, 'xmlns:a': namespaces.a, 'xmlns:r': namespaces.r },
    '<c:roundedCorners val="0"/>',
    wrap(
      'c:chart',
      title && titleXml(title),
      el('c:autoTitleDeleted', { val: title ? 0 : 1 }),
      wrap('c:plotArea', '<c:layout/>', seriesXml(rule, cells), type !== 'pie' && axesXml(type, cells)),
      hasLegend && '<c:legend><c:legendPos val="b"/><c:overlay val="0"/></c:legend>',
      '<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/>',
    ),
    filled('FFFFFF'), // else LibreOffice prints the lines of the cells behind it
  )
}

function titleXml(title: string): string {
  const text = wrap(
    'c:rich',
    '<a:bodyPr/><a:p><a:pPr><a:defRPr sz="1400" b="0"/></a:pPr>',
    wrap('a:r', '<a:rPr sz="1400" b="0"/>', wrap('a:t', escapeXml(title))),
    '</a:p>',
  )
  return wrap('c:title', wrap('c:tx', text), '<c:overlay val="0"/>')
}

function seriesXml({ type }: ChartRule, cells: ChartCells): string {
  const { element, beforeSeries, afterSeries, lookOfSeries, endOfSeries } = kinds[type]
  // A scatter chart measures along both axes, so the format has other elements for its two sets of
  // values.
  const [names, values] = type === 'scatter' ? ['c:xVal', 'c:yVal'] : ['c:cat', 'c:val']
  // A pie draws one series: given the columns B and C, it shows B.
  const series = (type === 'pie' ? cells.series.slice(0, 1) : cells.series).map((column, i) =>
    wrap(
      'c:ser',
      el('c:idx', { val: i }) + el('c:order', { val: i }),
      cells.hasHead && wrap('c:tx', cells.headXml(column)),
      lookOfSeries(colorOf(i), cells.length),
      cells.hasNames && wrap(names, cells.namesXml()),
      wrap(values, cells.valuesXml(column)),
      endOfSeries,
    ),
  )
  return wrap(element, beforeSeries, ...series, afterSeries)
}

const grid =
  '<c:majorGridlines><c:spPr><a:ln w="9525"><a:solidFill><a:srgbClr val="D9D9D9"/></a:solidFill></a:ln></c:spPr></c:majorGridlines>'

/** The first has the names, or the numbers across. Bars lie: their names stand at the left, the first one on top. */
function axesXml(type: ChartType, { format, formatOfNames, isAboveZero }: ChartCells): string {
  const isLying = type === 'bar'
  const names = { way: isLying ? 'maxMin' : 'minMax', place: isLying ? 'l' : 'b', crosses: 'autoZero' }
  // With the names running downwards, `autoZero` would put the numbers at the top. Crossing at
  // `max`, the far end of the names, brings them back to the bottom.
  const values = { way: 'minMax', place: isLying ? 'b' : 'l', crosses: isLying ? 'max' : 'autoZero' }
  // Undefined leaves the start to the program, as for lines and points, or when a value is below
  // zero.
  const min = /column|bar|area/.test(type) && isAboveZero ? 0 : undefined // a bar twice as long means twice as much
  return (
    wrap(type === 'scatter' ? 'c:valAx' : 'c:catAx', axisXml({ id: 1, other: 2, ...names, format: formatOfNames })) +
    wrap('c:valAx', axisXml({ id: 2, other: 1, ...values, lines: grid, format, min }))
  )
}

interface Axis {
  id: number
  /** The one that it crosses. */
  other: number
  way: string
  place: string
  crosses: string
  lines?: string
  format?: string | undefined
  min?: number | undefined
}

/**
 * `orientation` has to come before `min`. Labels at `low` stay at the edge of the plot even where
 * negative values move the crossing inwards. Without a format, the axis follows that of the cells.
 */
const axisXml = ({ id, other, way, place, crosses, lines = '', format, min }: Axis) =>
  [
    el('c:axId', { val: id }),
    wrap('c:scaling', el('c:orientation', { val: way }), min !== undefined && el('c:min', { val: min })),
    `<c:delete val="0"/><c:axPos val="${place}"/>${lines}`,
    el('c:numFmt', { formatCode: format ?? 'General', sourceLinked: format ? 0 : 1 }),
    '<c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="low"/>',
    `<c:crossAx val="${other}"/><c:crosses val="${crosses}"/>`,
  ].join('')
