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
    return isBeside ? paler(usual, theme.bg) : usual
  }
  if (isBeside) return steppingBack(chart, theme, 0)
  return isPicked ? pickedColor(chart, theme) : (theme.series[0] ?? theme.accent)
}

/** It still has to be read, and found in the legend. */
function paler(color: string, page: string): string {
  return [0.6, 0.8].map(weight => mixColor(color, page, weight)).find(tone => contrast(tone, page) >= 1.7) ?? color
}

/** Of several, each can be told from the others, and what counts has the strongest. */
export function colorsOfSeries(chart: ColoredChart, theme: DeckTheme): string[] {
  const { series, highlight, counts, colors: given } = chart
  if (given) return given
  const { bg, text, series: own } = theme
  const areThin = chart.type === 'line'
  const seen = (color: string) => !areThin || contrast(color, bg) >= 3
  const tones = [0.75, 0.55, 0.4, 0.25].map(weight => mixColor(text, bg, weight)).filter(seen)
  // On the program's own pages, only the one that counts is in a colour.
  const spare = [...(theme.isOfTemplate ? [...own, ...tones] : [...tones, ...own]), text]
  const usual = series.map((_, i) => own[i % own.length] ?? theme.accent)
  if (highlighted(chart) === 'series') {
    const main = pickedColor(chart, theme)
    const others = series.flatMap(({ name }, i) => (name === highlight ? [] : steppingBack(chart, theme, i)))
    // A further colour would be as loud as what counts.
    const apart = toldApart(others, [...tones, ...spare], areThin, main)
    return series.map(({ name }) => (name === highlight ? main : (apart.shift() ?? main)))
  }
  const place = series.findIndex(({ name }) => name === counts)
  const colors = toldApart(usual, spare, areThin)
  return place < 0 ? colors : withStrongest(colors, place, bg, mainColor(theme))
}

/** What isn't picked out. */
function steppingBack(chart: ColoredChart, theme: DeckTheme, index: number): string {
  const { isOfTemplate, text, bg } = theme
  if (signalOf(chart, theme) || hasNoTone(theme)) return mainColor(theme)
  // As a thin line, a paler tone would pass for the same colour.
  if (chart.type === 'line') return mixColor(text, bg, 0.45 + (isOfTemplate ? 0.15 : 0.2) * (index % 2))
  return isOfTemplate && luminance(bg) > 0.5 ? houseTone(theme, index % 2) : quietColor(theme, index % 2)
}

/** A thin line in a colour that is pale on the page would hardly be seen, as a bar would. */
export function themeForLines(theme: DeckTheme): DeckTheme {
  const { bg, series, accentOfShapes, accentOfData } = theme
  const isSeen = (color: string) => contrast(color, bg) >= 2
  const seen = (color?: string) => (color && isSeen(color) ? color : undefined)
  return {
    ...theme,
    series: series.filter(isSeen),
    accentOfShapes: seen(accentOfShapes),
    accentOfData: seen(accentOfData),
  }
}

/** What a highlight names has it. */
export function pickedColor(chart: ColoredChart, theme: DeckTheme): string {
  return signalOf(chart, theme) ?? (hasNoTone(theme) ? theme.text : mainColor(theme))
}

/**
 * For stressed words beside a chart in which one bar is picked out: they have its colour. In that of the other bars, a figure
 * would seem to be one of theirs.
 */
export function stressBeside(chart: ChartSpec, theme: DeckTheme): string | undefined {
  const { accent: usual, bg, isOfTemplate } = theme
  const { labels, highlight } = chart
  const other = labels.find(label => label !== highlight)
  if (!isOfTemplate || highlighted(chart) !== 'label' || chart.series.length > 1 || !other) return usual
  const drawn = { ...chart, isPlain: true }
  const picked = pickedColor(drawn, theme)
  const isOfOthers =
    colorDistance(usual, seriesColor(drawn, theme, 0, other)) < Math.min(40, colorDistance(usual, picked))
  if (!isOfOthers) return usual
  return contrast(picked, bg) >= 3 ? picked : undefined
}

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
  !!theme.isOfTemplate &&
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

/** On a template's pages, the words of the bar that is picked out are bold, and no more. */
export const labelWords = (picked: boolean, { accent, text, isOfTemplate }: DeckTheme, weight?: number): Words =>
  picked ? { fill: isOfTemplate ? text : accent, weight: 700 } : { fill: text, weight }
