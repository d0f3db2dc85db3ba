import type { TemplatePart, TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace } from '../../../../../shared/slides/template-designs'
import { emptyPlates, isAsLarge, isOn } from './icon-places'
import { leavesOf, treeOf } from './leaves'
import type { OwnSlides } from './own-slides'
import { inReadingOrder } from './reading-order'

/**
 * Some layouts draw a disc beside each of their lines, on which people write by hand what counts there, such as H, M or L
 * for how high a risk is. Without that they look forgotten, so there is a place on each.
 */
export function markPlaces(
  { part, xml }: TemplatePart,
  read: OwnSlides['read'],
  size: TemplateParts['size'],
): DesignPlace[] {
  const plates = emptyPlates(leavesOf(treeOf(xml)), size)
  const written = read.flatMap(({ slide, leaves }) => {
    const short = leaves.filter(({ words, isPlaced }) => !isPlaced && words && words.length <= longestMark)
    const found = plates.flatMap(plate => short.find(({ box }) => isOn(box, plate)) ?? [])
    return slide.layout === part && found.length > 1 ? found : []
  })
  const [first] = written
  if (!first) return []
  const marks = [...new Set(written.map(({ words }) => words))]
  const alike = plates.filter(plate => isAsLarge(plate, plates.find(one => isOn(first.box, one)) ?? plate))
  return inReadingOrder(alike.map(box => ({ box }))).map(({ box }) => ({
    kind: 'text',
    order: -1,
    letters: longestMark,
    box,
    marks,
  }))
}

const longestMark = 3
