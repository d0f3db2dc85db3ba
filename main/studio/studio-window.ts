import { access, constants } from 'node:fs/promises'
import { FileBytes, type Page } from '../../desktop'
import { lookUp } from '../../shared/basics/look-up'
import { studioPage } from '../../shared/helper-pages/studio'
import {
  cancelledMessage,
  type FramesJob,
  type JobPayload,
  type JobResult,
  type JobType,
  type StudioFrame,
  type StudioJob,
  type StudioResult,
} from '../../shared/studio/jobs'
import { WakeUp } from '../../shared/studio/wake-up'
import { answerHelperPage, JobPage, type Program, tellHelperPage } from '../shell'

/** What a job fails with when its caller has stopped it. */
export class StudioCancelled extends Error {}

export interface StudioOptions {
  /** The files that the job may read, by key. */
  paths?: Record<string, string>
  signal?: AbortSignal
  progress?(stage: string, done: number, total: number): void
}

interface JobAtWork extends StudioOptions {
  id: string
  page: Page
  /** How many of its frames the encoder has. */
  acked: number
  ended: boolean
  /** Of `acked` and `ended`. */
  news: WakeUp
}

/** A job that is asked to stop has this long. Then its page is closed. */
const cancelWithin = 3000
const framesAhead = 3

/** The hidden page that decodes, composes and encodes: one job at a time, in the order in which they were given. */
export class StudioWindow {
  private readonly jobs: JobPage<StudioJob, JobResult<JobType>>
  private current: JobAtWork | null = null

  constructor(program: Pick<Program, 'platform' | 'appDir' | 'onMainWindowClosed'>) {
    this.jobs = new JobPage(program, {
      table: studioPage,
      name: 'the video studio',
      look: { size: { width: 320, height: 240 } },
      idleMs: Number(process.env.TAVRIN_STUDIO_IDLE_MS) || 90_000,
      goneMessage: reason => (reason === 'oom' ? 'out of memory' : undefined),
    })
    answerHelperPage(program.platform.channels, studioPage, {
      ...this.jobs.handlers,
      read: (from, id, key, part) => fileBytes(lookUp(this.jobOf(from, id)?.paths ?? {}, key), part),
      progress: (from, id, ...report) => this.jobOf(from, id)?.progress?.(...report),
      ack: (from, id, index) => {
        const job = this.jobOf(from, id)
        if (!job) return
        job.acked = Math.max(job.acked, index + 1)
        job.news.wake()
      },
    })
  }

  runStudio<Type extends JobType>(
    job: { type: Type } & JobPayload<Type>,
    options: StudioOptions,
  ): Promise<JobResult<Type>> {
    return this.run(job as StudioJob, options) as Promise<JobResult<Type>>
  }

  /** The frames are asked for when the job's turn has come, and no faster than they are encoded. */
  streamFramesToStudio(
    job: FramesJob,
    frames: AsyncIterable<StudioFrame>,
    options: StudioOptions,
  ): Promise<StudioResult> {
    return this.run({ type: 'frames', ...job }, options, atWork =>
      feed(atWork, frames, job.count),
    ) as Promise<StudioResult>
  }

  /** A failure of `beside`, which runs while the job does, holds over that of the job. */
  private async run(job: StudioJob, options: StudioOptions, beside?: (job: JobAtWork) => Promise<void>) {
    const { signal } = options
    if (this.jobs.isBusy) options.progress?.('wait', 0, 1)
    try {
      return await this.jobs.use(async ({ page, start }) => {
        signal?.throwIfAborted()
        const { id, result, giveUp } = start(job)
        const atWork: JobAtWork = { ...options, id, page, acked: 0, ended: false, news: new WakeUp() }
        const cancel = () => {
          tellHelperPage(page, studioPage.hears.onCancel, id)
          setTimeout(() => giveUp(new StudioCancelled()), cancelWithin).unref()
        }
        const ended = result.finally(() => {
          signal?.removeEventListener('abort', cancel)
          this.current = null
          atWork.ended = true
          atWork.news.wake()
        })
        this.current = atWork
        signal?.addEventListener('abort', cancel)
        const [fed] = await Promise.allSettled([beside?.(atWork), ended])
        if (fed.status === 'rejected') throw fed.reason
        signal?.throwIfAborted() // what was finished just after the stop is not wanted either
        return ended
      }, signal)
    } catch (error) {
      const cancelled = signal?.aborted || (error instanceof Error && error.message === cancelledMessage)
      throw cancelled ? new StudioCancelled() : error
    }
  }

  private jobOf(from: Page, id: string): JobAtWork | null {
    return this.current?.page === from && this.current.id === id ? this.current : null
  }
}

async function feed(job: JobAtWork, frames: AsyncIterable<StudioFrame>, count: number): Promise<void> {
  const send = (index: number, frame: StudioFrame | null) =>
    tellHelperPage(job.page, studioPage.hears.onFrame, job.id, index, frame)
  let sent = 0
  try {
    for await (const frame of frames) {
      await job.news.until(() => job.ended || sent - job.acked < framesAhead)
      if (job.ended) return
      send(sent++, frame)
    }
  } finally {
    if (sent < count && !job.ended) send(sent, null) // or the job would wait for ever
  }
}

/** Files arrive in the page as bytes, without passing this process. */
async function fileBytes(path: string | undefined, part: FileBytes['part']): Promise<FileBytes | null> {
  if (!path) return null
  return access(path, constants.R_OK).then(
    () => new FileBytes(path, part),
    () => null,
  )
}
