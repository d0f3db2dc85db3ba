import type { StudioResult } from '../../shared/studio/jobs'
import { audioCodecs, type EncodedAudio } from './codecs/encode-audio'
import { type EncodedVideo, VideoEncodeSession } from './codecs/encode-video'
import type { EncoderPlan } from './codecs/encoder-plan'
import { muxOutput } from './codecs/mux-output'
import { GifWriter, gifDelay } from './gif/gif-writer'
import { createContext, type Size } from './picture/canvas'
import type { RunningJob } from './running-job'

/** Frames that are made one after the other, to become a file or a stretch of one. */
export interface Film {
  size: Size
  fps: number
  frames: FrameRange
  /** The frames of which look pictures are wanted. */
  looks: number[]
  /** What it answers is good until the next call. */
  draw(frame: number): Promise<FilmPicture>
  /** That frame is with the encoder. */
  taken(frame: number): void
}

/** What a canvas shows, or a decoded frame that is wanted as it is. */
export type FilmPicture = OffscreenCanvas | VideoFrame

export interface FrameRange {
  first: number
  /** The one after the last. */
  end: number
}

/** What became of a film's frames. */
export interface Shots {
  video: EncodedVideo
  looks: Uint8Array[]
}

type Stoppable = Pick<RunningJob, 'checkCancel'>

export async function encodeFilm(film: Film, plan: EncoderPlan, run?: Stoppable): Promise<Shots> {
  const session = new VideoEncodeSession(plan, film.fps, film.frames.first)
  try {
    const looks = await play(film, picture => session.add(picture), run)
    return { video: await session.finish(), looks }
  } finally {
    session.close()
  }
}

/** The finished file. `duration` is seconds. */
export function videoResult({ video, looks }: Shots, duration: number, audio?: EncodedAudio): StudioResult {
  const { config, label, container, note } = video.plan
  const { width, height } = config
  const codecs = audio ? `${label} + ${audioCodecs[audio.codec].label}` : label
  return { out: { duration, width, height, bytes: muxOutput(video, audio), ext: container, codecs, note }, looks }
}

export async function recordGif(film: Film, duration: number, run: RunningJob): Promise<StudioResult> {
  const { width, height } = film.size
  const context = createContext(film.size, { alpha: false, willReadFrequently: true })
  const gif = new GifWriter(width, height)
  const add = async (picture: FilmPicture, frame: number) => {
    context.drawImage(picture, 0, 0)
    gif.addFrame(context.getImageData(0, 0, width, height).data, gifDelay(frame, film.fps))
    await new Promise(resolve => setTimeout(resolve)) // with still pictures nothing else waits, and no stop would be heard
  }
  const looks = await play(film, add, run)
  run.progress('finish', 0, 1)
  return { out: { duration, width, height, bytes: gif.finish(), ext: 'gif', codecs: `${film.fps} fps` }, looks }
}

/** Answers the look pictures. */
async function play(
  film: Film,
  take: (picture: FilmPicture, frame: number) => Promise<void>,
  run?: Stoppable,
): Promise<Uint8Array[]> {
  const looks: Uint8Array[] = []
  for (let frame = film.frames.first; frame < film.frames.end; frame++) {
    run?.checkCancel()
    const picture = await film.draw(frame)
    if (film.looks.includes(frame)) looks.push(await makeThumbnail(picture, film.size))
    await take(picture, frame)
    film.taken(frame)
  }
  return looks
}

/** The middles of equal parts. */
export function pickLookFrames(looks: number, count: number): number[] {
  return Array.from({ length: looks }, (_, i) => Math.floor(((i + 0.5) / looks) * count))
}

async function makeThumbnail(picture: FilmPicture, size: Size): Promise<Uint8Array> {
  const scale = Math.min(1, 768 / Math.max(size.width, size.height))
  const [width, height] = [Math.round(size.width * scale), Math.round(size.height * scale)]
  const small = createContext({ width, height })
  small.drawImage(picture, 0, 0, width, height)
  const jpeg = await small.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.82 })
  return new Uint8Array(await jpeg.arrayBuffer())
}
