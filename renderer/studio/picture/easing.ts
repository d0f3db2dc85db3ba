// All go from 0 to 1.

export const easeInOutCubic = (x: number) => (x < 0.5 ? 4 * x ** 3 : 1 - (2 - 2 * x) ** 3 / 2)

export const easeOutCubic = (x: number) => 1 - (1 - x) ** 3

/** Overshoots before it settles. */
export const easeOutBack = (x: number) => 1 + 2.2 * (x - 1) ** 3 + 1.2 * (x - 1) ** 2

/** How much of something that takes `length` is done after `time`. What takes no time is done. */
export function progressOf(time: number, length: number): number {
  return time >= length ? 1 : Math.max(0, time / length)
}
