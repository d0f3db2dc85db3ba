import type { Point } from './rig'

/** What the duck is up to. The joints follow it. */
export interface Pose {
  /** 1 looks to the left, -1 to the right. */
  face: 1 | -1
  sit: boolean
  /** Legs swing while it sits. */
  swinging: boolean
  /** Degrees of the upper body and the head. */
  lean: number
  head: number
  /** From 0 to 1: beak open, eye closed, happy eyes. */
  jaw: number
  lid: number
  happy: number
  look: Look
  /** The beak flaps. */
  talk: boolean
  /** Asleep: slower breath, and a mark above the head. */
  zz: boolean
}

/** Straight ahead, at the pointer or the sock, adrift, to and fro, or to a side in units of the drawing. */
export type Look = null | 'pointer' | 'sock' | 'drift' | 'scan' | Point

export function newPose(): Pose {
  return { face: 1, sit: false, ...atRest }
}

/** All but where it looks and whether it sits. */
export const atRest: Omit<Pose, 'face' | 'sit'> = {
  swinging: false,
  lean: 0,
  head: 0,
  jaw: 0,
  lid: 0,
  happy: 0,
  look: null,
  talk: false,
  zz: false,
}
