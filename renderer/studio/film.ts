import type { StudioResult } from '../../shared/studio/jobs'
import { audioCodecs, type EncodedAudio } from './codecs/encode-audio'
import { VideoEncodeSession } from './codecs/encode-video'
import type { EncoderPlan } from './codecs/encoder-plan'
import { muxOutput } from './codecs/mux-output'
import { GifWriter, gifDelay } from './gif/gif-writer'
import { type Context, createContext } from './picture/canvas'
import type { RunningJob } from './running-job'

/** Frames that are drawn one after the other on the same canvas, to become a file. */
export interface Film {
  context: Context
  fps: number
  count: number
  /** Seconds. */
  duration: number
  /** How many look pictures are wanted. */
  looks: number
  draw(frame: number): Promise<void>
  /** That frame has been taken from the canvas. */
  taken(frame: number): void
}

export async function recordVideo(
  film: Film,
  run: RunningJob,
  plan: EncoderPlan,
  audio?: EncodedAudio,
): Promise<StudioResult> {
  const session = new VideoEncodeSession(plan, film.fps)
  try {
    const looks = await play(film, run, () => session.add(film.context.canvas))
    const bytes = muxOutput(await session.finish(), audio)
    const codecs = audio ? `${plan.label} + ${audioCodecs[audio.codec].label}` : plan.label
    return { out: { ...factsOf(film), bytes, ext: plan.container, codecs, note: plan.note }, looks }
  } finally {
    session.close()
  }
}

export async function recordGif(film: Film, run: RunningJob): Promise<StudioResult> {
  const { width, height } = film.context.canvas
  const gif = new GifWriter(width, height)
  const looks = await play(film, run, async frame => {
    gif.addFrame(film.context.getImageData(0, 0, width, height).data, gifDelay(frame, film.fps))
    await new Promise(resolve => setTimeout(resolve)) // with still pictures nothing else waits, and no stop would be heard
  })
  return { out: { ...factsOf(film), bytes: gif.finish(), ext: 'gif', codecs: `${film.fps} fps` }, looks }
}

/** Answers the look pictures. */
async function play(film: Film, run: RunningJob, take: (frame: number) => Promise<void>): Promise<Uint8Array[]> {
  const lookFrames = pickLookFrames(film.looks, film.count)
  const looks: Uint8Array[] = []
  for (let frame = 0; frame < film.count; frame++) {
    run.checkCancel()
    await film.draw(frame)
    if (lookFrames.includes(frame)) looks.push(await makeThumbnail(film.context.canvas))
    await take(frame)
    film.taken(frame)
  }
  run.progress('finish', 0, 1)
  return looks
}

function factsOf({ context: { canvas }, duration }: Film) {
  return { duration, width: canvas.width, height: canvas.height }
}

/** The middles of equal parts. */
function pickLookFrames(looks: number, count: number): number[] {
  return Array.from({ length: looks }, (_, i) => Math.floor(((i + 0.5) / looks) * count))
}

async function makeThumbnail(canvas: OffscreenCanvas): Promise<Uint8Array> {
  const scale = Math.min(1, 768 / Math.max(canvas.width, canvas.height))
  const [width, height] = [Math.round(canvas.width * scale), Math.round(canvas.height * scale)]
  const small = createContext({ width, height })
  small.drawImage(canvas, 0, 0, width, height)
  const jpeg = await small.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.82 })
  return new Uint8Array(await jpeg.arrayBuffer())
}
