/** One list of samples for each channel. */
export type Channels = Float32Array[]

/**
 * Where each channel is heard, by how many there are: left, right, or on both sides (M), as the voices of surround sound
 * are. The one for rumble is left out.
 */
const layouts: Record<number, string> = {
  1: 'M',
  2: 'LR',
  3: 'LRM',
  4: 'LRLR',
  5: 'LRMLR',
  6: 'LRM-LR',
  7: 'LRM-MLR',
  8: 'LRM-LRLR',
}

/** As one channel, the average of all, or as left and right. */
export function mixChannels(given: Channels, count: 1 | 2): Channels {
  if (given.length === count) return given
  if (count === 1) return [sumOf(given, () => 1 / given.length)]
  const layout = layouts[given.length] ?? 'LR'
  const full = (channel: number) => (channel < 2 ? 1 : Math.SQRT1_2)
  return ['L', 'R'].map(side =>
    sumOf(given, channel => ([side, 'M'].includes(layout[channel] ?? '') ? full(channel) : 0)),
  )
}

function sumOf(channels: Channels, shareOf: (channel: number) => number): Float32Array {
  const sum = new Float32Array(channels[0]?.length ?? 0)
  for (const [channel, samples] of channels.entries()) {
    const share = shareOf(channel)
    if (share) for (let i = 0; i < sum.length; i++) sum[i] = (sum[i] ?? 0) + (samples[i] ?? 0) * share
  }
  return sum
}
