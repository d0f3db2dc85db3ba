import type { Point, Rect, Size } from '../api'
import type { Drag, Grip } from './title-bar'

/** A window follows the pointer. Window managers would do it, but the browser keeps the pointer for itself. */
export class WindowDrag {
  private from: Point = { x: 0, y: 0 }
  private before: Rect = { x: 0, y: 0, width: 0, height: 0 }

  constructor(private readonly smallest: Size) {}

  start(pointer: Point, bounds: Rect): void {
    this.from = { x: pointer.x, y: pointer.y }
    this.before = bounds
  }

  /** Where the window belongs now. */
  follow({ grip, x, y }: Drag): Rect {
    return dragged(this.before, grip, { x: x - this.from.x, y: y - this.from.y }, this.smallest)
  }
}

/** The edges that nobody holds stay where they are, also when the window gets no smaller. */
export function dragged(bounds: Rect, grip: Grip, by: Point, smallest: Size): Rect {
  const { x, y, width, height } = bounds
  if (grip === 'move') return { ...bounds, x: x + by.x, y: y + by.y }
  const wide = Math.max(smallest.width, width + (grip.includes('e') ? by.x : grip.includes('w') ? -by.x : 0))
  const high = Math.max(smallest.height, height + (grip.includes('s') ? by.y : grip.includes('n') ? -by.y : 0))
  return {
    x: grip.includes('w') ? x + width - wide : x,
    y: grip.includes('n') ? y + height - high : y,
    width: wide,
    height: high,
  }
}

/** A maximised window that is pulled away becomes small again, and keeps the pointer over the same part of its bar. */
export function pulledAway(maximised: Rect, { width, height }: Size, pointer: Point): Rect {
  const share = (pointer.x - maximised.x) / maximised.width
  return { x: Math.round(pointer.x - width * share), y: maximised.y, width, height }
}
