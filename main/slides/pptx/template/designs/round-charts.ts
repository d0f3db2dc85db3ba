import type { TemplateSlide } from '../../../../../shared/slides/template'
import type { DesignPlace } from '../../../../../shared/slides/template-designs'

/** What the only chart of a slide is, where it goes round. */
export function roundChartOn({ charts = [] }: TemplateSlide): DesignPlace['roundChart'] {
  const [chart = '', ...others] = charts
  if (others.length > 0) return undefined
  return /<c:doughnutChart\b/.test(chart) ? 'ring' : /<c:pie(3D)?Chart\b/.test(chart) ? 'pie' : undefined
}
