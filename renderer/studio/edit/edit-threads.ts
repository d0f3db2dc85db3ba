import { sizeOfAll } from '../../../shared/basics/bytes'
import { clamp } from '../../../shared/basics/values'
import { framesBetweenKeys } from '../codecs/encode-video'
import type { EncoderPlan } from '../codecs/encoder-plan'
import type { Shots } from '../film'
import type { Size } from '../picture/canvas'
import type { PlacedClip } from '../picture/timeline'
import type { RunningJob } from '../running-job'
import type { FontFaceCopy } from '../words/fonts'
import type { Stretch } from './edit-film'
import type { ThreadAnswer, ThreadOrder } from './edit-thread'

/** Draws and encodes an edit in several threads at once. Each begins at a key frame, so the pieces make one video. */
export class EditThreads {
  private readonly shots: Promise<Shots | undefined>
  private readonly workers: Worker[] = []
  private done = 0
  /** Bytes of footage that they were given. */
  private given = 0
  private onFrame = () => {}

  /** Nothing where the page does it as well alone. */
  static start(whole: Stretch, plan: EncoderPlan, faces: FontFaceCopy[]): EditThreads | undefined {
    const most = mostThreads(whole.size)
    const canBeSent = whole.placed.every(({ visual }) => visual.kind === 'image' || visual.cut)
    const stretches = canBeSent && most > 1 ? cutAtKeys(whole, most) : []
    return stretches.length > 1 ? new EditThreads(stretches, plan, faces) : undefined
  }

  private constructor(stretches: Stretch[], plan: EncoderPlan, faces: FontFaceCopy[]) {
    const records = stretches.map(async stretch => {
      const placed = stretch.placed.map(clip => sent(clip, stretch))
      return this.record({ ...stretch, placed, plan, faces })
    })
    this.shots = Promise.all(records)
      .then(joined)
      .catch(error => {
        console.warn('the threads of an edit failed', error)
        this.close()
        return undefined
      })
  }

  /** Nothing when they could not do it. */
  finish(report: (done: number) => void, run: RunningJob): Promise<Shots | undefined> {
    this.onFrame = () => {
      run.checkCancel()
      report(this.done)
    }
    return this.shots
  }

  close(): void {
    for (const worker of this.workers) worker.terminate()
  }

  private record(order: ThreadOrder): Promise<Shots> {
    const footage = order.placed.flatMap(({ visual }) => ('part' in visual ? [visual.part.bytes] : []))
    this.given += sizeOfAll(footage)
    if (this.given > memoryForThreads()) throw new Error('the footage is too large to be handed out')
    const worker = new Worker(new URL('./edit-thread.ts', import.meta.url), { type: 'module' })
    this.workers.push(worker)
    return new Promise((resolve, reject) => {
      worker.onerror = reject
      worker.onmessage = ({ data }: MessageEvent<ThreadAnswer>) => {
        try {
          if (data === 'taken') {
            this.done++
            this.onFrame()
          } else if ('failure' in data) reject(new Error(data.failure))
          else resolve(data.shots)
        } catch (error) {
          reject(error)
        }
      }
      worker.postMessage(
        order,
        footage.map(({ buffer }) => buffer),
      )
    })
  }
}

const gigabyte = 2 ** 30
/** What a thread needs for each pixel of a frame: 175 MB at 1080p. */
const bytesPerPixel = 85

/** An eighth of what the computer has beyond 4 GB. */
function memoryForThreads(): number {
  const memory = Number(Reflect.get(navigator, 'deviceMemory')) || 8
  return ((memory - 4) * gigabyte) / 8
}

/** Each keeps two cores busy, as one frame is encoded while the next is drawn. */
function mostThreads({ width, height }: Size): number {
  const room = memoryForThreads() / (bytesPerPixel * width * height)
  return Math.floor(Math.min(navigator.hardwareConcurrency / 2, room))
}

function cutAtKeys(whole: Stretch, most: number): Stretch[] {
  const { fps, frames, looks, placed } = whole
  const step = Math.ceil(frames.end / framesBetweenKeys(fps) / most) * framesBetweenKeys(fps)
  const stretches: Stretch[] = []
  for (let first = 0; first < frames.end; first += step) {
    const end = Math.min(first + step, frames.end)
    const within = { first, end }
    stretches.push({
      ...whole,
      frames: within,
      looks: looks.filter(frame => first <= frame && frame < end),
      placed: placed.filter(({ at, dur }) => at < end / fps && at + dur > first / fps),
    })
  }
  return stretches
}

/** With no more of its file than the stretch needs. */
function sent({ visual, ...placed }: PlacedClip, { frames, fps }: Stretch): ThreadOrder['placed'][number] {
  if (visual.kind === 'image') return { ...placed, visual }
  const { open: _, cut, ...facts } = visual
  const sourceTime = (time: number) => placed.from + clamp(time - placed.at, 0, placed.dur) * placed.speed
  const part = cut?.(sourceTime(frames.first / fps), sourceTime(frames.end / fps))
  if (!part) throw new Error('the clip cannot be sent')
  return { ...placed, visual: { ...facts, part } }
}

function joined(pieces: Shots[]): Shots {
  const [first, ...rest] = pieces.map(({ video }) => video)
  if (!first) throw new Error('there are no frames')
  // A file tells only once how its pictures are to be decoded.
  if (rest.some(({ description }) => String(description) !== String(first.description)))
    throw new Error('the pieces differ')
  return {
    video: { ...first, chunks: pieces.flatMap(({ video }) => video.chunks) },
    looks: pieces.flatMap(({ looks }) => looks),
  }
}
