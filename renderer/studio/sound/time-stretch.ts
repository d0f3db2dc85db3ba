import { clamp } from '../../../shared/basics/values'
import { type Stereo, silence } from './stereo'

const windowLength = 1536
const hop = windowLength / 2
/** How far from its place a piece may be taken. */
const reach = 384

const hannWindow = Float32Array.from(
  { length: windowLength },
  (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / windowLength),
)

/**
 * The sound at another speed and the same pitch. It is put together from overlapping pieces, each taken from where its
 * wave best continues that of the piece before.
 */
export function timeStretch(input: Stereo, speed: number): Stereo {
  if (Math.abs(speed - 1) < 0.001) return input
  const [left, right] = input
  const length = Math.floor(left.length / speed)
  const guide = left.map((sample, i) => (sample + (right[i] ?? 0)) / 2)
  const [outLeft, outRight] = silence(length + windowLength)
  const weights = new Float32Array(length + windowLength)
  for (let at = 0, from = 0; at < length; at += hop) {
    const nominal = Math.round(at * speed)
    from = clamp(at === 0 ? 0 : bestContinuation(guide, from + hop, nominal), 0, left.length - 1)
    for (let i = 0; i < windowLength && from + i < left.length; i++) {
      const weight = hannWindow[i] ?? 0
      outLeft[at + i] = (outLeft[at + i] ?? 0) + (left[from + i] ?? 0) * weight
      outRight[at + i] = (outRight[at + i] ?? 0) + (right[from + i] ?? 0) * weight
      weights[at + i] = (weights[at + i] ?? 0) + weight
    }
  }
  for (let i = 0; i < length; i++) {
    const weight = weights[i] ?? 0
    const gain = weight > 0.05 ? 1 / weight : 0
    outLeft[i] = (outLeft[i] ?? 0) * gain
    outRight[i] = (outRight[i] ?? 0) * gain
  }
  return [outLeft.subarray(0, length), outRight.subarray(0, length)]
}

/** The place near `nominal` that sounds most like `natural`. Every second place and fourth sample tell enough. */
function bestContinuation(guide: Float32Array, natural: number, nominal: number): number {
  if (natural + hop >= guide.length) return nominal
  let best = nominal
  let highest = Number.NEGATIVE_INFINITY
  for (let place = nominal - reach; place <= nominal + reach && place + hop < guide.length; place += 2) {
    if (place < 0) continue
    let likeness = 0
    for (let i = 0; i < hop; i += 4) likeness += (guide[natural + i] ?? 0) * (guide[place + i] ?? 0)
    if (likeness <= highest) continue
    highest = likeness
    best = place
  }
  return best
}
