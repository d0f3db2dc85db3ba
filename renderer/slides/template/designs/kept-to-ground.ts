import type { NamedDesign, PlaceLook } from '../../../../shared/slides/template-designs'
import { rightOf, rowIn } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

/** Words read there need so much contrast, and those of a picture's own designer hardly have more. */
const least = 2

/**
 * By how much lines have to be narrower, so that longer words than the old ones don't run off the band or the dark part
 * of a picture on which they stand. By the order of the design's places.
 */
export function cutsToGround({ places }: NamedDesign, looks: PlaceLook[], ground: Ground): Map<number, number> {
  const cuts = looks.flatMap((look, i): [number, number][] => {
    const { kind, box, highlight, levels } = look
    const [color, order] = [levels[0]?.color, places[i]?.order]
    if (['picture', 'chart', 'table'].includes(kind)) return []
    if (!color || order === undefined || highlight || box.turn || box.downwards) return []
    const step = 8
    // On a coin or a wheel, the box is as high as that, whose rim is above and below the figure.
    const row = kind === 'figure' ? rowIn(box, 1.2 * (levels[0]?.size ?? box.h), box.anchor) : box
    const isClear = (x: number) => ground.readable(color, { ...row, x, w: step }, least) > 0.9
    const align = levels[0]?.align ?? box.align
    let cut = 0
    const [fromLeft, fromRight] = [align === 'r' || align === 'c', align !== 'r']
    while (cut < 0.5 * box.w) {
      const [left, right] = [box.x + cut, box.x + box.w - cut - step]
      if ((!fromLeft || isClear(left)) && (!fromRight || isClear(right))) break
      cut += step
    }
    // Where the words have never been clear, it is for another reason.
    if (cut === 0 || cut >= 0.5 * box.w) return []
    const whole = fromLeft && fromRight ? 2 * cut : cut
    // Words that don't wrap may go on beyond their box.
    const beyond = Math.max(0, rightOf(box) - rightOf(look.outer))
    return box.w - whole < 0.8 * lineOnSlide(look) ? [] : [[order, whole - beyond]]
  })
  return new Map(cuts)
}

/** About how wide old words are that stand on one line: 0 for a longer text. */
function lineOnSlide({ sample, box, levels: [first] }: PlaceLook): number {
  const letters = Math.max(...sample.split('\n').map(line => line.trim().length))
  const w = letters * (0.6 * (first?.size ?? 0) + (first?.letter ?? 0))
  return w <= box.w ? w : 0
}
