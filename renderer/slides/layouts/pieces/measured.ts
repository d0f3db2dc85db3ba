import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'

/** What a chart measures stands over it: if nothing else on the slide says it, that is the name of its only series. */
export function sayingWhat(chart: ChartSpec, slide: SlideElement[]): ChartSpec {
  const [first, ...others] = chart.series
  if (chart.axis || !first || others.length > 0 || /^(?:s|series ?|value|data)\d*$/i.test(first.name)) return chart
  return lettersOf(wordsIn(slide)).includes(lettersOf(first.name)) ? chart : { ...chart, axis: first.name }
}

export const wordsIn = (slide: SlideElement[]) =>
  slide.flatMap(one => (one.t === 'text' ? one.paras.map(({ runs }) => runsText(runs)) : [])).join('')

export const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
