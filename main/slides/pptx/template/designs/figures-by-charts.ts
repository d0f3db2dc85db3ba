import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { leavesInPlace } from './inherited'
import { designsOn } from './slide-designs'

/** Whether a company's people write one large figure and a few words beside a chart. */
export function hasFiguresByCharts(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): boolean {
  const read = slides.map(slide => ({ slide, leaves: leavesInPlace(slide, sheets).leaves }))
  return designsOn(read, size, sheets, slides.length - 1).some(({ places }) => {
    const kinds = places.flatMap(({ kind, isSmall, isOfLayout }) =>
      isSmall || isOfLayout || kind === 'title' ? [] : kind,
    )
    return kinds.toSorted().join() === 'chart,figure,text'
  })
}
