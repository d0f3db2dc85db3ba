/*
 * Draws a disc and its letter, known from the layout, again in another place, and warns of places
 * with marks that were left empty. markIn finds the mark with the same text, whatever its case, or
 * else takes the look of the first one and keeps the new words.
 */
import type { PlaceContent } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { middleAcross, middleDown, spanOf } from '../pieces/geometry'

/** What people write by hand on a disc of the layout, as they have it there. Other words look as the first of theirs. */
export function markIn(
  { box }: PlaceLook,
  marks: NonNullable<PlaceLook['marks']>,
  content: PlaceContent,
): SlideElement[] {
  // Content without a text gives an empty string, for which nothing is drawn below.
  const said = 'text' in content ? (content.text?.trim() ?? '') : ''
  const known = marks.find(({ text }) => text.toLowerCase() === said.toLowerCase())
  const { els } = known ?? marks[0] ?? { els: [] }
  const words = known?.text ?? said
  const around = spanOf(els.flatMap(one => ('w' in one && 'h' in one ? one : [])))
  if (!said || !around) return []
  // One shift, from the middle of all shapes together to that of the box, keeps the letter where
  // it stood on its disc.
  const [across, down] = [middleAcross(box) - middleAcross(around), middleDown(box) - middleDown(around)]
  return els.map(one => {
    if (one.t === 'line' || one.t === 'path') return one
    const moved = { ...one, x: one.x + across, y: one.y + down }
    if (moved.t !== 'text') return moved
    // An empty paragraph may follow the letter.
    const written = moved.paras.find(({ runs }) => runsText(runs).trim()) ?? moved.paras[0]
    return { ...moved, paras: [{ ...written, runs: [{ ...written?.runs[0], text: words }] }] }
  })
}

export function tellOfBareDiscs(places: PlaceLook[], filled: PlaceLook[], { warn }: Pick<LayoutContext, 'warn'>): void {
  // The first bare place gives the letters for the warning, and the others are only counted.
  const [bare, ...others] = places.filter(look => look.marks && !filled.includes(look))
  if (!bare?.marks) return
  const known = bare.marks.map(({ text }) => JSON.stringify(text)).join(', ')
  warn(`${others.length + 1} of its discs are empty, on which the company writes ${known} — fill its last places, too`)
}
