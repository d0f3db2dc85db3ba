import type { Box } from '../../../../shared/slides/elements'
import { middleAcross, rightOf, shareAbove } from '../../layouts/pieces/geometry'
import { presetPath } from '../drawing/preset-path'
import { anchorOf } from '../drawing/text'
import { attribute, child, flag, whole } from '../nodes'
import { frameIn, type Leaf, setFrame } from './leaves'
import { spokenIn } from './slide-words'

/** On a sail, a roof or an arrow there is less room than in the box around it: longer words would run over its edge. */
export function keepOffSlants(leaf: Leaf, field: Leaf, isCentred: boolean): void {
  const [own, around] = [leaf, field].map(frameIn)
  const size = (whole(child(spokenIn(leaf.node).run, 'rPr'), 'sz') ?? 0) * 127
  if (!own || !around || !size || !leaf.box || leaf.node.parentNode !== field.node.parentNode) return
  const anchor = anchorOf(child(leaf.node, 'txBody', 'bodyPr')) ?? 'top'
  const top = own.y + (own.h - 1.2 * size) * shareAbove[anchor]
  // From the top of its capitals to the line on which they stand.
  const rows = [top + 0.25 * size, top + size].map(y => spanAt(field.node, around, y, middleAcross(own)))
  const [left, right] = [Math.max(...rows.map(([from]) => from)), Math.min(...rows.map(([, to]) => to))]
  const [start, end] = [Math.max(own.x, left + 0.22 * size), Math.min(rightOf(own), right - 0.15 * size)]
  const half = Math.min(middleAcross(own) - start, end - middleAcross(own))
  const kept = isCentred ? { x: middleAcross(own) - half, w: 2 * half } : { x: start, w: end - start }
  if (kept.w >= own.w || kept.w < 0.5 * own.w) return
  setFrame(leaf, { ...own, ...kept })
  const scale = leaf.box.w / own.w
  leaf.box = { ...leaf.box, x: leaf.box.x + (kept.x - own.x) * scale, w: kept.w * scale }
}

/** How far a shape with straight sides reaches there to both sides of `middle`. */
function spanAt(shape: Element, box: Box, y: number, middle: number): [from: number, to: number] {
  const [frame, preset] = [child(shape, 'spPr', 'xfrm'), child(shape, 'spPr', 'prstGeom')]
  const isSlanted = preset && attribute(preset, 'prst') !== 'rect'
  const path = isSlanted ? presetPath(preset, box) : ''
  const numbers = /^M [\d. -]+ Z$/.test(path) ? (path.match(/-?[\d.]+/g) ?? []).map(Number) : []
  const corners = numbers.flatMap((value, i): [number, number][] => {
    if (i % 2) return []
    const [x, down] = [value, numbers[i + 1] ?? 0]
    return [[box.x + (flag(frame, 'flipH') ? box.w - x : x), box.y + (flag(frame, 'flipV') ? box.h - down : down)]]
  })
  const crossed = corners.flatMap(([x, from], i) => {
    const [nextX, to] = corners[(i + 1) % corners.length] ?? [x, from]
    return from <= y === to <= y ? [] : x + ((nextX - x) * (y - from)) / (to - from)
  })
  return [
    Math.max(-Infinity, ...crossed.filter(x => x <= middle)),
    Math.min(Infinity, ...crossed.filter(x => x > middle)),
  ]
}
