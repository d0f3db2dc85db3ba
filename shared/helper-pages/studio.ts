import { ask } from '../channels/row'
import type { JobResult, JobType, StudioFrame, StudioJob } from '../studio/jobs'
import { jobRows } from './jobs'
import { type HelperTable, message } from './table'

const jobs = jobRows<StudioJob, JobResult<JobType>>('studio')

export const studioPage = {
  kind: 'studio',
  asks: {
    /** A file of the job, or a part of it up to the byte at `end`. Null when it can't be had. */
    read: ask<[id: string, key: string, part?: { start: number; end: number }], Uint8Array | null>('studio:read'),
  },
  says: {
    ...jobs.says,
    progress: message<[id: string, stage: string, done: number, total: number]>('studio:progress'),
    /** The frame of this index is with the encoder: there is room for another. */
    ack: message<[id: string, index: number]>('studio:ack'),
  },
  hears: {
    ...jobs.hears,
    /** Null: no more will come. */
    onFrame: message<[id: string, index: number, frame: StudioFrame | null]>('studio:frame'),
    onCancel: message<[id: string]>('studio:cancel'),
  },
} satisfies HelperTable
