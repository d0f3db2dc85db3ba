import { type Measures, type Outline, pathText } from './outline'

/** How far the tip of a speech bubble is from its middle. */
export function tipOf({ w, h, handle }: Measures): [x: number, y: number] {
  return [w * handle('adj1', -20833), h * handle('adj2', 62500)]
}

/** A box with a tail at the side to which its tip is nearest. */
function boxWithTail(measures: Measures, radius: number): string {
  const { w, h } = measures
  const [dx, dy] = tipOf(measures)
  const tip = pathText(w / 2 + dx, h / 2 + dy)
  const isUpright = Math.abs(dy) * w > Math.abs(dx) * h
  const foot = (length: number, off: number) => [2, 5].map(twelfth => ((twelfth + (off > 0 ? 5 : 0)) / 12) * length)
  const [left = 0, right = 0] = foot(w, dx)
  const [high = 0, low = 0] = foot(h, dy)
  const r = Math.min(radius, w / 2, h / 2)
  const corner = (x: number, y: number) => (r ? pathText('A', r, r, '0 0 1', x, y) : '')
  const tail = (isHere: boolean, from: [number, number], to: [number, number]) =>
    isHere ? pathText('L', ...from, tip, ...to) : ''
  return [
    pathText('M', r, 0),
    tail(isUpright && dy <= 0, [left, 0], [right, 0]),
    pathText('L', w - r, 0),
    corner(w, r),
    tail(!isUpright && dx > 0, [w, high], [w, low]),
    pathText('L', w, h - r),
    corner(w - r, h),
    tail(isUpright && dy > 0, [right, h], [left, h]),
    pathText('L', r, h),
    corner(0, h - r),
    tail(!isUpright && dx <= 0, [0, low], [0, high]),
    pathText('L', 0, r),
    corner(r, 0),
    'Z',
  ]
    .filter(Boolean)
    .join(' ')
}

/** Speech bubbles. */
export const callouts: Record<string, Outline> = {
  wedgeRectCallout: measures => boxWithTail(measures, 0),
  wedgeRoundRectCallout: measures => boxWithTail(measures, measures.cut(16667, 'adj3')),
  wedgeEllipseCallout(measures) {
    const { w, h } = measures
    const [dx, dy] = tipOf(measures)
    const middle = Math.atan2(dy * w, dx * h)
    const at = (angle: number) => pathText((w / 2) * (1 + Math.cos(angle)), (h / 2) * (1 + Math.sin(angle)))
    const half = (11 * Math.PI) / 180
    const [rx, ry] = [w / 2, h / 2]
    return pathText('M', rx + dx, ry + dy, 'L', at(middle + half), 'A', rx, ry, '0 1 1', at(middle - half), 'Z')
  },
}
