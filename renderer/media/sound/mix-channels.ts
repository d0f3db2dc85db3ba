/** One list of samples for each channel. */
export type Channels = Float32Array[]

/** As one channel, the average of all, or as left and right. */
export function mixChannels(given: Channels, count: 1 | 2): Channels {
  if (given.length === count) return given
  if (count === 1)
    return [
      sumOf(
        given,
        given.map(() => 1 / given.length),
      ),
    ]
  return [0, 1].map(side =>
    sumOf(
      given,
      given.map((_, channel) => shareOf(channel, given.length, side)),
    ),
  )
}

/** How loud a channel is on one of the two sides. In surround sound the voices are in the third, the middle one. */
function shareOf(channel: number, of: number, side: number): number {
  if (of === 1) return 1
  if (channel < 2) return channel === side ? 1 : 0
  const middle = of === 3 || of > 4 ? 2 : undefined
  const rumble = of > 5 ? 3 : undefined
  if (channel === rumble) return 0
  return channel === middle || channel % 2 === (of === 5 ? 1 - side : side) ? Math.SQRT1_2 : 0
}

function sumOf(channels: Channels, shares: number[]): Float32Array {
  const sum = new Float32Array(channels[0]?.length ?? 0)
  for (const [channel, samples] of channels.entries()) {
    const share = shares[channel] ?? 0
    if (share) for (let i = 0; i < sum.length; i++) sum[i] = (sum[i] ?? 0) + (samples[i] ?? 0) * share
  }
  return sum
}
