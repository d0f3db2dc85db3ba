import { textOfHtml, titleOfHtml } from '../../../../shared/formats/html-text'
import type { ChartElement, DrawElement, ImageElement, LaidSlide } from '../../../../shared/slides/elements'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import { runsText } from '../../../../shared/slides/paragraphs'

const longest = 1500

/** What a slide's pictures are about, for those who have them read out: its title. */
export function subjectOf({ els }: LaidSlide): string {
  const title = els.find(({ name, fills, tpl }) => !tpl && (name === 'Title' || titleTypes.includes(fills?.type ?? '')))
  return title?.t === 'text' ? title.paras.map(({ runs }) => runsText(runs).trim()).join(' ') : ''
}

export function describePicture({ alt, name }: ImageElement, subject: string): string | undefined {
  return alt || (name === 'Picture' && subject) || undefined
}

/** What a drawing's own title or its labels say. Small ones without any are ornaments. */
export function describeDrawing({ code, w, h }: DrawElement, subject: string): string | undefined {
  const said = titleOfHtml(code) || textOfHtml(code)
  return said.slice(0, longest) || (Math.min(w, h) > 100 && subject) || undefined
}

/** All that the picture of a chart says. */
export function describeChart({ chart, lang }: ChartElement, subject: string): string {
  const { labels, series, axis = '', unit = '' } = chart
  const told = series.map(({ name, values }) => {
    const numbers = values.map((value, i) => `${labels[i] ?? ''} ${value.toLocaleString(lang)}`.trim())
    return [series.length > 1 && name, numbers.join(', ')].filter(Boolean).join(': ')
  })
  const measure = axis.includes(unit) ? axis : `${axis} (${unit})`.trim()
  return [subject, measure, ...told].filter(Boolean).join('. ').slice(0, longest)
}
