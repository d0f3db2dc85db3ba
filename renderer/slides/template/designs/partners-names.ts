import { chroma } from '../../../../shared/slides/colors'
import type { PlaceLook } from '../../../../shared/slides/template-designs'

const leastNames = 4
const leastFaces = 3

/**
 * Those who support a company stand there each in their own typeface and colour, as in their logos. Other names would only
 * look confused in these: all are written as the slide's other words, in the quietest of the colours.
 */
export function inOneLook(look: PlaceLook, _: number, all: PlaceLook[]): PlaceLook {
  const isAlike = ({ kind, outer, levels: [first] }: PlaceLook) =>
    kind === look.kind &&
    first?.size === look.levels[0]?.size &&
    Math.abs(outer.w - look.outer.w) < 2 &&
    Math.abs(outer.h - look.outer.h) < 2
  const names = all.filter(isAlike)
  const faces = new Set(names.map(({ levels: [first] }) => first?.face.latin))
  const other = all.find(one => !names.includes(one) && one.kind === 'text')?.levels[0]
  if (look.kind !== 'text' || names.length < leastNames || faces.size < leastFaces || !other) return look
  const colors = names.flatMap(({ levels: [first] }) => first?.color ?? [])
  const [color] = colors.toSorted((one, next) => chroma(one) - chroma(next))
  return { ...look, levels: look.levels.map(level => ({ ...level, face: other.face, color })) }
}
