import type { StudioFrame, StudioOutput } from '../../../shared/studio/jobs'
import { videoTimescale } from '../../../shared/studio/mp4/track'
import { mp4Parts } from '../../../shared/studio/mp4/write-mp4'
import { log } from '../../shell'
import type { Studio } from '../setup'
import type { Animation } from './animation'
import { framesOf } from './animation-page'

export interface AnimationRender {
  /** What plays everywhere. Of a transparent animation, over a checkerboard. */
  preview: StudioOutput
  /** The pieces of a QuickTime file that keeps the transparency. */
  alpha?: Uint8Array[]
  looks: Uint8Array[]
  /** The first that the page's scripts made. */
  errors: string[]
}

interface Rendering {
  looks: number
  signal: AbortSignal
  progress(done: number, total: number): void
}

const mostErrors = 8

export async function renderAnimation(
  studio: Studio,
  animation: Animation,
  { looks, signal, progress }: Rendering,
): Promise<AnimationRender> {
  const { width, height, fps, duration, transparent } = animation
  const count = Math.max(1, Math.round(duration * fps))
  const errors: string[] = []
  const kept: StudioFrame[] = []
  const onError = (message: string) => errors.length < mostErrors && errors.push(message.slice(0, 300))
  async function* frames() {
    let done = 0
    for await (const frame of framesOf(studio, animation, { count, signal, onError })) {
      if (transparent) kept.push(frame)
      yield frame
      progress(++done, count)
    }
  }
  try {
    const job = { width, height, fps, count, format: 'mp4', quality: 'high', checker: transparent, looks } as const
    const made = await studio.window.streamFramesToStudio(job, frames(), { signal })
    return {
      preview: made.out,
      alpha: transparent ? quickTimeOf(kept, animation) : undefined,
      looks: made.looks,
      errors,
    }
  } finally {
    const facts = [transparent && 'transparent', errors.length > 0 && `${errors.length} page errors`]
    log('animation:', `${width}×${height}`, `${count} frames`, ...facts.filter(Boolean))
  }
}

function quickTimeOf(pngs: StudioFrame[], { width, height, fps }: Animation): Uint8Array[] {
  const duration = Math.round(videoTimescale / fps)
  const samples = pngs.map((data, i) => ({ data, pts: i * duration, duration, sync: true }))
  return mp4Parts([{ kind: 'video', codec: 'png', timescale: videoTimescale, width, height, samples }], { qt: true })
}
