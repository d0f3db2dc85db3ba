import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, rightOf, rowIn } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

/** The contrast of large words, and what companies make do with on the colour of their covers. */
const contrasts = [3, 2]

/** What lies after a line, as a share of its letters: best, and at least. */
const airs = [0.5, 0.1]

/**
 * The title of a cover, or a line under it, may be longer than the old one, which ended before the picture or the ring at its
 * side. These are its places for shorter lines that do so as well.
 */
export function clearOfDrawings(look: PlaceLook, ground: Ground): PlaceLook[] {
  const { kind, box, levels, highlight } = look
  const { size = 36, color = '', align = box.align } = levels[0] ?? {}
  if (!/^(title|text)$/.test(kind) || align === 'c' || box.turn || box.downwards || highlight) return []
  const lines = rowIn(box, 4 * size, box.anchor)
  const startOf = (w: number) => (align === 'r' ? rightOf(box) - w : box.x)
  const part = (w: number) => ({ ...lines, w, x: startOf(w) })
  const start = part(0.4 * box.w)
  // A ground ends at an edge, and a photograph where words can't be read.
  const usual = contrasts.find(least => ground.readable(color, start, least) > 0.995) ?? 1
  const marks = [(part: Box) => 1 - ground.evenness(part), (part: Box) => 1 - ground.readable(color, part, usual)]
  const asAtStart = marks.filter(mark => mark(start) < 0.005)
  const isClear = (part: Box) =>
    asAtStart.every(mark => mark(part) * areaOf(part) < 0.1 * size * size) &&
    rowsOf(part).every(row => !ground.leavesTone(row))
  const shares = Array.from({ length: 31 }, (_, i) => 1 - i / 50)
  const widths = airs.flatMap(air => {
    const share = shares.find(share => isClear(part(share * box.w + air * size)))
    return share ? share * box.w : []
  })
  return widths.some(w => w < box.w) ? widths.map(w => ({ ...look, box: { ...box, w, x: startOf(w) } })) : []
}

const rowsOf = ({ y, h, ...part }: Box): Box[] => [0, 1, 2, 3].map(i => ({ ...part, y: y + (i * h) / 4, h: h / 4 }))
