import { type EffortLevel, effortLevels } from '../../../shared/models/effort'

/** Where things stand on the slider's track, in px from its left edge. Its stops are the levels. */

export const knobWidth = 18
export const lastStop = effortLevels.length - 1

/** The middle of the knob at a stop; stops may be fractions. */
export function placeOfStop(stop: number, width: number): number {
  return knobWidth / 2 + (stop * (width - knobWidth)) / lastStop
}

export function placeOfLevel(level: EffortLevel, width: number): number {
  return placeOfStop(effortLevels.indexOf(level), width)
}

/** The allowed level whose stop is nearest, the lower of two. */
export function levelAt(place: number, lit: readonly EffortLevel[], width: number): EffortLevel {
  const distance = (level: EffortLevel) => Math.abs(placeOfLevel(level, width) - place)
  return lit.reduce((best, level) => (distance(level) < distance(best) ? level : best), lit[0] ?? 'none')
}

/** So near to a stop the knob is drawn to it. */
const reach = 13

/** Where the knob goes for a pointer: close to an allowed stop it lags behind, as if held by a magnet. */
export function magneticPlace(pointer: number, lit: readonly EffortLevel[], width: number): number {
  const place = Math.min(placeOfStop(lastStop, width), Math.max(placeOfStop(0, width), pointer))
  const stop = placeOfLevel(levelAt(place, lit, width), width)
  const offset = place - stop
  if (Math.abs(offset) >= reach) return place
  return stop + Math.sign(offset) * reach * (Math.abs(offset) / reach) ** 1.8
}

/** The level under the pointer that the model doesn't have. */
export function unlitLevelAt(pointer: number, lit: readonly EffortLevel[], width: number): EffortLevel | null {
  const step = (width - knobWidth) / lastStop
  const stop = Math.min(lastStop, Math.max(0, Math.round((pointer - knobWidth / 2) / step)))
  const level = effortLevels[stop]
  const near = Math.abs(pointer - placeOfStop(stop, width)) <= step / 2
  return near && level && !lit.includes(level) ? level : null
}
