/*
 * Reads parts of generated nine-second films through readUsed and compares them with the whole
 * file. The `read` functions stand in for a disk and serve slices of `whole`; one also counts the
 * bytes asked for.
 */
import { expect, test } from 'vitest'
import { makeMedia, numberedFrames, tone } from '../../tests/media/ffmpeg'
import { demux } from './containers/demux'
import { readRest, readUsed } from './read-used'

/** Nine seconds, filled up to half a megabyte for each. */
async function film(args: string): Promise<Uint8Array> {
  // The constant rate matters: spansOf reads on over gaps below a mebibyte, so a small film would
  // be fetched nearly whole.
  const filled = '-c:v libx264 -g 30 -b:v 4M -maxrate 4M -bufsize 1M -x264-params nal-hrd=cbr:filler=1'
  return new Uint8Array(await makeMedia('a.mp4', `${numberedFrames(9)} ${tone(440, 9)} ${filled} -c:a aac ${args}`))
}

test.each(['-movflags 0', '-movflags faststart'])('of a large video (%s) only what a cut needs is read', async args => {
  const whole = await film(args)
  let count = 0
  const read = async ({ start, end }: { start: number; end: number }) => {
    // `end` is the position of the last byte, hence the one added.
    count += end + 1 - start
    return whole.subarray(start, end + 1)
  }
  const bytes = (await readUsed(whole.length, read, [{ start: 2.5, end: 3.5 }])) ?? new Uint8Array()
  expect(count).toBeLessThan(0.7 * whole.length)
  const { video, sound } = demux(bytes)
  // Sound is loaded from 1.5 to 4.5 s for this stretch, so what is compared lies within that.
  const used = [...(video?.samples ?? []), ...(sound?.packets ?? [])].filter(({ us }) => us >= 2e6 && us <= 4.4e6)
  expect(used.length).toBeGreaterThan(150)
  for (const { offset, size } of used) {
    const [ours, theirs] = [bytes, whole].map(file => Buffer.from(file.subarray(offset, offset + size)))
    expect(theirs?.equals(ours ?? Buffer.alloc(0))).toBe(true)
  }
  await readRest(bytes)
  expect(Buffer.from(whole).equals(bytes)).toBe(true)
})

test.each(['-movflags frag_keyframe+empty_moov', '-f matroska'])(
  'one without a single index (%s) is read whole',
  async args => {
    // The first kind is given up at its `moof` box, the second because it is no MP4.
    const whole = await film(args)
    const read = async ({ start, end }: { start: number; end: number }) => whole.subarray(start, end + 1)
    expect(await readUsed(whole.length, read, [{ start: 3, end: 4 }])).toBeUndefined()
  },
)
