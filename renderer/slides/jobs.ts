/*
 * Hands each job to the worker for its type and sends the result, or the reason for failing, back
 * under the job's id. The code for PDFs is imported when such a job first comes, so a failed
 * import is reported like any other failure.
 */
import type { JobPayload, JobResult, JobType, SlidesJob } from '../../shared/slides/jobs'
import { bridge } from './bridge'
import { layOut, showSlide } from './deck/current-deck'
import { templateFacts } from './deck/template-facts'
import { showDrawing } from './drawings/show-drawing'
import { convertToPng } from './pictures/canvas'
import { contactSheet } from './pictures/contact-sheet'
import { showOwnPage } from './template/own-pages/draw-page'

/** Most decks need none of it. */
const forPdfs = () => import('./pdf/pdf-jobs')

/**
 * The mapped type ties each worker's payload and result to its job type, and a type without a
 * worker doesn't compile.
 */
const workers: { [Type in JobType]: (job: JobPayload<Type>) => Promise<JobResult<Type>> } = {
  layout: layOut,
  show: showSlide,
  'template:facts': templateFacts,
  standing: showOwnPage,
  draw: showDrawing,
  convert: convertToPng,
  sheet: contactSheet,
  'pdf:find': async job => (await forPdfs()).findFiguresInPdf(job),
  'pdf:part': async job => (await forPdfs()).cutPdfPart(job),
  'pdf:page': async job => (await forPdfs()).showPdfPage(job),
}

/** Answers every job, and once. A failure leaves the page fit for the next one. */
export async function handleSlidesJob(job: SlidesJob & { id: string }): Promise<void> {
  try {
    const work = workers[job.type] as (job: SlidesJob) => Promise<unknown>
    // Awaited within the try, so a rejected job reaches the catch before `done` is called.
    bridge().done(job.id, await work(job))
  } catch (error) {
    // An error with an empty message is reported by its name instead.
    bridge().fail(job.id, (error instanceof Error && error.message) || String(error))
  }
}
