import { ellipsize, oneLine } from '../../../../shared/basics/values'
import type { SlideElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'

const kindNames: Partial<Record<SlideElement['t'], string>> = {
  image: 'a picture',
  math: 'a formula',
  draw: 'a drawing',
  rect: 'a box',
  ellipse: 'a round shape',
  path: 'a shape',
  table: 'its table',
  chart: 'its chart',
}

/** Names an element so that the model knows which of its things a warning means. Words stand in quotes. */
export function quoted(element: SlideElement): string {
  if (element.t !== 'text') return kindNames[element.t] ?? element.t
  const words = element.paras.map(({ runs }) => runsText(runs)).join(' ')
  return `"${ellipsize(oneLine(words), 24)}"`
}

/** A template text in which every number is rounded to whole points. */
export function inPoints(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: parts }, ...values.map(value => (typeof value === 'number' ? Math.round(value) : value)))
}
