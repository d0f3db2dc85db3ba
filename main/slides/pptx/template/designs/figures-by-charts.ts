import type { OwnSlides } from './own-slides'

/** Whether a company's people write one large figure and a few words beside a chart. */
export function hasFiguresByCharts({ designs }: OwnSlides): boolean {
  return designs.some(({ places }) => {
    const kinds = places.flatMap(({ kind, isSmall, isOfLayout }) =>
      isSmall || isOfLayout || kind === 'title' ? [] : kind,
    )
    return kinds.toSorted().join() === 'chart,figure,text'
  })
}
