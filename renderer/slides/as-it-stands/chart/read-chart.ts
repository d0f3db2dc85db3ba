/*
 * Reads the XML of an Office chart into a `StandingChart`, which the drawing code uses without
 * seeing the XML. `readChart` finds the groups of series and the axes; the functions below read
 * each part. Settings fall back from the nearest to the more general: a point's, its series', its
 * group's, then the usual ones. Most helpers take an absent node and answer undefined, which is
 * what makes the fallbacks work.
 */
import { sum } from '../../layouts/pieces/geometry'
import { colorChild } from '../../template/drawing/colors'
import { opacityOf, readLine } from '../../template/drawing/paint'
import { boldOf, colorOf, faceOf, sizeOf } from '../../template/drawing/text'
import type { PartContext } from '../../template/drawing/theme'
import { attribute, child, children, descendants, firstOf, type Node, whole } from '../../template/nodes'

export interface StandingChart {
  series: StandingSeries[]
  /** What stands at each value of the other axis. */
  names: string[]
  /**
   * Bars lie, with the names down the left side and the values along the bottom.
   */
  isFlat: boolean
  grouping: 'beside' | 'stacked' | 'shares'
  /** Between groups, as a share of a bar, and how far those of one group lie over each other. */
  gap: number
  /**
   * From 1, fully over each other, to below zero, where it is a space between bars.
   */
  overlap: number
  hole: number
  title?: string
  legend?: { place: string; words: ChartWords }
  values: ChartAxis
  categories: ChartAxis
  words: ChartWords
}

/**
 * Without `words` an axis isn't labelled and takes no room for labels. `least` and `most` are set
 * when the chart states them; otherwise the range comes from the values.
 */
export interface ChartAxis {
  words?: ChartWords
  line?: Stroke
  grid?: Stroke
  least?: number
  most?: number
  format: string
  isTurned: boolean
}

export interface StandingSeries {
  kind: 'bar' | 'line' | 'area' | 'pie' | 'scatter'
  name: string
  /**
   * Undefined is a gap, which isn't the same as zero: a line skips it, and it gets no label.
   */
  values: (number | undefined)[]
  /** Of a scatter chart. */
  across: number[]
  /** Of each value. */
  fills: (string | undefined)[]
  line?: Stroke
  hasMarks: boolean
  labels: (ValueLabel | undefined)[]
}

export interface ValueLabel {
  words: ChartWords
  text: string
  isInside: boolean
}

export interface ChartWords {
  size: number
  color: string
  bold: boolean
  face?: string
}

export interface Stroke {
  color: string
  opacity?: number
  width: number
  /** In widths of the line. */
  dash?: number[]
}

const kinds = {
  barChart: 'bar',
  lineChart: 'line',
  areaChart: 'area',
  pieChart: 'pie',
  doughnutChart: 'pie',
  scatterChart: 'scatter',
} as const

/** `ink`: of words that say nothing of their colour. */
export function readChart(root: Node, context: PartContext, ink: string): StandingChart | undefined {
  const chart = child(root, 'chart')
  const plot = child(chart, 'plotArea')
  const groups = children(plot, ...Object.keys(kinds))
  const usual = wordsIn(root, { size: 10 * 12_700 * context.k, color: ink, bold: false }, context)
  const series = groups.flatMap(group => children(group, 'ser').map(one => seriesIn(one, group, usual, context)))
  // The drawing code counts on at least one series.
  if (series.length === 0) return undefined
  const bars = groups.find(({ localName }) => localName === 'barChart')
  // In a chart of bars and lines it's the grouping of the bars that counts.
  const grouping = saidIn(bars ?? groups[0], 'grouping') ?? ''
  const legend = child(chart, 'legend')
  // Percentages become shares here: a `gapWidth` of 150 is 1.5 bars. Two value axes are usual in a
  // scatter chart, where the first goes across and the last goes up, hence `[0]` and `at(-1)`.
  return {
    series,
    names: textsIn(child(groups[0], 'ser', 'cat')),
    isFlat: saidIn(bars, 'barDir') === 'bar',
    grouping: grouping === 'percentStacked' ? 'shares' : grouping === 'stacked' ? 'stacked' : 'beside',
    gap: Number(saidIn(bars, 'gapWidth') ?? 150) / 100,
    overlap: Number(saidIn(bars, 'overlap') ?? 0) / 100,
    hole: Number(saidIn(groups[0], 'holeSize') ?? 0) / 100,
    title: writtenIn(child(chart, 'title')),
    legend: legend && { place: saidIn(legend, 'legendPos') ?? 'r', words: wordsIn(legend, usual, context) },
    values: axisIn(children(plot, 'valAx').at(-1), usual, context),
    categories: axisIn(children(plot, 'catAx', 'dateAx', 'valAx')[0], usual, context),
    words: usual,
  }
}

function axisIn(axis: Node, usual: ChartWords, context: PartContext): ChartAxis {
  const number = (name: string) => {
    // Kept undefined when nothing is said, as `Number(undefined)` is NaN and would get past every
    // `??`.
    const said = saidIn(child(axis, 'scaling'), name)
    return said === undefined ? undefined : Number(said)
  }
  const isSeen = !!axis && saidIn(axis, 'delete') !== '1'
  // Doesn't depend on `isSeen`: an axis that is hidden can still have its grid.
  const grid = child(axis, 'majorGridlines')
  const pale = { color: '#C8C8C8', width: 0.75 }
  return {
    words: isSeen && saidIn(axis, 'tickLblPos') !== 'none' ? wordsIn(axis, usual, context) : undefined,
    line: isSeen ? strokeIn(axis, context, pale) : undefined,
    grid: grid && strokeIn(grid, context, pale),
    least: number('min'),
    most: number('max'),
    format: attribute(child(axis, 'numFmt'), 'formatCode') ?? '',
    isTurned: saidIn(child(axis, 'scaling'), 'orientation') === 'maxMin',
  }
}

function seriesIn(series: Element, group: Element, usual: ChartWords, context: PartContext): StandingSeries {
  const { pal } = context
  const kind = kinds[group.localName as keyof typeof kinds]
  const values = numbersIn(child(series, kind === 'scatter' ? 'yVal' : 'val'))
  const order = whole(child(series, 'idx'), 'val') ?? 0
  // The theme has six accents, used in turn: index 7 gets `accent2`.
  const accent = (n: number) => pal.scheme[`accent${(n % 6) + 1}`]
  const look = child(series, 'spPr')
  const own = fillOf(look, context)
  const points = new Map(
    children(series, 'dPt').map(point => [whole(child(point, 'idx'), 'val'), child(point, 'spPr')]),
  )
  // A point's own fill wins over the series', and that over the accent. Without fills of their
  // own, the parts of a pie differ from each other, while other series have one colour throughout.
  const fills = values.map((_, i) => fillOf(points.get(i), context) ?? own ?? accent(kind === 'pie' ? i : order))
  const line = strokeIn(series, context, { color: own ?? accent(order) ?? usual.color, width: 2.25 })
  // Bars and pies get an outline if the file describes one; the other kinds have a line unless it
  // is switched off. Points are always marked in a scatter chart, elsewhere if there is a marker
  // that isn't "none".
  return {
    kind,
    name: textsIn(child(series, 'tx')).join(' '),
    values,
    across: numbersIn(child(series, 'xVal')).map(value => value ?? 0),
    fills,
    line: (kind === 'bar' || kind === 'pie') && !child(look, 'ln') ? undefined : line,
    hasMarks: kind === 'scatter' || (!!child(series, 'marker') && saidIn(child(series, 'marker'), 'symbol') !== 'none'),
    labels: labelsIn(series, group, values, usual, context),
  }
}

function labelsIn(
  series: Element,
  group: Element,
  values: StandingSeries['values'],
  usual: ChartWords,
  context: PartContext,
): StandingSeries['labels'] {
  const all = child(series, 'dLbls') ?? child(group, 'dLbls')
  const total = sum(values.map(value => value ?? 0))
  const names = textsIn(child(series, 'cat'))
  const usualFormat = descendants(series, 'formatCode')[0]?.textContent ?? ''
  return values.map((value, i) => {
    const own = children(all, 'dLbl').find(label => whole(child(label, 'idx'), 'val') === i)
    // A point with a label of its own is asked alone for what it shows; format and place may still
    // come from the labels of all.
    const shows = (what: string) => saidIn(own ?? all, what) === '1'
    if (value === undefined || !all || saidIn(own ?? all, 'delete') === '1') return undefined
    const format = firstOf([own, all], one => attribute(child(one, 'numFmt'), 'formatCode')) ?? usualFormat
    const parts = [
      shows('showSerName') && textsIn(child(series, 'tx')).join(' '),
      shows('showCatName') && names[i],
      shows('showVal') && numberText(value, format),
      shows('showPercent') && `${Math.round((100 * value) / total)}%`,
    ]
    // Words typed into the label replace the parts. Otherwise a value of 50 in a total of 200 with
    // name and percentage gives "Tea 25%".
    const text = writtenIn(child(own, 'tx')) || parts.filter(Boolean).join(' ')
    const place = firstOf([own, all], one => saidIn(one, 'dLblPos'))
    const words = wordsIn(own, wordsIn(all, usual, context), context)
    return text ? { text, words, isInside: /^(ctr|in)/.test(place ?? '') } : undefined
  })
}

/** By the codes that nearly all charts have. */
export function numberText(value: number, format: string): string {
  // The first section, before a semicolon, is used for all values. What stands in square brackets,
  // such as a colour, isn't written.
  const code = (format.split(';')[0] ?? '').replace(/\[[^\]]*\]/g, '')
  const digits = /[#0](?:[#0,.]|\\?\s(?=[#0]))*/.exec(code)
  // Commas at the end leave off a thousand each. Between digits, one stands for all, and so does a space.
  const [inThousands = ''] = /,*$/.exec(digits?.[0] ?? '') ?? []
  const [, between = ''] = /[#0]\\?([,\s])[#0]/.exec(digits?.[0] ?? '') ?? []
  // In quotation marks, or after a backslash, it is only written.
  const isShare = code.replace(/"[^"]*"|\\./g, '').includes('%')
  // "0.00" asks for exactly two decimals and "0" for none. A code without a 0 allows up to two:
  // 3.14159 becomes 3.14, and 3 stays 3.
  const decimals = /\.(0+)/.exec(code)?.[1]?.length ?? (/0/.test(code) ? 0 : 2)
  // With "0.0%", 0.256 becomes "25.6%". With "#,##0,", 1234567 is divided by 1000 once and becomes
  // "1,235".
  const shown = (isShare ? 100 * value : value) / 1000 ** inThousands.length
  const number = shown
    .toLocaleString('en', {
      useGrouping: !!between,
      minimumFractionDigits: /0/.test(code) ? decimals : 0,
      maximumFractionDigits: decimals,
    })
    .replaceAll(',', between)
  // Codes such as "General" have no digits to put the number in place of.
  if (!digits) return number
  // Drops quotation marks and backslashes but keeps what they protect: `"$"#,##0` turns 1500 into
  // "$1,500". `_` and `*` go together with the character after them.
  const around = (text: string) => text.replace(/["\\]|_.|\*./g, '')
  return around(code.slice(0, digits.index)) + number + around(code.slice(digits.index + digits[0].length))
}

/**
 * 'none' is an answer and stops the fallback in `seriesIn`; undefined says nothing and lets it go
 * on. A gradient is reduced to its first stop, a pattern to its foreground.
 */
function fillOf(look: Node, { pal }: PartContext): string | undefined {
  if (child(look, 'noFill')) return 'none'
  const stop = child(look, 'gradFill', 'gsLst', 'gs')
  return colorChild(child(look, 'solidFill') ?? stop ?? child(look, 'pattFill', 'fgClr'), pal)?.c
}

/** Of what has these settings. None where it says that there is no line. */
function strokeIn(holder: Node, context: PartContext, usual: Stroke): Stroke | undefined {
  const look = child(holder, 'spPr')
  // Has to come before the fallback: a line that is switched off must not come back as the usual
  // one.
  if (child(look, 'ln', 'noFill')) return undefined
  const read = readLine(look, undefined, context)
  return read ? { color: read.col.c, opacity: opacityOf(read.col), width: read.w, dash: read.dash } : usual
}

function wordsIn(holder: Node, usual: ChartWords, context: PartContext): ChartWords {
  const own = child(holder, 'tx')
  // The default for the whole text, or else the first run of words typed in. Each setting falls
  // back by itself, so a label may be bold and keep the usual colour.
  const look = child(holder, 'txPr', 'p', 'pPr', 'defRPr') ?? (own && descendants(own, 'rPr')[0])
  return {
    size: sizeOf(look, context) ?? usual.size,
    color: colorOf(look, context) ?? usual.color,
    bold: boldOf(look) ?? usual.bold,
    face: faceOf(look, 'latin', context) ?? usual.face,
  }
}

const writtenIn = (words: Node) =>
  words &&
  descendants(words, 't')
    .map(({ textContent }) => textContent)
    .join('')

const saidIn = (node: Node, name: string) => attribute(child(node, name), 'val')

/** Names and numbers are kept with the places where they stand: some have none. */
function textsIn(holder: Node): string[] {
  // Names in several levels are reduced to the first level in the file; otherwise their points
  // would overwrite each other at the same index.
  const level = holder && (descendants(holder, 'lvl')[0] ?? holder)
  const texts: string[] = []
  for (const point of level ? descendants(level, 'pt') : [])
    texts[whole(point, 'idx') ?? 0] = child(point, 'v')?.textContent ?? ''
  // Points at 0 and 2 leave a hole at 1, which `map` would skip. `Array.from` visits it and makes
  // it an empty string.
  return Array.from(texts, text => text ?? '')
}

/**
 * `Number('')` is 0, so empty text is caught first and stays a gap.
 */
const numbersIn = (holder: Node) => textsIn(holder).map(text => (text.trim() ? Number(text) : undefined))
