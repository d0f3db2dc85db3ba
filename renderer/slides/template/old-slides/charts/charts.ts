// A template's own charts say in which colours its people draw series, and what they do to the bars that step back.
import { chroma, contrast, hueDistance, isProgramsColor, isWarm, luminance } from '../../../../../shared/slides/colors'
import type { ChartColors } from '../../../../../shared/slides/house/chart-look'
import { manySlides } from '../../../../../shared/slides/old-pictures'
import type { DrawnBar, TemplateParts } from '../../../../../shared/slides/template'
import { isUnchosen } from '../../../../../shared/slides/used-colors'
import { liesInside } from '../../../layouts/pieces/geometry'
import { colorChild, type TemplatePalette } from '../../drawing/colors'
import { pageColors } from '../../drawing/text'
import { type PartContext, paletteOfChart } from '../../drawing/theme'
import type { TemplateLayout } from '../../layouts'
import { attribute, child, children, descendants, rootOf, whole } from '../../nodes'
import { placeholdersOf } from '../../placeholders'
import { handDrawnBars } from './hand-drawn-bars'

export function chartColorsOf(
  { slides, theme }: TemplateParts,
  layoutOf: (part: string) => TemplateLayout,
  layouts: TemplateLayout[],
  /** The colour over the columns of its tables. */
  tableHead?: string,
): ChartColors | undefined {
  const [first] = layouts
  const ofLayouts = colorsBesideCharts(layouts)
  const ofTables = first && colorsBesideTables(first.context.pal, tableHead)
  if (slides.length === 0) {
    const quiet = first && paleToneIn(first.context.pal)
    return { isNew: true, ...(quiet ? { quiet } : ofTables), ...ofLayouts }
  }
  // Where tables have a program's colours as well, the house has taken to them.
  const isChosen = ({ series = [], lines = [], quiet, picked, usual }: ChartColors) =>
    (!!tableHead && isProgramsColor(tableHead)) ||
    ![...series, ...lines, quiet, picked, usual].every(color => !color || isUnchosen(color, theme, slides))
  const found = slides.flatMap(slide => {
    const { charts = [], bars = [], layout } = slide
    const { pal: usual, k } = layoutOf(layout).context
    const written = charts.flatMap(xml => {
      const root = rootOf(xml)
      if (!root) return []
      const pal = paletteOfChart(root, usual)
      const colors = colorsIn(root, pal)
      return {
        ...(isChosen(colors) && colors),
        outline: outlineIn(root, pal, k),
        ...(hasNamesBelow(root) && { hasNamesBelow: true }),
      }
    })
    const drawn = charts.length === 0 ? handDrawnBars(slide, layoutOf) : undefined
    const { hasColoredNames } = drawn ?? {}
    return [...written, ...bars.map(colorsOfDrawnBars), { ...colorsOfDrawnBars(drawn?.bars ?? []), hasColoredNames }]
  })
  const told = found.map(one => Object.fromEntries(Object.entries(one).filter(([, value]) => value)))
  const colors = Object.assign({}, ...told.toReversed())
  return Object.keys(colors).length > 0 ? colors : (ofLayouts ?? (slides.length > manySlides ? undefined : ofTables))
}

/** A house that has a pale grey among its colours keeps it for what steps back. */
function paleToneIn(pal: TemplatePalette, mostColor = 15, darkest = 2): string | undefined {
  return accentsOf(pal).find(
    color => chroma(color) <= mostColor && contrast(color, '#FFFFFF') >= 1.35 && contrast(color, '#FFFFFF') < darkest,
  )
}

const accentsOf = ({ scheme }: TemplatePalette) => [1, 2, 3, 4, 5, 6].flatMap(n => scheme[`accent${n}`] ?? [])

/** Where a layout has a large figure beside its chart, that has the colour of the bar it speaks of, or stands on it. */
function colorsBesideCharts(layouts: TemplateLayout[]): Pick<ChartColors, 'quiet' | 'picked'> | undefined {
  for (const { sheets, texts, deco, context } of layouts) {
    const hasChart = placeholdersOf(sheets.at(-1)?.tree).some(({ type }) => type === 'chart')
    const look = texts.find(({ type, look }) => type === 'body' && (look?.size ?? 0) >= 36)?.look
    if (!hasChart || !look) continue
    const full = look.color && fullTone(look.color, context)
    const quiet = (full && paleToneIn(context.pal, 15, 2.5)) || paleToneIn(context.pal, 40)
    if (!quiet) continue
    if (full) return { quiet, picked: full }
    const under = deco.findLast(one => one.t === 'rect' && !!look.box && liesInside(look.box, one, 1))
    const colors = [look.color, under?.t === 'rect' ? under.fill : undefined]
    const picked = colors.find(color => !!color && chroma(color) > 60)
    if (picked) return { quiet, picked }
  }
  return undefined
}

/** What glows on a dark box wouldn't be seen on a pale page: there, the house has a full tone of it. */
function fullTone(color: string, context: PartContext): string | undefined {
  const { background = '#FFFFFF' } = pageColors(context)
  const isFull = (accent: string) =>
    chroma(accent) > 60 && hueDistance(accent, color) < 0.05 && contrast(accent, background) >= 2.7
  const isUnseen = chroma(color) > 60 && contrast(color, background) < 1.5
  return isUnseen ? accentsOf(context.pal).find(isFull) : undefined
}

/** Where black carries tables, a house keeps its red or yellow for the one bar that counts. */
function colorsBesideTables(
  { scheme }: TemplatePalette,
  head?: string,
): Pick<ChartColors, 'quiet' | 'picked'> | undefined {
  const picked = scheme.accent1
  const isDark = !!head && luminance(head) < 0.03 && chroma(head) < 30
  return isDark && picked && isWarm(picked) ? { quiet: head, picked } : undefined
}

function hasNamesBelow(chart: Element): boolean {
  const [place] = descendants(chart, 'legendPos')
  return attribute(place, 'val') === 'b' && descendants(chart, 'ser').length > 1
}

function colorsIn(chart: Element, pal: TemplatePalette): ChartColors {
  const series = descendants(chart, 'ser')
  const fills = series.flatMap(one => colorOf(one, pal) ?? [])
  // Without any, they have those of the theme in turn.
  const isUnsaid = isColourful(chart) && series.every(one => children(child(one, 'spPr')).length === 0)
  const accents = series.flatMap((_, i) => pal.scheme[`accent${(i % 6) + 1}`] ?? [])
  if (isUnsaid && accents.length > 1) return { series: accents, ...pairIn(accents) }
  if (fills.length > 1 && !series.some(one => !isLine(one))) return { lines: fills, ...pairIn(fills) }
  if (fills.length > 1) {
    const marks = new Set(series.flatMap(one => colorsOfPoints(one, undefined, pal)))
    const [marked] = [...marks].filter(color => !fills.includes(color))
    return { series: fills, ...pairIn(fills), ...(marks.size === 1 && marked && { marked }) }
  }
  const usual = isUnsaid ? accents[0] : fills[0]
  const points = series.flatMap(one => colorsOfPoints(one, usual, pal))
  const isRound = ['pieChart', 'doughnutChart'].some(kind => descendants(chart, kind).length > 0)
  if (isRound) return new Set(points).size > 1 ? { series: [...new Set(points)] } : {}
  const { usual: alike, ...colors } = pickedAmong(points, usual)
  return alike && descendants(chart, 'barChart').length > 0 ? { usual: alike } : colors
}

/** Of a series or a point. A line has that of its stroke, and a gradient its fullest tone. */
function colorOf(node: Element, pal: TemplatePalette): string | undefined {
  const look = child(node, 'spPr')
  const stops = children(child(look, 'gradFill', 'gsLst'), 'gs').flatMap(stop => colorChild(stop, pal)?.c ?? [])
  const [fullest] = stops.toSorted((one, other) => chroma(other) - chroma(one))
  const fill = child(look, 'solidFill') ?? (isLine(node) ? child(look, 'ln', 'solidFill') : undefined)
  return colorChild(fill, pal)?.c ?? fullest
}

const isLine = (series: Element) => /^(?:line|scatter)Chart$/.test(series.parentElement?.localName ?? '')

/** Those that have none of their own are like the series. */
function colorsOfPoints(series: Element, usual: string | undefined, pal: TemplatePalette): string[] {
  const own = children(series, 'dPt').flatMap(point => colorOf(point, pal) ?? [])
  const [values] = children(series, 'val').flatMap(one => descendants(one, 'ptCount'))
  const others = own.length > 0 ? (whole(values, 'val') ?? 0) - own.length : 0
  return usual && others > 0 ? [...own, ...Array<string>(others).fill(usual)] : own
}

/** Of the eight styles that PowerPoint has for charts in each of its rows, only the second isn't in tones of one colour. */
function isColourful(chart: Element): boolean {
  const [style] = descendants(chart, 'style')
  return (Number(attribute(style, 'val') ?? 2) % 100) % 8 === 2
}

function colorsOfDrawnBars(bars: DrawnBar[]): ChartColors {
  const fills = bars.map(({ fill }) => fill)
  const series = [...new Set(fills)]
  // Of several series, each has a bar for every name.
  const counts = new Set(series.map(color => fills.filter(other => other === color).length))
  const isOfSeries = series.length > 1 && counts.size === 1 && !counts.has(1)
  const [stroke, ...others] = new Set(bars.map(({ stroke }) => stroke))
  return {
    ...(isOfSeries ? { series, ...pairIn(series) } : pickedAmong(fills)),
    ...(stroke && others.length === 0 && { outline: { width: 0.75, color: stroke } }),
  }
}

/** The one bar that counts, among others that are alike. */
function pickedAmong(ofPoints: string[], usual?: string): Pick<ChartColors, 'quiet' | 'picked' | 'usual'> {
  const timesOf = (color: string) => ofPoints.filter(other => other === color).length
  const rare = [...new Set(ofPoints)].filter(color => timesOf(color) === 1)
  // Of two bars, the one that differs from its series is marked.
  const singles = rare.length > 1 ? rare.filter(color => color !== usual) : rare
  const others = [...new Set(ofPoints.filter(color => !singles.includes(color)))]
  const [quiet = usual, ...more] = others
  const [picked] = singles
  const isOne = singles.length === 1 && more.length === 0
  if (isOne && quiet && picked && picked !== quiet) return { quiet, picked }
  // Several may count, and several not.
  if (singles.length === 0 && others.length === 2) {
    const [common, rarer] = others.toSorted((one, other) => timesOf(other) - timesOf(one))
    const isRare = !!common && !!rarer && timesOf(common) >= 2 * timesOf(rarer)
    const [dull = '', bright = ''] = others.toSorted((one, other) => chroma(one) - chroma(other))
    // Somebody gave these bars another colour than their series has, and a much brighter one.
    const areMarked = dull === usual && chroma(bright) > 2 * chroma(dull)
    const pair = areMarked ? { quiet: dull, picked: bright } : pairIn([dull, bright])
    return pair ?? (isRare ? { quiet: common, picked: rarer } : {})
  }
  return singles.length === 0 && more.length === 0 ? { usual: quiet } : {}
}

/** A line around every bar, in another colour than these. */
function outlineIn(chart: Element, pal: TemplatePalette, k: number): ChartColors['outline'] {
  const [bars] = descendants(chart, 'barChart')
  const lines = children(bars, 'ser').map(one => {
    const color = colorChild(child(one, 'spPr', 'ln', 'solidFill'), pal)?.c
    const isOther = color !== colorChild(child(one, 'spPr', 'solidFill'), pal)?.c
    return color && isOther ? { width: (whole(child(one, 'spPr', 'ln'), 'w') ?? 9525) * k, color } : undefined
  })
  return lines.every(line => line?.color === lines[0]?.color) ? lines[0] : undefined
}

/** Beside last year's grey, this year's colour is what counts, and beside a pale tone the full one. */
function pairIn([first, second, ...others]: string[]): Pick<ChartColors, 'quiet' | 'picked'> | undefined {
  if (!first || !second || others.length > 0) return undefined
  if (chroma(first) < 50 && chroma(second) > 80) return { quiet: first, picked: second }
  const [full, pale] = luminance(first) < luminance(second) ? [first, second] : [second, first]
  const isTone = hueDistance(full, pale) < 0.08 && luminance(pale) > luminance(full) + 0.15
  const isStrong = chroma(full) > 80 || (chroma(full) > 40 && contrast(full, pale) >= 3)
  const isFaint = luminance(pale) > 0.5 && chroma(pale) < 60 && isStrong
  return isTone || isFaint ? { quiet: pale, picked: full } : undefined
}
