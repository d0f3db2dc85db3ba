import { isRecord, listOf } from '../../../shared/basics/values'
import type { SlideSpec } from '../../../shared/slides/deck'
import { type Fields, numberOf, textField } from './fields'
import type { WantedSlide } from './slide-list'

/** Changes to a deck, all by the slide numbers of that deck. */
export interface DeckEdits {
  replaced: Map<number, Fields>
  removed: Set<number>
  /** By the slide that they follow; 0 is the start. */
  inserted: { after: number; slide: unknown }[]
}

export function readEdits(written: unknown, deck: { id: string; count: number }, errors: string[]): DeckEdits {
  const edits: DeckEdits = { replaced: new Map(), removed: new Set(), inserted: [] }
  const size = `(it has ${deck.count} slides)`
  for (const edit of listOf(written).filter(isRecord)) {
    const slide = Math.round(numberOf(edit.slide))
    const after = Math.round(numberOf(edit.after))
    // A change to a slide may come with the fields of an insertion filled in as well: `after: 0, insert: []`, or null.
    const added = edit.insert || edit.slides || (!(slide >= 1) && edit.set)
    const addsNothing = !added || (Array.isArray(added) && added.length === 0 && slide >= 1)
    if (!addsNothing && !Number.isNaN(after)) {
      if (after < 0 || after > deck.count) errors.push(`edits: after ${after} is outside the deck ${size}`)
      else edits.inserted.push(...[added].flat().map(slide => ({ after, slide })))
    } else if (!(slide >= 1 && slide <= deck.count)) {
      errors.push(`edits: slide ${textField(edit.slide) || JSON.stringify(edit.slide)} is not in ${deck.id} ${size}`)
    } else if (edit.remove === true) edits.removed.add(slide)
    else if (isRecord(edit.set)) edits.replaced.set(slide, edit.set)
    else errors.push(`edits: give set, remove or insert for slide ${slide}`)
  }
  return edits
}

/** What the new version is to have, in its order. */
export function editedSlides(
  { replaced, removed, inserted }: DeckEdits,
  { id, slides }: { id: string; slides: SlideSpec[] },
): WantedSlide[] {
  const insertedAfter = (k: number) => {
    const what = `a slide you inserted ${k === 0 ? 'at the start' : `after slide ${k}`}`
    return inserted.flatMap(({ after, slide }) => (after === k ? { what, written: slide } : []))
  }
  const edited = slides.flatMap((stored, i): WantedSlide[] => {
    const [k, written] = [i + 1, replaced.get(i + 1)]
    const what = written ? `your change to slide ${k}` : `slide ${k} of ${id}`
    return [...(removed.has(k) ? [] : [{ what, written, stored }]), ...insertedAfter(k)]
  })
  return [...insertedAfter(0), ...edited]
}
