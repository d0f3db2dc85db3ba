import type { SlideElement } from '../../../../shared/slides/elements'
import type { FieldFit, PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { bottomOf, overlapOf } from '../pieces/geometry'

/** What stood right under a table on a finished slide follows the last row of a shorter one: how its box changes for that. */
export function risenNotes(
  placed: { look: PlaceLook; els: SlideElement[] }[],
  { page }: LayoutContext,
): Map<PlaceLook, FieldFit> {
  const tables = placed.flatMap(({ look, els }) =>
    els.flatMap(one => (one.t === 'table' ? { old: look.outer, up: bottomOf(look.outer) - bottomOf(one) } : [])),
  )
  const notes = placed.flatMap(({ look, els }): [PlaceLook, FieldFit][] => {
    const { outer, field } = look
    const isNote = look.kind === 'text' && els.some(one => one.t === 'text') && outer.y < 0.9 * page.h
    // A large one behind it is no plate of its own.
    if (!isNote || (field && field.box.h > outer.h + 24)) return []
    const above = tables.find(({ old }) => {
      const gap = outer.y - bottomOf(old)
      return gap > -12 && gap < 40 && overlapOf({ ...outer, y: old.y }, old).w > 0.5 * outer.w
    })
    return above && above.up > 16 ? [[look, { ...unchanged, up: above.up }]] : []
  })
  return new Map(notes)
}

const unchanged = { across: 0, wider: 0, taller: 0, down: 0, wordsAcross: 0 }
