import { bareLetters } from '../../../../shared/basics/values'
import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { namesMonth } from '../../../../shared/slides/months'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { marksOneBar } from '../../charts/chart-colors'
import { isTitle, wordsIn } from './measured'

/** In a new template, two series have its first two colours, as PowerPoint gives them: none of them steps back. */
export function withBothSeries(chart: ChartSpec, { chart: own }: DeckTheme): ChartSpec {
  const isPair = chart.type !== 'line' && chart.series.length === 2
  const isOfSeries = chart.series.some(({ name }) => name === chart.highlight)
  return own?.isNew && isPair && isOfSeries ? { ...chart, highlight: undefined } : chart
}

/**
 * A house that has a colour for the one bar that counts has it on the only one that the slide's title names or, of a course
 * of time, on the last where that is the highest. Elsewhere nobody said which one counts.
 */
export function withPickedBar(chart: ChartSpec, slide: SlideElement[], theme: DeckTheme): ChartSpec {
  const { type, series, labels, highlight } = chart
  const [{ values = [] } = {}, ...others] = series
  if (type === 'line' || others.length > 0 || highlight !== undefined || !marksOneBar(theme)) return chart
  const title = wordsIn(slide.filter(isTitle))
  const whole = labels.filter(label => bareLetters(label).length > 2 && saysWhole(title, label))
  // A title speaks of "falls", and the bar is called "Falls from height".
  const named = new Set([...whole, ...partlyNamed(labels, slide)])
  const last = values.length > 1 ? (values.at(-1) ?? 0) : 0
  const isHighest = values.slice(0, -1).every(value => (value ?? 0) < last)
  const isOfTime = type === 'bar' && labels.every(label => /\d/.test(label) || namesMonth(label))
  const picked = whole.length > 0 && named.size === 1 ? whole[0] : isHighest && isOfTime ? labels.at(-1) : undefined
  return picked === undefined ? chart : { ...chart, highlight: picked }
}

/** "Harbourmasters" are no "Harbour". Scripts without capitals, such as Chinese, may have no gaps between words. */
function saysWhole(text: string, name: string): boolean {
  if (/\p{Lo}/u.test(name)) return bareLetters(text).includes(bareLetters(name))
  const wordByWord = (said: string) => ` ${said} `.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, ' ')
  return wordByWord(text).includes(wordByWord(name))
}

/** The one of several series that the slide is about: that which its title names or, of several times, the last. */
export function seriesThatCounts({ series, highlight }: ChartSpec, slide: SlideElement[]): string | undefined {
  const names = series.map(({ name }) => name)
  if (highlight !== undefined && names.includes(highlight)) return highlight
  return namedInTitle(names, slide) ?? (areYears(names) ? names.at(-1) : undefined)
}

/** The only one of these with a word of its own that the slide's title has, too, or the only one that it has whole. */
export function namedInTitle(names: string[], slide: SlideElement[]): string | undefined {
  const title = new Set(wordsOf(wordsIn(slide.filter(isTitle))))
  const said = partlyNamed(names, slide)
  const whole = names.filter(name => wordsOf(name).length > 0 && wordsOf(name).every(word => title.has(word)))
  const [named, ...others] = said.length > 0 ? said : whole
  return others.length === 0 ? named : undefined
}

/** Those with a word of their own that the slide's title has, too. */
function partlyNamed(names: string[], slide: SlideElement[]): string[] {
  const title = new Set(wordsOf(wordsIn(slide.filter(isTitle))))
  return names.filter((name, i) => {
    const others = new Set(names.toSpliced(i, 1).flatMap(wordsOf))
    return wordsOf(name).some(word => title.has(word) && !others.has(word))
  })
}

const wordsOf = (text: string) => text.toLowerCase().match(/\p{L}{3,}/gu) ?? []

/** Or quarters, or the like: they differ only in a number that grows. */
function areYears(names: string[]): boolean {
  const numbers = names.map(name => Number(/\d+/.exec(name)?.[0] ?? NaN))
  const isGrowing = numbers.every((number, i) => i === 0 || number > (numbers[i - 1] ?? NaN))
  return isGrowing && new Set(names.map(name => name.replace(/\d+/, ''))).size === 1
}
