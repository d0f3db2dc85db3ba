import type { SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, liesInside, overlapOf } from '../pieces/geometry'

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

/** The fields of empty places for words on which others stand: they belong to the page's drawing. */
export function fieldsUnderWords(places: PlaceLook[], placed: InPlace[]): InPlace[] {
  return places.flatMap(look => {
    const { kind, plate, outer } = look
    const isEmpty = /^(text|content)$/.test(kind) && placed.every(one => one.look !== look)
    const isGround = placed.some(one => hasWords(one) && liesInside(one.look.outer, outer, 2))
    return plate && isEmpty && isGround ? { look, els: [{ ...plate }] } : []
  })
}

const isFull = ({ look, els }: InPlace) => !!look.plate || els.some(({ t }) => t === 'image' || t === 'draw')

const hasWords = ({ els }: InPlace) => els.some(({ t }) => t === 'text')

function standsOn(one: InPlace, ground: InPlace): boolean {
  const { look } = one
  const { w, h } = overlapOf(look.outer, ground.look.outer)
  return hasWords(one) && areaOf(look.outer) < areaOf(ground.look.outer) && w > 4 && h > 4
}
