import type { LaidSlide, Size, TextElement } from '../../../shared/slides/elements'

/** Points that have at least this between them, as a share of their letters' size, are set as far apart as people like it. */
const airy = 0.9

/**
 * How far apart a deck's points are at most: as far as on the fullest of the slides where they have air between them, so
 * that the next slide isn't set in another rhythm.
 */
export function usualGap(slides: LaidSlide[], page: Size): number | undefined {
  const gaps = slides.flatMap(({ els }) => els.flatMap(element => (element.t === 'text' ? gapIn(element, page) : [])))
  const wide = gaps.filter(gap => gap >= airy)
  return wide.length > 1 ? Math.min(...wide) : undefined
}

export const hasWiderGap = ({ els }: LaidSlide, gap: number | undefined, page: Size) =>
  gap !== undefined && els.some(element => element.t === 'text' && gapIn(element, page).some(own => own > gap + 0.1))

/** Of points that a slide has under its title, and no column among others. */
function gapIn({ paras, w, size }: TextElement, page: Size): number[] {
  const [first, second] = paras.filter(({ level }) => !level)
  const arePoints = !!first?.inherited?.mark && !!second?.inherited?.mark
  return arePoints && w > 0.5 * page.w ? [(second.before ?? 0) / size] : []
}
