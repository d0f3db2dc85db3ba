import type { Display, Point, Rect } from '../api'
import type { Monitor } from './calls/screen'

/**
 * The displays as the browser places them. Each is as large as its scale makes it, and touches the neighbour over which it
 * is reached from the primary one, which comes first.
 */
export function inUnits(monitors: Monitor[]): Display[] {
  const placed = new Map<Monitor, Rect>()
  const waiting = [...monitors]
  for (let monitor = waiting.shift(); monitor; monitor = waiting.shift()) {
    place(monitor, placed)
    // Whoever touches one that has its place is next.
    waiting.sort((a, b) => Number(touchesAny(b, placed)) - Number(touchesAny(a, placed)))
  }
  return monitors.map(monitor => {
    const { id, scale, workArea } = monitor
    const bounds = placed.get(monitor) ?? monitor.bounds
    return { id, scale, bounds, workArea: moved(workArea, monitor.bounds, bounds, 1 / scale) }
  })
}

function place(monitor: Monitor, placed: Map<Monitor, Rect>): void {
  const { bounds, scale } = monitor
  const size = { width: Math.round(bounds.width / scale), height: Math.round(bounds.height / scale) }
  const neighbour = [...placed.keys()].find(other => touches(bounds, other.bounds))
  const there = neighbour && placed.get(neighbour)
  if (!neighbour || !there) {
    placed.set(monitor, { x: Math.round(bounds.x / scale), y: Math.round(bounds.y / scale), ...size })
    return
  }
  const along = (side: 'x' | 'y', length: 'width' | 'height') => {
    const offset = bounds[side] - neighbour.bounds[side]
    if (offset >= neighbour.bounds[length]) return there[side] + there[length]
    if (offset <= -bounds[length]) return there[side] - size[length]
    return there[side] + Math.round(offset / (offset > 0 ? neighbour.scale : scale))
  }
  placed.set(monitor, { x: along('x', 'width'), y: along('y', 'height'), ...size })
}

const touchesAny = ({ bounds }: Monitor, placed: Map<Monitor, Rect>) =>
  [...placed.keys()].some(other => touches(bounds, other.bounds))

/** Whether two areas share an edge, or a part of one. */
function touches(a: Rect, b: Rect): boolean {
  const across = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const down = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return (across === 0 && down > 0) || (down === 0 && across > 0)
}

export const isIn = ({ x, y, width, height }: Rect, point: Point): boolean =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height

/** An area that lies in one place as it lies in another, which is larger by a factor. */
export function moved(area: Rect, from: Point, to: Point, factor: number): Rect {
  return {
    x: to.x + Math.round((area.x - from.x) * factor),
    y: to.y + Math.round((area.y - from.y) * factor),
    width: Math.round(area.width * factor),
    height: Math.round(area.height * factor),
  }
}
