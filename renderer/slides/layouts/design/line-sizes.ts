/*
 * Takes the letter sizes asked for single lines down by the same number of points in all places,
 * until placeWords sets each place that has such sizes at its step 0. Where no line asks for a
 * size, the places come back as they are.
 */
import type { ColumnContent } from '../../../../shared/slides/deck'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { placeWords } from './placed-words'

interface Typed {
  look: PlaceLook
  content: ColumnContent
}

/** Single lines that are to be larger get as near to that as all places have room for, so that parts stay alike. */
export function withFittingLines(typed: Typed[], context: LayoutContext): Typed[] {
  const asked = typed.flatMap(({ content: { sizes = [] } }) => sizes.flatMap(size => size ?? []))
  if (asked.length === 0) return typed
  const smallerBy = (less: number) =>
    typed.map(({ look, content }) => ({
      look,
      content: { ...content, sizes: content.sizes?.map(size => size && size - less) },
    }))
  const fits = (all: Typed[]) => all.every(({ look, content }) => !content.sizes || isWhole(content, look, context))
  // Tries 0 to 11 points less and takes the first that fits: 30 and 24 become 28 and 22 at 2 less.
  // Lines without a size stay without one.
  const less = Array.from({ length: 12 }, (_, less) => less).find(less => fits(smallerBy(less)))
  if (less !== 0) context.warn(`there is no room for letters of ${Math.max(...asked)} pt in its lines — fewer words?`)
  return smallerBy(less ?? Infinity)
}

const isWhole = (content: ColumnContent, look: PlaceLook, context: LayoutContext) =>
  placeWords(content, look, context).step === 0
