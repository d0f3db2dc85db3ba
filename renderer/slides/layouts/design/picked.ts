import type { PlaceContent } from '../../../../shared/slides/deck'
import type { PlaceLook } from '../../../../shared/slides/template-designs'

export const isPicked = (content: PlaceContent) =>
  'text' in content && /^\*\*[^*]+\*\*$/.test(content.text?.trim() ?? '')

/** As the one place looks that a company's slides pick out of several alike. */
export function asPicked(look: PlaceLook): PlaceLook {
  const { picked, plate, outer, levels, own } = look
  if (!picked) return look
  const { fill, ...words } = picked
  return {
    ...look,
    plate: plate && 'fill' in plate ? { ...plate, fill } : { t: 'rect', ...outer, fill },
    levels: levels.map(level => ({ ...level, ...words })),
    own: { ...own, ...picked },
  }
}
