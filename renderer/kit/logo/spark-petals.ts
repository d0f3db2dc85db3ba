interface Petal {
  /** The petal's middle line, in degrees clockwise from the top. */
  axis: number
  /** The wedge of the picture that holds it. The drawn petals are uneven, and so are the wedges. */
  from: number
  to: number
}

export const sparkPetals: Petal[] = [
  { axis: 4.5, from: 341.75, to: 27.75 },
  { axis: 46.25, from: 27.75, to: 73 },
  { axis: 86, from: 73, to: 109 },
  { axis: 136.25, from: 109, to: 158.25 },
  { axis: 192, from: 158.25, to: 211.75 },
  { axis: 230.5, from: 211.75, to: 254.25 },
  { axis: 272.25, from: 254.25, to: 295.75 },
  { axis: 316.75, from: 295.75, to: 341.75 },
]

/** Neighbouring wedges overlap a little, so that no hairline shows between the petals. */
const overlap = 0.6

/** Cuts one petal out of the picture, without the disc in the middle. */
export function petalMask({ from, to }: Petal): string {
  const span = (to - from + 360) % 360
  const wedge = `conic-gradient(from ${from - overlap}deg, #000 ${span + 2 * overlap}deg, #0000 0)`
  return `${wedge}, radial-gradient(closest-side, #0000 25%, #000 26%)`
}

/** A petal swollen along its own axis; across it, it grows thinner. */
export function petalTransform(axis: number, swell: number): string {
  const across = 1 - (swell - 1) * 0.35
  return `rotate(${axis}deg) scale(${across.toFixed(4)}, ${swell.toFixed(4)}) rotate(${-axis}deg)`
}
