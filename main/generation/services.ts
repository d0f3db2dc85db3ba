import type { GenStage } from '../../shared/chat/generation'
import type { RequestUsage } from '../../shared/chat/usage'
import type { MediaSink, Program } from '../shell'
import type { BackgroundGenJobs } from './jobs/background-jobs'
import type { JobSlots } from './jobs/job-slots'
import type { RecentInputs } from './jobs/recent-inputs'
import type { OwedPictures } from './pictures/owed-pictures'

export type { GenInput } from '../chat'

/** What all generations work with. */
export interface Workshop extends Pick<Program, 'platform' | 'settings' | 'attachments' | 'usage'> {
  slots: JobSlots
  background: BackgroundGenJobs
  recent: RecentInputs
  owed: OwedPictures
  /** Every wait between two requests. Rejects when the signal is aborted. */
  pause(ms: number, signal: AbortSignal): Promise<void>
}

/** One picture or video in the making. */
export interface MediaTask {
  workshop: Workshop
  signal: AbortSignal
  /** The task's own, so that the sink knows of nothing else. */
  sink: MediaSink
  progress(report: Progress): void
}

export interface Progress {
  stage: GenStage
  label: string
  pct?: number
  /** The service's number for the job, once it has taken it. */
  taskId?: string
}

export interface MadeMedia {
  /** An attachment's address; the service's own when the file could not be brought here. */
  src: string
  w?: number
  h?: number
  usage: RequestUsage
}
