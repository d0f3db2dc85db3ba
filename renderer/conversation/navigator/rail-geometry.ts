import { clamp } from '../../../shared/basics/values'

/** Space above the first tick and below the last one. */
export const navRailPadding = 12
const navTickMin = 5
const navTickMax = 13

/** Where the rail of ticks stands beside a thread, in pixels. */
export interface RailGeometry {
  /** From the top of the thread. */
  top: number
  height: number
  tick: number
  /** How far the track is moved up, so that the current tick stays in view. */
  offset: number
  overflows: boolean
}

export function railGeometry(turns: number, threadHeight: number, current: number): RailGeometry {
  const most = clamp(Math.round(0.72 * threadHeight), 120, 680)
  const tick = clamp((most - 2 * navRailPadding) / Math.max(turns, 1), navTickMin, navTickMax)
  const track = turns * tick + 2 * navRailPadding
  const height = Math.min(most, track)
  const overflows = track > most + 0.5
  const middle = navRailPadding + current * tick + tick / 2 - height / 2
  return {
    top: Math.round((threadHeight - height) / 2),
    height,
    tick,
    offset: overflows ? clamp(middle, 0, track - height) : 0,
    overflows,
  }
}

export function tickCenter({ top, tick, offset }: RailGeometry, index: number): number {
  return top + navRailPadding + index * tick + tick / 2 - offset
}

/** The tick under a pointer at `y` below the top of the thread. */
export function tickAt({ top, tick, offset }: RailGeometry, y: number, turns: number): number {
  return clamp(Math.floor((y - top + offset - navRailPadding) / tick), 0, turns - 1)
}

export interface ReadingPlace {
  /** The turn that is being read. */
  current: number
  /** The first and last one of which something is to be seen. */
  visible: [first: number, last: number]
}

type Scrolled = Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'>

/** `topOf` tells where a turn begins. It is asked for a few turns only, however many there are. */
export function readingPlace(turns: number, topOf: (index: number) => number, box: Scrolled): ReadingPlace {
  const { scrollTop, clientHeight, scrollHeight } = box
  const bottom = scrollTop + clientHeight
  const lastAbove = (limit: number) =>
    Math.max(
      0,
      lastIndexWhere(turns, i => topOf(i) <= limit),
    )
  let current = lastAbove(scrollTop + Math.min(0.3 * clientHeight, 200))
  if (scrollHeight - bottom < 4) current = Math.max(current, lastAbove(bottom - 61))
  else if (scrollTop < 4) current = 0
  return { current, visible: [lastAbove(scrollTop + 1), lastAbove(bottom - 2)] }
}

/** The last index at which a condition holds, which holds at none after it. */
function lastIndexWhere(count: number, holds: (index: number) => boolean): number {
  let known = -1
  let end = count
  while (end - known > 1) {
    const middle = (known + end) >> 1
    if (holds(middle)) known = middle
    else end = middle
  }
  return known
}
