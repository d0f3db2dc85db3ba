import { clamp } from '../thread-scroll'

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
  /** The first and last one of which something is to be seen; −1 when there is none. */
  visible: [first: number, last: number]
}

/** `tops`: where each turn begins in the thread. */
export function readingPlace(
  tops: number[],
  { scrollTop, clientHeight, scrollHeight }: Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'>,
): ReadingPlace {
  const bottom = scrollTop + clientHeight
  const line = scrollTop + Math.min(0.3 * clientHeight, 200)
  const reading = Math.max(
    0,
    tops.findLastIndex(top => top <= line),
  )
  const isSeen = (top: number, i: number) => top < bottom - 1 && (tops[i + 1] ?? scrollHeight) > scrollTop + 1
  let current = reading
  if (scrollHeight - bottom < 4)
    current = Math.max(
      reading,
      tops.findLastIndex(top => top < bottom - 60),
    )
  else if (scrollTop < 4) current = 0
  return { current, visible: [tops.findIndex(isSeen), tops.findLastIndex(isSeen)] }
}
