import {
  chroma,
  colorDistance,
  contrast,
  hueDistance,
  isWarm,
  luminance,
  mixColor,
} from '../../../shared/slides/colors'
import type { ChartSpec, ThemeName } from '../../../shared/slides/deck'
import type { ChartElement } from '../../../shared/slides/elements'
import { type DeckTheme, deckThemes } from '../../../shared/slides/themes'
import type { Words } from './chart-text'
import { toldApart, withStrongest } from './told-apart'

/** The colours of what is not picked out, on the themes' own pages. */
const chartGrey: Record<ThemeName, [quiet: string, second: string]> = {
  clarity: ['#C3CAD4', '#99A3B1'],
  band: ['#C3CAD4', '#99A3B1'],
  ink: ['#4A5768', '#6A7889'],
  paper: ['#C9BEAF', '#A99C8B'],
}

/** What a highlight names. Of several series it may also be a label, whose values then keep their strength. */
export function highlighted({ series, labels, highlight }: ChartSpec): 'series' | 'label' | undefined {
  if (series.length > 1 && series.some(({ name }) => name === highlight)) return 'series'
  return highlight !== undefined && labels.includes(highlight) ? 'label' : undefined
}

export type ColoredChart = ChartSpec & Pick<ChartElement, 'isPlain' | 'counts' | 'colors'>

export function seriesColor(chart: ColoredChart, theme: DeckTheme, index: number, label?: string): string {
  const { series, highlight } = chart
  const isPicked = label !== undefined && label === highlight
  const isBeside = highlighted(chart) === 'label' && label !== undefined && !isPicked
  if (series.length > 1) {
    const colors = colorsOfSeries(chart, theme)
    const usual = colors[index] ?? theme.accent
    const { marked, picked = '' } = theme.chart ?? {}
    // A house that marks one bar leaves all others as they are.
    if (isBeside) return marked ? usual : paler(usual, theme.bg)
    const main = colors.includes(picked) ? colors.indexOf(picked) : series.length - 1
    return marked && isPicked && index === main ? marked : usual
  }
  const usual = theme.chart?.usual ?? theme.series[0] ?? theme.accent
  if (isBeside) return steppingBack(chart, theme, 0, usual)
  return isPicked ? pickedColor(chart, theme) : asInOwnCharts(usual, theme)
}

/** It still has to be read, and found in the legend. */
function paler(color: string, page: string): string {
  return [0.6, 0.8].map(weight => mixColor(color, page, weight)).find(tone => contrast(tone, page) >= 1.7) ?? color
}

/** A house whose charts lack its main colour has one of theirs where nothing is picked out, unless they are all pale. */
function asInOwnCharts(
  main: string,
  { chart: { usual, quiet, picked, named = [], isNew } = {}, bg }: DeckTheme,
): string {
  const own = [quiet, picked, ...named].flatMap(color => color ?? [])
  if (usual || isNew || own.some(color => colorDistance(color, main) < 30)) return main
  return own.find(color => chroma(color) >= 30 && contrast(color, bg) >= 3) ?? main
}

/** Of several, each can be told from the others, and what counts has the strongest. */
export function colorsOfSeries(chart: ColoredChart, theme: DeckTheme): string[] {
  const { series, highlight, counts, colors: given } = chart
  if (given) return given
  const { bg, text, chart: { series: ofCharts = [], picked } = {} } = theme
  const pair = theme.chart?.quiet && picked ? [picked, theme.chart.quiet] : theme.series
  const own = ofCharts.length > 0 ? ofCharts : pair
  const areThin = chart.type === 'line'
  const seen = (color: string) => !areThin || contrast(color, bg) >= 3
  const tones = [0.75, 0.55, 0.4, 0.25].map(weight => mixColor(text, bg, weight)).filter(seen)
  // On the program's own pages, only the one that counts is in a colour.
  const spare = [...(theme.chart ? [...own, ...theme.series, ...tones] : [...tones, ...own]), text]
  const usual = series.map((_, i) => own[i % own.length] ?? theme.accent)
  if (highlighted(chart) === 'series') {
    const main = pickedColor(chart, theme)
    const others = series.flatMap(({ name }, i) =>
      name === highlight ? [] : steppingBack(chart, theme, i, usual[i] ?? main),
    )
    // A further colour would be as loud as what counts.
    const apart = toldApart(others, [...tones, ...spare], areThin, main)
    return series.map(({ name }) => (name === highlight ? main : (apart.shift() ?? main)))
  }
  const place = series.findIndex(({ name }) => name === counts)
  const isLacking = place >= 0 && !!picked && usual.every(color => colorDistance(color, picked) > 60)
  const colors = toldApart(isLacking ? usual.with(place, picked) : usual, spare, areThin)
  return place < 0 ? colors : withStrongest(colors, place, bg, mainColor(theme))
}

/** What isn't picked out. `usual`: what it would have if nothing were. */
function steppingBack(chart: ColoredChart, theme: DeckTheme, index: number, usual: string): string {
  const { quiet, picked, usual: ofBars, hasColoredNames } = theme.chart ?? {}
  if (quiet) return index % 2 === 0 ? quiet : mixColor(quiet, theme.text, 0.7)
  const plain = chart.series.length === 1 ? ofBars : undefined
  // Without another colour for the one that counts, the others are paler than usual.
  const isAlike = !!plain && !hasColoredNames && pickedColor(chart, theme) === plain
  if (isAlike && luminance(theme.bg) > 0.5) return houseTone({ ...theme, accentOfData: plain, series: [plain] }, 0)
  if (!isAlike && (picked || plain)) return usual
  const beside = besidePicked(chart, theme, usual)
  if (beside) return beside
  if (signalOf(chart, theme) || hasNoTone(theme)) return mainColor(theme)
  // As a thin line, a paler tone would pass for the same colour.
  if (chart.type === 'line') return mixColor(theme.text, theme.bg, 0.45 + (theme.chart ? 0.15 : 0.2) * (index % 2))
  return theme.chart && luminance(theme.bg) > 0.5 ? houseTone(theme, index % 2) : quietColor(theme, index % 2)
}

/** A thin line in a colour that is pale on the page would hardly be seen, as a bar would. */
export function themeForLines(theme: DeckTheme): DeckTheme {
  const { bg, series, accentOfShapes, accentOfData, chart } = theme
  const seen = (color?: string) => (color && contrast(color, bg) >= 2 ? color : undefined)
  const allSeen = (colors: string[] = []) => colors.filter(seen)
  const { quiet, picked, usual } = chart ?? {}
  return {
    ...theme,
    series: allSeen(series),
    accentOfShapes: seen(accentOfShapes),
    accentOfData: seen(accentOfData),
    chart: chart && {
      ...chart,
      series: chart.lines ?? (chart.series && allSeen(chart.series)),
      quiet: seen(quiet),
      picked: seen(picked),
      usual: seen(usual),
    },
  }
}

/**
 * The first in the template's own charts or, beside a colour for what counts, the usual one on a light page: no tone of
 * the picked one.
 */
function besidePicked(chart: ColoredChart, theme: DeckTheme, usual: string): string | undefined {
  const { stress, bg } = theme
  const ofHouse = theme.chart?.named ?? []
  if (!stress && (chart.series.length > 1 || (luminance(bg) < 0.5 && ofHouse.length < 2))) return undefined
  const picked = stress ?? pickedColor(chart, theme)
  const isOther = (color: string) =>
    hueDistance(color, picked) > 0.08 &&
    colorDistance(color, picked) > 70 &&
    // A louder one would be what counts.
    (!!stress || chroma(color) <= chroma(picked))
  return [...(theme.chart?.series ?? []), ...(stress && luminance(bg) > 0.5 ? [usual] : [])].find(isOther)
}

/** Around a bar, where a house draws one. */
export const outlineOf = ({ chart: { outline } = {} }: DeckTheme) =>
  outline && { stroke: outline.color, 'stroke-width': Math.max(0.75, outline.width) }

/** What a highlight names has it, unless the house has all its bars alike and marks their names. */
export function pickedColor(chart: ColoredChart, theme: DeckTheme): string {
  const { picked, usual, hasColoredNames } = theme.chart ?? {}
  const plain = chart.series.length === 1 ? usual : undefined
  if (plain && hasColoredNames && !picked) return plain
  const main = hasNoTone(theme) ? theme.text : mainColor(theme)
  const color = picked ?? theme.stress ?? signalOf(chart, theme) ?? main
  // Two tones that are hardly told apart would look like a mistake.
  return plain && colorDistance(color, plain) < 70 ? plain : color
}

/**
 * For stressed words beside a chart in which one bar is picked out: they have its colour. In that of the other bars, a figure
 * would seem to be one of theirs.
 */
export function stressBeside(chart: ChartSpec, theme: DeckTheme, usual: string, ground = theme.bg): string | undefined {
  const { labels, highlight } = chart
  const other = labels.find(label => label !== highlight)
  if (!theme.chart || highlighted(chart) !== 'label' || chart.series.length > 1 || !other) return usual
  const drawn = { ...chart, isPlain: true }
  const picked = pickedColor(drawn, theme)
  const isOfOthers =
    colorDistance(usual, seriesColor(drawn, theme, 0, other)) < Math.min(40, colorDistance(usual, picked))
  if (!isOfOthers) return usual
  return contrast(picked, ground) >= 3 ? picked : undefined
}

/** The template's own charts do, or, where it has none, its colours are made for it. */
export const marksOneBar = (theme: DeckTheme) =>
  (!!theme.chart?.picked && theme.chart.picked !== theme.chart.usual) ||
  (!!theme.chart?.isNew && !!signalOf({ isPlain: true }, theme))

const mainColor = ({ accentOfData, accentOfShapes, accent }: DeckTheme) => accentOfData ?? accentOfShapes ?? accent

/** A house in a cool colour mostly keeps a warm one for the one thing that counts. A dull gold would be weaker than all else. */
function signalOf({ isPlain }: Pick<ColoredChart, 'isPlain'>, theme: DeckTheme): string | undefined {
  const second = theme.series[1]
  const isSignal =
    isPlain &&
    second &&
    isWarm(second) &&
    chroma(second) >= 100 &&
    ![mainColor(theme), theme.bg].some(isWarm) &&
    contrast(second, theme.bg) >= 1.8
  return isSignal ? second : undefined
}

/** In a company's template, what steps back is pale, but no grey: its second colour where that goes with the first. */
function houseTone(theme: DeckTheme, place: number): string {
  const main = mainColor(theme)
  // A tone of red is pink, which no house with red has.
  const isRed = hueDistance(main, '#FF0000') < 0.03 && chroma(main) > 120 && chroma(theme.bg) < 20
  if (isRed) return mixColor(theme.text, theme.bg, place === 0 ? 0.25 : 0.45)
  const [, second = main] = theme.series
  // Gold goes with a dark red, but violet not with a blue.
  const isNear = hueDistance(main, second) < (isWarm(second) ? 0.17 : 0.12)
  // A darker yellow is an olive that no house has.
  const isDull = hueDistance(main, second) < 0.03 && chroma(second) < 0.7 * chroma(main)
  const base = isNear && !isDull && chroma(second) > 40 ? second : main
  return mixColor(base, theme.bg, place === 0 ? 0.5 : 0.7)
}

function quietColor(theme: DeckTheme, place: number): string {
  const { name, bg, text } = theme
  const own = deckThemes[name]
  if (bg === own.bg && text === own.text) return chartGrey[name][place] ?? text
  if (luminance(bg) < 0.2) return toneOnDark(theme, place) ?? text
  return mixColor(theme.muted, bg, place === 0 ? 0.4 : 0.6)
}

/**
 * Beside white bars, a pale one looks faded, and beside white paper, a tone of yellow is none: there, the words' colour is
 * for the one that counts.
 */
const hasNoTone = (theme: DeckTheme) =>
  !!theme.chart &&
  mainColor(theme) !== theme.text &&
  (luminance(theme.bg) < 0.2
    ? !toneOnDark(theme, 0)
    : luminance(theme.bg) > 0.5 && contrast(houseTone(theme, 0), theme.bg) < 1.35)

/** Grey that is mixed into a dark page hardly shows: a dimmer tone of the main colour does, or a light grey beside a dark one. */
function toneOnDark(theme: DeckTheme, place: number): string | undefined {
  const { bg, text } = theme
  const picked = mainColor(theme)
  const least = place === 0 ? 3 : 4.2
  // Yellow that is mixed into blue or violet is an olive or a brown that no house has.
  const isMuddy = (color: string) => isWarm(color) && chroma(bg) > 15 && hueDistance(color, bg) > 0.2
  const tones = [picked, text]
    .filter(color => !isMuddy(color))
    .flatMap(color => [0.4, 0.5, 0.6, 0.7, 0.8].map(weight => mixColor(color, bg, weight)))
  return tones.find(tone => contrast(tone, bg) >= least && colorDistance(tone, picked) > 70)
}

/** The bar that is picked out may have a colour that a template only has for it: its words are bold, and no more. */
export function labelWords(
  picked: boolean,
  { bg, accent, text: usual, table, chart, stress, isAllBold }: DeckTheme,
  weight = isAllBold ? 700 : undefined,
): Words {
  const own = chart?.words?.color
  const text = own && contrast(own, bg) >= 4.5 ? own : usual
  if (picked && chart?.hasColoredNames) return { fill: stress ?? accent, weight: 700 }
  return picked ? { fill: table ? text : accent, weight: 700 } : { fill: text, weight }
}
