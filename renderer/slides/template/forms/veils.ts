// Boxes that the page shows through, as many a house with a dark or a shaded page has them.
import { colorDistance, mixColor } from '../../../../shared/slides/colors'
import type { RectElement, SlideElement } from '../../../../shared/slides/elements'
import type { BoxFinish } from '../../../../shared/slides/house/box-looks'
import { areaOf, liesInside, middleOf } from '../../layouts/pieces/geometry'

/** What each slide draws, with such boxes in the colour that they have on the page, and how that comes about. */
export function seenThrough(sheets: SlideElement[][], paper: string) {
  const veils: NonNullable<BoxFinish['veils']> = {}
  const seen = sheets.map(els =>
    els.map(one => {
      if (one.t !== 'rect' || !one.fill || !one.alpha || one.grad || dimsPicture(one, els)) return one
      const { alpha, ...box } = one
      const fill = mixColor(one.fill, paper, alpha)
      if (colorDistance(fill, paper) <= 8) return one
      veils[fill] = { fill: one.fill, alpha }
      return { ...box, fill }
    }),
  )
  return { seen, finish: Object.keys(veils).length > 0 ? { veils } : undefined }
}

/** For the words on it: that is none of the house's boxes. */
const dimsPicture = (veil: RectElement, els: SlideElement[]) =>
  els.some(one => one.t === 'image' && liesInside(middleOf(veil), one, 0) && areaOf(one) > 0.5 * areaOf(veil))
