import { lookUp } from '../../shared/basics/look-up'
import type { JobPayload, JobResult, JobType, StudioJob } from '../../shared/studio/jobs'
import { bridge } from './bridge'
import { runEditJob } from './edit/edit-job'
import { runFramesJob } from './frames-job'
import { RunningJob } from './running-job'
import { runSpeechJob } from './speech-job'

type Worker<Type extends JobType> = (job: JobPayload<Type>, run: RunningJob) => Promise<JobResult<Type>>

const workers: { [Type in JobType]: Worker<Type> } = {
  edit: runEditJob,
  frames: runFramesJob,
  speech: runSpeechJob,
}

/** Jobs by id. Each is here from the moment it arrives, so nothing that is sent to it gets lost. */
export const runningJobs = new Map<string, RunningJob>()

/** Answers every job, and once. A failure leaves the page fit for the next one. */
export async function handleStudioJob(job: StudioJob & { id: string }): Promise<void> {
  const run = new RunningJob(job.id)
  runningJobs.set(job.id, run)
  try {
    const work = lookUp(workers, job.type) as Worker<JobType> | undefined
    if (!work) throw new Error(`unknown job ${job.type}`)
    bridge().done(job.id, await work(job, run))
  } catch (error) {
    bridge().fail(job.id, (error instanceof Error && error.message) || String(error))
  } finally {
    runningJobs.delete(job.id)
  }
}
