/*
 * Records an animation by passing the page's frames on, one at a time, to the studio window, which
 * encodes them and returns the preview and the looks. Several pages may share the work; if the
 * page turns out to need a single one, the recording starts again from the first frame. For a
 * transparent animation the PNG frames are also kept in memory and become a QuickTime file at the
 * end.
 */
import { availableParallelism, totalmem } from 'node:os'
import type { PageSource } from '../../../desktop'
import type { StudioFrame, StudioOutput } from '../../../shared/studio/jobs'
import { videoTimescale } from '../../../shared/studio/mp4/track'
import { mp4Parts } from '../../../shared/studio/mp4/write-mp4'
import { log } from '../../shell'
import type { Studio } from '../setup'
import type { Animation } from './animation'
import { framesOf, OnlyOnePage } from './animation-page'

export interface AnimationRender {
  /** What plays everywhere. Of a transparent animation, over a checkerboard. */
  preview: StudioOutput
  /** The pieces of a QuickTime file that keeps the transparency. */
  alpha?: Uint8Array[]
  looks: Uint8Array[]
  /** The first that the page's scripts made. */
  errors: string[]
  /** Where all came from that the page has loaded. */
  sources: PageSource[]
}

interface Rendering {
  looks: number
  signal: AbortSignal
  progress(done: number, total: number): void
}

const mostErrors = 8
const gigabyte = 2 ** 30

/** Each page keeps two cores busy and takes half a gigabyte with its browser, whose start some large frames outweigh. */
function pagesFor({ width, height }: Animation, count: number): number {
  // Sets 4 GB aside for the rest and counts 2 GB for each page: 8 GB of memory allow two pages.
  const room = (totalmem() - 4 * gigabyte) / (2 * gigabyte)
  // Five seconds of 1920 × 1080 at 30 fps are worth ten pages before the other limits; a tiny clip
  // is worth less than one.
  const worth = (count * width * height) / 30e6
  // With little memory `room` can be negative, so the result is held to at least one page.
  return Math.max(1, Math.floor(Math.min(4, availableParallelism() / 2, room, worth)))
}

export async function renderAnimation(
  studio: Studio,
  animation: Animation,
  { looks, signal, progress }: Rendering,
): Promise<AnimationRender> {
  const { width, height, fps, duration, transparent } = animation
  const count = Math.max(1, Math.round(duration * fps))
  let errors: string[] = []
  let kept: StudioFrame[] = []
  const sources: PageSource[] = []
  const onSources = (more: PageSource[]) => sources.push(...more)
  // Further errors are dropped and long ones cut, so a page that fails on each tick cannot flood
  // the report.
  const onError = (message: string) => errors.length < mostErrors && errors.push(message.slice(0, 300))
  async function* frames(pages: number) {
    // A second recording runs this generator anew. Without the reset its errors and PNGs would be
    // added to those of the broken first one. The sources are not reset, so they cover both.
    errors = []
    kept = []
    let done = 0
    for await (const frame of framesOf(studio, animation, { count, signal, onError, onSources }, pages)) {
      if (transparent) kept.push(frame)
      yield frame
      // Runs when the next frame is asked for, so a frame counts once the studio has taken it.
      progress(++done, count)
    }
  }
  const job = { width, height, fps, count, format: 'mp4', quality: 'high', checker: transparent, looks } as const
  const record = (pages: number) => studio.window.streamFramesToStudio(job, frames(pages), { signal })
  try {
    // One retry, and for this error alone; others, a stop included, go on to the caller.
    const made = await record(pagesFor(animation, count)).catch(error => {
      if (error instanceof OnlyOnePage) return record(1)
      throw error
    })
    return {
      preview: made.out,
      alpha: transparent ? quickTimeOf(kept, animation) : undefined,
      looks: made.looks,
      errors,
      sources,
    }
  } finally {
    // Logged after a failure too.
    const facts = [transparent && 'transparent', errors.length > 0 && `${errors.length} page errors`]
    log('animation:', `${width}×${height}`, `${count} frames`, ...facts.filter(Boolean))
  }
}

function quickTimeOf(pngs: StudioFrame[], { width, height, fps }: Animation): Uint8Array[] {
  const duration = Math.round(videoTimescale / fps)
  // Each PNG stands alone, so each sample can be a starting point. The times are multiples of the
  // rounded duration, which leaves no gaps or overlaps.
  const samples = pngs.map((data, i) => ({ data, pts: i * duration, duration, sync: true }))
  return mp4Parts([{ kind: 'video', codec: 'png', timescale: videoTimescale, width, height, samples }], { qt: true })
}
