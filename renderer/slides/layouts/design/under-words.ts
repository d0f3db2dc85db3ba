import type { SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, overlapOf } from '../pieces/geometry'

interface InPlace {
  look: PlaceLook
  els: SlideElement[]
}

/**
 * All of them from the lowest to the topmost. What fills a place on which words of another stand lies under these, the
 * larger the lower: a photograph, a panel on that, and then the title, though a slide is read from its title on.
 */
export function withWordsOnTop(placed: InPlace[]): SlideElement[] {
  const grounds = placed.filter(one => isFull(one) && placed.some(other => standsOn(other, one)))
  const fromLargest = grounds.toSorted((a, b) => areaOf(b.look.outer) - areaOf(a.look.outer))
  return [...fromLargest, ...placed.filter(one => !grounds.includes(one))].flatMap(({ els }) => els)
}

const isFull = ({ look, els }: InPlace) => !!look.plate || els.some(({ t }) => t === 'image' || t === 'draw')

function standsOn({ look, els }: InPlace, ground: InPlace): boolean {
  const { w, h } = overlapOf(look.outer, ground.look.outer)
  const hasWords = els.some(({ t }) => t === 'text')
  return hasWords && areaOf(look.outer) < areaOf(ground.look.outer) && w > 4 && h > 4
}
