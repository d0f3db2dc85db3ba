import { bareLetters } from '../../../../shared/basics/values'
import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { unitOfAxis } from '../../charts/plot'

/**
 * What a chart measures stands over it: if nothing else on the slide says it, that is the name of its only series. What
 * a heading over it or the line below says in more words isn't said twice. `top`: where the chart begins.
 */
export function sayingWhat(chart: ChartSpec, slide: SlideElement[], top = 0): ChartSpec {
  const [first, ...others] = chart.series
  const captions = slide.flatMap(one => captionsIn(one))
  const isInCaption = (text: string) =>
    /\p{L}/u.test(text) &&
    captions.some(caption => wordsOf(text).every(word => wordsOf(caption).some(said => isForm(said, word))))
  if (chart.axis) return isInCaption(chart.axis) ? { ...chart, axis: undefined } : chart
  if (!first || others.length > 0 || /^(?:s|series ?|value|data)\d*$/i.test(first.name)) return chart
  // What stands beside it speaks of what follows from it.
  const over = slide.filter(one => isTitle(one) || (one.t === 'text' && one.y + one.h / 2 < top))
  const isSaid = isInCaption(first.name) || bareLetters(wordsIn(over)).includes(bareLetters(first.name))
  // A unit that stands over the chart needs the word for what it measures.
  return isSaid && !unitOfAxis(chart) ? chart : { ...chart, axis: first.name }
}

/** Where a unit like "kg" stands over a chart, as in "Honey (kg)" or "Sales in £m", its numbers are bare. */
export function withUnitOnce(chart: ChartSpec, slide: SlideElement[]): ChartSpec {
  const over = [chart.axis ?? '', ...slide.flatMap(captionsIn)]
  const units = over.flatMap(text =>
    Array.from(text.matchAll(/(?:[(,/] ?|\p{Sc}|\bin )(\p{L}[^\s,;:)]*)/gu), ([, unit]) => unit),
  )
  return units.includes(chart.unit?.trim()) ? { ...chart, unit: undefined } : chart
}

/** What the slide and the lines around a chart say of its numbers. */
export const saidOver = (slide: SlideElement[]) =>
  [wordsIn(slide.filter(isTitle)), ...slide.flatMap(captionsIn)].join('\n')

export const isTitle = ({ name, fills }: SlideElement) => name === 'Title' || /title/i.test(fills?.type ?? '')

const captionsIn = (one: SlideElement) => (one.name === 'Caption' ? [wordsIn([one])] : [])

/** Many languages have endings for "in thousands". */
const isForm = (said: string, word: string) =>
  said === word || (word.length > 5 && said.startsWith(word) && said.length < word.length + 3)

export const wordsIn = (slide: SlideElement[]) =>
  slide.flatMap(one => (one.t === 'text' ? one.paras.map(({ runs }) => runsText(runs)) : [])).join('')

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
