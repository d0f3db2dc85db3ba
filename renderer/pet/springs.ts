/** A value that swings to its target. */
class PetSpring {
  target: number
  speed = 0
  private readonly stiffness: number
  private readonly damping: number

  /** `period` in seconds; a ratio of 1 comes to rest without swinging over. */
  constructor(
    public value: number,
    period: number,
    ratio: number,
  ) {
    this.target = value
    this.stiffness = ((2 * Math.PI) / period) ** 2
    this.damping = 2 * ratio * Math.sqrt(this.stiffness)
  }

  get isStill(): boolean {
    return Math.abs(this.speed) < 0.02 && Math.abs(this.value - this.target) < 0.02
  }

  step(seconds: number): void {
    const steps = Math.max(1, Math.ceil(seconds * 240))
    for (let i = 0; i < steps; i++) {
      this.speed += ((this.stiffness * (this.target - this.value) - this.damping * this.speed) * seconds) / steps
      this.value += (this.speed * seconds) / steps
    }
  }
}

/** Everything about the duck that moves softly: where it starts, how long a swing takes, and how soon it calms down. */
const joints = {
  /** 1 looks to the left, -1 to the right; between them it turns. */
  face: [1, 0.22, 0.95],
  /** How far the body is lowered, px. */
  drop: [0, 0.42, 0.62],
  /** Size of the body. It always returns to 1; jumps give it a kick. */
  sx: [1, 0.3, 0.42],
  sy: [1, 0.3, 0.42],
  /** Degrees. */
  legL: [0, 0.34, 0.78],
  legR: [0, 0.34, 0.78],
  upper: [0, 0.5, 0.82],
  head: [0, 0.34, 0.72],
  /** 0 is a closed beak. */
  jaw: [0, 0.11, 0.72],
  /** The place of the pupil, in units of the drawing. */
  px: [0, 0.12, 0.9],
  py: [0, 0.12, 0.9],
  /** 1 is a closed eye. */
  lid: [0, 0.09, 1],
  happy: [0, 0.14, 1],
  /** How much the sleep mark shows. */
  zz: [0, 0.6, 1],
  /** Degrees of a sock in the beak, a loose pendulum. */
  swing: [0, 0.9, 0.16],
} as const

export type Joints = Record<keyof typeof joints, PetSpring>

export function createJoints(): Joints {
  const springs = Object.entries(joints).map(([name, [start, period, ratio]]) => [
    name,
    new PetSpring(start, period, ratio),
  ])
  return Object.fromEntries(springs)
}
