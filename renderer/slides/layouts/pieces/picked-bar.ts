import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isTitle, wordsIn } from './measured'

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
