/*
 * Reads the contents that go into slides, columns and canvas elements: tables, charts, figures,
 * drawings and words, each accepted in several written forms. A column tries its points first,
 * then captioned content, then cards, then plain words, and captioned content in turn calls the
 * table, figure and chart readers. Null mostly means "nothing of this sort here", which lets the
 * caller try the next form. Faults go to the Place, often with a usable result still returned.
 */
import { fieldsOf, isRecord } from '../../../shared/basics/values'
import {
  type BulletItem,
  type ChartSpec,
  type ColumnContent,
  type DrawingKind,
  drawingKinds,
  type FigureContent,
  type TableSpec,
} from '../../../shared/slides/deck'
import { checkHtmlMedia } from './deck-media'
import {
  bulletList,
  cardLine,
  codeText,
  compact,
  entryText,
  type Fields,
  integerIn,
  letterSize,
  linesOf,
  listOf,
  numberOf,
  present,
  textField,
  textList,
  textOf,
  vocabulary,
} from './fields'
import type { Place } from './place'

/** From a record, from a list whose first entry is the header, or from a Markdown table. It may have no rows. */
export function normalizeTable(value: unknown, place: Place): TableSpec {
  // A Markdown table arrives as lines: "| a | b |" becomes the header, "|---|---|" is dropped
  // below as a rule, and "| 1 | 2 |" is left as the only row.
  const table = tableIn(typeof value === 'string' ? linesOf(value) : value)
  const written = listOf(present(table, 'rows', 'data')).filter(row => typeof row !== 'string' || !isPipeRule(row))
  // Without a header, the keys of the first record serve as column names.
  const heads = present(table, 'header', 'headers', 'columns') ?? Object.keys(fieldsOf(written[0]))
  // Empty names stay, as over a column of row names: without them every other name would stand over the wrong column.
  const names = listOf(heads).map(name => entryText(name, 120))
  const lists = place.first(written, 24).map(row => cellsOf(row, names))
  // The widest of header and rows sets the column count, so a short header does not cut off cells.
  // Shorter rows are not filled up.
  const [widest = []] = [names, ...lists].toSorted((one, other) => other.length - one.length)
  const columns = place.first(widest, 14).length
  const header = names.slice(0, columns)
  const rows = lists.map(cells => cells.slice(0, columns).map(cell => textField(cell, 300)))
  // `highlight` counts the body rows from 0, without the header: with three rows, 2 is the last.
  return compact({
    header: header.some(Boolean) ? header : undefined,
    rows,
    highlight: integerIn(table.highlight, 0, rows.length - 1),
    size: letterSize(table),
  })
}

function tableIn(lines: unknown): Fields {
  if (!Array.isArray(lines)) return fieldsOf(lines)
  // Records name their cells themselves.
  return isRecord(lines[0]) ? { rows: lines } : { header: cellsOf(lines[0], []), rows: lines.slice(1) }
}

function cellsOf(row: unknown, header: string[]): unknown[] {
  // Cells of a record follow the header if it shares at least one name with it, which leaves a gap
  // for each missing field; otherwise its values are taken in their own order.
  if (Array.isArray(row)) return row
  // Its own names may be others than those of the header.
  if (isRecord(row)) return header.some(name => name in row) ? header.map(name => row[name]) : Object.values(row)
  return typeof row === 'string' && row.includes('|') ? pipeRow(row) : [row]
}

function pipeRow(line: string): string[] {
  // One outer pipe is stripped at each end so that no empty cells arise there; empty cells inside
  // stay and keep the columns in line.
  return line
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|')
}

/** A single dash in a cell stands for nothing, unless a colon says how the column is aligned. */
function isPipeRule(line: string): boolean {
  return pipeRow(line).every(cell => /^(?:-{2,}|:-+:?|-+:)$/.test(cell.trim()))
}

const chartTypeOf = vocabulary<ChartSpec['type']>({
  bar: 'bar bars column columns',
  line: 'line',
  hbar: 'hbar horizontal barh',
})

/**
 * Labels and values are cut at the same number, so a long chart with 50 of each still compares as
 * 40 against 40.
 */
const mostLabels = 40

export function normalizeChart(written: unknown, place: Place): ChartSpec | null {
  // Chart.js, which models know best, has labels and values one level down.
  const chart = isRecord(written) && isRecord(written.data) ? { ...written, ...written.data } : written
  if (!isRecord(chart)) return place.fault('chart is missing ({type, labels, series})')
  const labels = place.first(textList(present(chart, 'labels', 'categories', 'x'), Infinity, 60), mostLabels)
  const series = place.first(seriesOf(chart), 6)
  if (labels.length === 0 || series.length === 0) return place.fault('a chart needs labels and series [{name, values}]')
  // These faults do not stop the reading: the chart is returned with its values as they are, NaN
  // included.
  for (const { name, values } of series) {
    if (values.some(Number.isNaN)) place.fault(`the values of "${name}" must be numbers`)
    if (values.length !== labels.length)
      place.fault(`"${name}" has ${values.length} values for ${labels.length} labels`)
  }
  // The slide's layout may stand there, too.
  const asked = textField(chart.type, 30).replace(/ ?(chart|graph|plot)$/i, '')
  const type = chartTypeOf(asked)
  // An unknown type is only a note, as bars can still show the data.
  if (asked && !type) place.note(`there are no charts of type "${asked}", so it has bars`)
  return compact({
    type: type ?? 'bar',
    labels,
    series,
    unit: textField(chart.unit, 30),
    axis: textOf(chart, 60, 'axis', 'ylabel', 'yLabel', 'yAxis', 'y_axis', 'axisLabel'),
    highlight: textField(chart.highlight, 60),
  })
}

function seriesOf(chart: Fields): ChartSpec['series'] {
  // The first of the two that is a list is taken; failing both, `values` on the chart itself makes
  // a single series.
  const lists = [chart.series, chart.datasets].find(Array.isArray)
  const written = lists ?? [{ name: chart.name || 'value', values: chart.values }]
  return written
    .map(fieldsOf)
    .flatMap(({ name, label, values, data }) => {
      // Entries without a list of numbers drop out before naming, so in a group the unnamed ones
      // are numbered by their place among those left, as S1, S2; a lone one stays nameless.
      const numbers = [values, data].find(Array.isArray)
      return numbers ? [{ name: name ?? label, numbers }] : []
    })
    .map(({ name, numbers }, i, { length }) => ({
      name: textField(name, 60) || (length > 1 ? `S${i + 1}` : ''),
      values: numbers.slice(0, mostLabels).map(numberOf),
    }))
}

export function normalizeFigureContent(figure: Fields, place: Place): FigureContent | null {
  const image = place.picture(present(figure, 'image', 'picture', 'photo'))
  if (image !== undefined) return { image }
  const video = place.video(figure.video)
  if (video !== undefined) return { video }
  const kind = drawingKindIn(figure)
  // Null without a fault: the caller may still find other content.
  if (!kind) return null
  const code = codeText(figure[kind])
  return checkedDrawing(kind, kind === 'mermaid' ? code.trim() : code, place)
}

export function drawingKindIn(fields: Fields): DrawingKind | undefined {
  return drawingKinds.find(kind => codeText(fields[kind]).trim())
}

export function checkedDrawing(kind: DrawingKind, code: string, place: Place): FigureContent {
  // The drawing is returned even when it has a fault, so the report is the only sign of it.
  const fault = drawingFault(kind, code)
  if (fault) place.fault(fault)
  if (kind === 'html') checkHtmlMedia(code, place)
  return { [kind]: code }
}

/** What is wrong with the code before anybody has tried to draw it. */
export function drawingFault(kind: DrawingKind, code: string): string | null {
  // The tag may stand anywhere, so an XML declaration before it does no harm.
  if (kind === 'svg' && !/<svg[\s>]/i.test(code)) return 'svg must be an SVG document (<svg …>…</svg>)'
  if (kind === 'html' && hasScript(code)) return "html can't have scripts (it is drawn as a picture) — use CSS only"
  return null
}

export function hasScript(html: string): boolean {
  return /<script[\s>]/i.test(html)
}

/** One side of a slide with two columns. */
export function normalizeColumnContent(column: unknown, place: Place): ColumnContent {
  const content = isRecord(column) ? columnOfFields(column, place) : wordsOf(column)
  if (!content) {
    place.fault('give {bullets}, {table}, {image}, {video}, {svg}, {mermaid}, {html}, {equation}, {text} or {chart}')
  }
  return content ?? { text: '' }
}

function columnOfFields(column: Fields, place: Place): ColumnContent | null {
  const points = bulletList(present(column, 'bullets', 'points', 'items', 'list'))
  if (points.length > 0) return pointsOf(bulletList([column.text, ...points])) // a text that leads to them comes first
  // A column with sub-points is itself one bullet, so it is wrapped in a list and read as such.
  if (present(column, 'sub', 'subs', 'children')) return wordsOf([column])
  const captioned = captionedContent(column, place)
  if (captioned) return compact({ ...captioned, caption: textField(column.caption, 300) })
  const cards = listOf(present(column, 'metrics', 'cards', 'steps'))
    .map(cardLine)
    .filter(Boolean)
  return pointsOf(cards.slice(0, 12)) ?? wordsOf(present(column, 'text', 'content', 'paragraph', 'markdown', 'quote'))
}

function captionedContent(column: Fields, place: Place): ColumnContent | null {
  if (present(column, 'table', 'rows')) {
    const table = normalizeTable(present(column, 'table') ?? column, place)
    if (table.rows.length === 0) place.fault('the table needs rows')
    return { table }
  }
  const equation = textOf(column, 2000, 'equation', 'latex', 'formula')
  const content = normalizeFigureContent(column, place) ?? (equation ? { equation } : null)
  if (content || !column.chart) return content
  const chart = normalizeChart(column.chart, place)
  // The chart's fault is already reported. Null here would send the column on to the other forms
  // and could add a second, misleading fault about missing content.
  return chart ? { chart } : { text: '' }
}

function wordsOf(value: unknown): ColumnContent | null {
  if (Array.isArray(value)) return pointsOf(bulletList(value))
  const text = textField(value, 3000)
  return text ? { text } : null
}

/**
 * Null for an empty list lets `??` in the callers move on to the next form.
 */
function pointsOf(bullets: BulletItem[]): ColumnContent | null {
  return bullets.length > 0 ? { bullets } : null
}
