import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'

/** What a chart measures stands over it: if nothing else on the slide says it, that is the name of its only series. */
export function sayingWhat(chart: ChartSpec, slide: SlideElement[]): ChartSpec {
  const [first, ...others] = chart.series
  if (chart.axis || !first || others.length > 0 || /^(?:s|series ?|value|data)\d*$/i.test(first.name)) return chart
  const words = slide.flatMap(one => (one.t === 'text' ? one.paras.map(({ runs }) => runsText(runs)) : []))
  return lettersOf(words.join('')).includes(lettersOf(first.name)) ? chart : { ...chart, axis: first.name }
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
