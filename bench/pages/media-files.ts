// Runs in a page: our readers and writers of media files beside those of libraries, on the same frames.
import * as gifenc from 'gifenc'
import * as bunny from 'mediabunny'
import { demuxMp4 } from '../../renderer/media/containers/read-mp4'
import { demuxWebm } from '../../renderer/media/containers/read-webm'
import { muxOutput } from '../../renderer/studio/codecs/mux-output'
import { GifWriter } from '../../renderer/studio/gif/gif-writer'
import type { VideoContainer } from '../../shared/studio/jobs'

/**
 * `bytes` is the sum of the frames' sizes after reading, and the length of the file after writing.
 */
export interface Outcome {
  ms: number
  bytes: number
}

const fetchBytes = async (name: string) => new Uint8Array(await (await fetch(name)).arrayBuffer())

/**
 * Work that answers a number has only counted bytes. Work that answers an array has made a file,
 * which is kept so that it can be judged later, outside the measured time.
 */
async function timed(
  work: () => Uint8Array | number | Promise<Uint8Array | number>,
): Promise<Outcome & { file?: Uint8Array }> {
  const start = performance.now()
  const made = await work()
  const ms = performance.now() - start
  return typeof made === 'number' ? { ms, bytes: made } : { ms, bytes: made.length, file: made }
}

/** Both read all frames of the file, and write them into a new one. */
export async function raceContainers(container: VideoContainer): Promise<Record<string, Outcome>> {
  const bytes = await fetchBytes(`clip.${container}`)
  const kind = container === 'mp4' ? 'avc' : 'vp9'
  const demux = container === 'mp4' ? demuxMp4 : demuxWebm
  let video: ReturnType<typeof demux>['video']
  const packets: { data: Uint8Array }[] = []
  const ourReading = await timed(() => {
    video = demux(bytes).video
    return video?.samples.reduce((sum, { size }) => sum + size, 0) ?? 0
  })
  const theirReading = await timed(async () => {
    const input = new bunny.Input({ source: new bunny.BufferSource(bytes), formats: bunny.ALL_FORMATS })
    // The packets are kept because the writing race below feeds them to mediabunny.
    for await (const packet of new bunny.EncodedPacketSink(await input.getPrimaryVideoTrack()).packets())
      packets.push(packet)
    return packets.reduce((sum, { data }) => sum + data.length, 0)
  })
  // Equal sums show that both sides found the same amount of frame data; without that the times
  // would not compare. The check also narrows `video` for the code below.
  if (!video || ourReading.bytes !== theirReading.bytes) throw new Error('The two read different frames')

  const { codec, width, height, description, samples } = video
  // `subarray` makes views into the file and copies nothing. The chunks are prepared before the
  // clock starts, as the packets of the other side are.
  const chunks = samples.map(({ offset, size, us, dur, sync }) => ({
    data: bytes.subarray(offset, offset + size),
    ts: us,
    duration: dur,
    key: sync,
  }))
  const plan = { kind, container, label: '', config: { codec, width, height } } as const
  // Takes the file out of the result, which goes back from the page to the measuring process and
  // would otherwise carry the whole video along.
  const { file: _ours, ...ourWriting } = await timed(() => muxOutput({ plan, chunks, description }))
  const theirWriting = await timed(async () => {
    const format =
      container === 'mp4' ? new bunny.Mp4OutputFormat({ fastStart: 'in-memory' }) : new bunny.WebMOutputFormat()
    const output = new bunny.Output({ format, target: new bunny.BufferTarget() })
    const source = new bunny.EncodedVideoPacketSource(kind)
    output.addVideoTrack(source)
    await output.start()
    // The writer needs the decoder's configuration with the first packet, to describe the track in
    // the file. Passing it with the later ones as well keeps the loop simple.
    const decoderConfig = { codec, codedWidth: width, codedHeight: height, description }
    for (const packet of packets) await source.add(packet, { decoderConfig })
    await output.finalize()
    return output.target.buffer.byteLength
  })
  return { ourReading, theirReading, ourWriting, theirWriting }
}

export interface GifOutcome extends Outcome {
  /** Root mean square, of 255: pixel by pixel, and of blocks of 4 × 4 as the eye mixes them. */
  error: number
  blockError: number
}

export async function raceGif(width: number, height: number): Promise<Record<'ours' | 'theirs', GifOutcome>> {
  const all = await fetchBytes('frames.rgba')
  // Four bytes for a pixel: 640 × 360 makes 921,600 bytes a frame, so 45 frames are 41,472,000
  // bytes.
  const size = 4 * width * height
  // `slice` copies, so each frame gets a buffer of its own. With `subarray`, `.buffer` would be
  // that of the whole file, and each frame would show all of them.
  const frames = Array.from(
    { length: all.length / size },
    (_, i) => new Uint8ClampedArray(all.slice(i * size, (i + 1) * size).buffer),
  )
  const ours = await timed(() => {
    const gif = new GifWriter(width, height)
    for (const frame of frames) gif.addFrame(frame, 7)
    return gif.finish()
  })
  const theirs = await timed(() => {
    const gif = gifenc.GIFEncoder()
    for (const frame of frames) {
      // Each frame gets a palette of its own, of up to 256 colours.
      const palette = gifenc.quantize(frame, 256)
      // gifenc takes the delay in milliseconds, while a GIF stores hundredths of a second: 70
      // becomes 7.
      gif.writeFrame(gifenc.applyPalette(frame, palette), width, height, { palette, delay: 70 })
    }
    gif.finish()
    return gif.bytes()
  })
  // Decodes the finished GIF with the browser and compares its first frame with the first one
  // given. The later frames count for time and size, not for the error.
  const judged = async ({ file, ...outcome }: typeof ours) => {
    const context = new OffscreenCanvas(width, height).getContext('2d')
    context?.drawImage(await createImageBitmap(new Blob([file as Uint8Array<ArrayBuffer>])), 0, 0)
    const [shown = [], given = []] = [context?.getImageData(0, 0, width, height).data, frames[0]]
    return { ...outcome, error: errorOf(shown, given, width, 1), blockError: errorOf(shown, given, width, 4) }
  }
  return { ours: await judged(ours), theirs: await judged(theirs) }
}

/**
 * Adds up the signed differences within each block before squaring, so that opposite errors cancel
 * out. Two neighbours that are 16 too bright and 16 too dark add nothing to the error of their
 * block, but each counts as 16 when `block` is 1. This is how dithering can lose pixel by pixel
 * and win by blocks.
 */
function errorOf(shown: ArrayLike<number>, given: ArrayLike<number>, width: number, block: number): number {
  // Three sums for a block, one per colour: 640 × 360 in blocks of 4 makes 14,400 blocks and
  // 43,200 sums. Width and height must be multiples of `block`, or the places would not be whole
  // numbers.
  const sums = new Float64Array((3 * given.length) / 4 / block ** 2)
  for (let pixel = 0; pixel < given.length / 4; pixel++) {
    // Row of blocks times blocks in a row, plus the column. Pixel 3,210 at a width of 640 is in
    // row 5, column 10; with blocks of 4 that is 1 × 160 + 2 = 162.
    const place = Math.floor(pixel / width / block) * (width / block) + Math.floor((pixel % width) / block)
    // Red, green and blue; the fourth byte, alpha, is left out.
    for (const part of [0, 1, 2]) {
      sums[3 * place + part] =
        (sums[3 * place + part] ?? 0) + (shown[4 * pixel + part] ?? 0) - (given[4 * pixel + part] ?? 0)
    }
  }
  return Math.sqrt(sums.reduce((sum, error) => sum + (error / block ** 2) ** 2, 0) / sums.length)
}
