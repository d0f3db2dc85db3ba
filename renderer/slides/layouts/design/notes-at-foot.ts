import type { PlaceContent } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { bottomOf } from '../pieces/geometry'

/**
 * Notes and sources stand right under each other at the foot of some pages, below a short line: where a slide has only the
 * second, it takes the place of the first.
 */
export function notesFromTop(looks: PlaceLook[], contents: (PlaceContent | undefined)[], page: Box): PlaceLook[] {
  return looks.map((look, i) => {
    const above = looks[i - 1]
    return above && !isFilled(contents[i - 1]) && isNoteUnder(above, look, page) ? above : look
  })
}

export const isFilled = (content: PlaceContent | undefined): content is PlaceContent =>
  !!content && Object.values(content).some(Boolean)

function isNoteUnder(above: PlaceLook, look: PlaceLook, { h }: Box): boolean {
  const [one, other] = [above, look].map(({ levels }) => levels[0]?.size)
  const isRightUnder = Math.abs(look.outer.y - bottomOf(above.outer)) < 8 && Math.abs(look.outer.x - above.outer.x) < 4
  return above.kind === 'text' && look.kind === 'text' && one === other && above.outer.y > 0.75 * h && isRightUnder
}
