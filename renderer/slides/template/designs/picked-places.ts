import type { TemplateParts } from '../../../../shared/slides/template'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { colorChild } from '../drawing/colors'
import { nodeBox, slideMapping } from '../drawing/placement'
import { boldOf, colorOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { child, rootOfSlide } from '../nodes'
import { type Placeholder, placeholdersOf } from '../placeholders'
import { spokenIn } from './slide-words'

/**
 * Of several small places in a row, such as the chapters of a talk, each slide fills one in a colour of its own: that which
 * the talk has come to. All of them can have this look.
 */
export function pickedLook(
  place: Placeholder,
  placeholders: Placeholder[],
  slides: TemplateParts['slides'],
  context: PartContext,
): PlaceLook['picked'] {
  const boxOf = ({ sp }: Placeholder) => nodeBox(sp, slideMapping(context.k))
  const own = boxOf(place)
  const isBeside = (other: Placeholder) => {
    const box = boxOf(other)
    const isAlike = !!box && !!own && (['y', 'w', 'h'] as const).every(side => Math.abs(box[side] - own[side]) < 2)
    return isAlike && other.type === place.type
  }
  const row = placeholders.filter(isBeside)
  if (row.length < 3) return undefined
  const looks = slides.map(slide => {
    const filled = placeholdersOf(child(rootOfSlide(slide), 'cSld', 'spTree')).flatMap(({ type, idx, sp }) => {
      const fill = colorChild(child(sp, 'spPr', 'solidFill'), context.pal)?.c
      return fill && row.some(one => one.type === type && one.idx === idx) ? [{ sp, fill }] : []
    })
    const [{ sp, fill } = {}, ...others] = filled
    const look = sp && child(spokenIn(sp).run, 'rPr')
    const [color, bold] = [colorOf(look, context), boldOf(look)]
    // What its words don't say is as in the other places.
    return fill && others.length === 0
      ? { fill, ...(color && { color }), ...(bold !== undefined && { bold }) }
      : undefined
  })
  return looks.every(Boolean) ? looks[0] : undefined
}
