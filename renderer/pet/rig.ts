import boxes from './boxes.json'

export type Point = readonly [x: number, y: number]

/** Where things are on the drawing of the duck, in its own units. It looks to the left. */
export const petRig = {
  width: 669,
  height: 1054,
  /** The line that the feet stand on. */
  ground: 1050,
  hipL: [282, 690],
  hipR: [420, 682],
  hips: [360, 662],
  neck: [315, 438],
  /** The hinge of the lower beak, and by how many degrees it opens. */
  hinge: [592.5, 286.5],
  wedge: 6,
  eye: [214, 238],
  /** How far the pupil goes. */
  travel: 11,
  /** The tip of the beak, where a sock hangs. */
  tip: [54, 410],
  /** Above the head, where the sleep mark begins. */
  crown: [560, 40],
} as const

/** The sock has units of its own; it is drawn twice as large as the duck. */
export const sockRig = { width: 126, height: 153, hold: [81, 6], scale: 2 } as const

/** Left, top, width and height of each picture. */
export const pictureBoxes: Record<keyof typeof boxes, number[]> = boxes
