import type { Look } from './pose'
import { type Point, petRig } from './rig'

/** Where the pupil goes, in units of the drawing, which looks to the left. */

const { travel } = petRig

/** Looks at a place on the strip. What is close to the eye `softly` turns it less. */
export function gazeAt([x, y]: Point, [eyeX, eyeY]: Point, softly: boolean, mirrored: boolean): Point {
  const [dx, dy] = [x - eyeX, y - eyeY]
  const distance = Math.hypot(dx, dy) || 1
  const far = (softly ? Math.min(1, distance / 60) : 1) * travel
  return [((mirrored ? -dx : dx) / distance) * far, (dy / distance) * far]
}

/** Looks at nothing in particular. */
export function gazeFor(look: Look, now: number): Point {
  if (look === 'drift') return [Math.sin(now / 2300) * 0.6 * travel, Math.sin(now / 3100 + 1) * 0.35 * travel]
  if (look === 'scan') return [Math.sin(now / 900) * 0.8 * travel, -0.7 * travel]
  if (!look || typeof look === 'string') return [0, 0]
  const length = Math.max(1, Math.hypot(...look) / travel)
  return [look[0] / length, look[1] / length]
}
