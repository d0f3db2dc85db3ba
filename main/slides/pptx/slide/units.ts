import { clamp } from '../../../../shared/basics/values'

/** EMU are the lengths of an Office file. */
export const emuPerPoint = 12700

export interface Scaled {
  /** The width of the file's slides over that of ours: in a narrower template all is smaller, words too. */
  emuScale: number
}

/** Eighty slides side by side. Places, sizes and their sums then fit the 32 bits in which programs read them. */
const farthest = 1_000_000_000

export function emu(points: number, { emuScale }: Scaled): number {
  return clamp(Math.round(points * emuPerPoint * emuScale) || 0, -farthest, farthest)
}

export function penWidth(points: number, scale: Scaled): number {
  return clamp(emu(points, scale), 0, 20_116_800)
}

/** Sizes of letters and of the space between them and their lines. */
export function centipoints(points: number, { emuScale }: Scaled): number {
  return Math.round(points * 100 * emuScale)
}

/** A share as the file writes it: 100000 is the whole. */
export function percent(share: number): number {
  return Math.round(share * 100_000)
}

/** Whole degrees of one turn, in 60000ths. */
export function angle(degrees: number): number {
  return (((Math.round(degrees) % 360) + 360) % 360) * 60_000
}
