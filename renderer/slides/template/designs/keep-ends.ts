import { child, children, descendants, whole } from '../nodes'

/**
 * Only the middle of an outline gets longer or shorter, as far as that goes: a slanted end has the same slant on all bars, and
 * a torn edge its teeth.
 */
export function keepEnds(shape: Element, by: number, along: 'x' | 'y'): void {
  const [size, across] = along === 'x' ? ['w', 'y'] : ['h', 'x']
  for (const path of children(child(shape, 'spPr', 'custGeom', 'pathLst'), 'path')) {
    const length = whole(path, size) ?? 0
    const more = Math.round(length * (by - 1))
    const points = descendants(path, 'pt').map(point => ({
      point,
      at: whole(point, along) ?? 0,
      beside: whole(point, across),
    }))
    const [start, end] = [points.filter(({ at }) => at <= length / 2), points.filter(({ at }) => at > length / 2)]
    if (end.some(one => start.some(({ at, beside }) => beside === one.beside && at > one.at + more))) continue
    path.setAttribute(size, String(length + more))
    for (const { point, at } of end) point.setAttribute(along, String(at + more))
  }
}
