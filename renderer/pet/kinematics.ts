import { type Matrix, moved, placeOf, scaled, times, turned } from './matrix'
import { type Point, petRig } from './rig'

/** The joints at one moment, and where the duck stands. */
export interface Posture {
  x: number
  drop: number
  face: number
  lean: number
  head: number
  sx: number
  sy: number
}

/** Turns points of the drawing into places on the strip on which the duck lives. */
export class Kinematics {
  readonly width: number
  /** From the top of the duck's box to its feet. */
  readonly ground: number
  /** How far the body sinks when it sits: to the hips. */
  readonly sitDrop: number

  constructor(readonly scale: number) {
    this.width = petRig.width * scale
    this.ground = petRig.ground * scale
    this.sitDrop = (petRig.ground - petRig.hips[1]) * scale
  }

  onHead(point: Point, posture: Posture, stageHeight: number): Point {
    return placeOf(this.headFrame(posture, stageHeight), this.sized(point))
  }

  /**
   * How a sitting duck bends down until the tip of its beak is as low as asked. `dx` is how far that tip then is from
   * the duck's left edge.
   */
  reach(y: number, face: number, stageHeight: number): { lean: number; head: number; dx: number } {
    const bent = (share: number): Posture => ({
      x: 0,
      drop: this.sitDrop,
      face,
      lean: -30 * share,
      head: -32 * share,
      sx: 1,
      sy: 1,
    })
    let [low, high] = [0, 1]
    for (let i = 0; i < 18; i++) {
      const middle = (low + high) / 2
      if (this.onHead(petRig.tip, bent(middle), stageHeight)[1] < y) low = middle
      else high = middle
    }
    const { lean, head } = bent(low)
    return { lean, head, dx: this.onHead(petRig.tip, bent(low), stageHeight)[0] }
  }

  sized([x, y]: Point): Point {
    return [x * this.scale, y * this.scale]
  }

  private headFrame({ x, drop, face, lean, head, sx, sy }: Posture, stageHeight: number): Matrix {
    const feet: Point = [this.width / 2, this.ground]
    const body = times(moved(x, stageHeight - this.ground + drop), scaled(face * sx, sy, feet))
    const upper = times(body, turned(lean, this.sized(petRig.hips)))
    return times(upper, turned(head, this.sized(petRig.neck)))
  }
}
