/*
 * Pairs each word on the old slides with the topmost filled shape beneath it, and keeps the
 * smallest size for each pair of ink and fill. Pairs with less contrast than asWritten are
 * dropped.
 */
import { contrast } from '../../../../shared/slides/colors'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { HouseHabits } from '../../../../shared/slides/house/house-look'
import { liesInside } from '../../layouts/pieces/geometry'
import { asWritten } from '../../look/colors-on'
import type { ExampleSlide } from '../old-slides/example-slide'

/** In which colours, and how small, a template's people write on what they have filled: white on their orange may be little. */
export function inksOnFills(slides: ExampleSlide[]): HouseHabits['inksOnFills'] {
  const pairs = slides.flatMap(({ pieces }) => {
    const drawn: SlideElement[] = []
    return pieces.flatMap(({ look, words }) => {
      // The list grows as the pieces go by, so words never count as standing on something that is
      // drawn in a later piece.
      drawn.push(...(look?.els ?? []))
      return words.flatMap(({ box, size }) => {
        const under = drawn.findLast(one => 'fill' in one && !!one.fill && liesInside(box, one, 4))
        const [ink, fill] = [box.color, under && 'fill' in under ? under.fill : undefined]
        return ink && fill && contrast(ink, fill) >= asWritten ? { ink, fill, size } : []
      })
    })
  })
  const smallest = new Map<string, (typeof pairs)[number]>()
  for (const pair of pairs) {
    const key = `${pair.ink} ${pair.fill}`
    // White on orange at 18, 14 and 16 leaves one entry, with 14.
    if (pair.size < (smallest.get(key)?.size ?? Infinity)) smallest.set(key, pair)
  }
  return [...smallest.values()]
}
