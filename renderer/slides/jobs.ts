import { lookUp } from '../../shared/basics/look-up'
import type { JobPayload, JobResult, JobType, SlidesJob } from '../../shared/slides/jobs'
import { bridge } from './bridge'
import { layOut, showPages, showSlide } from './deck/current-deck'
import { roomForHtml } from './deck/room-for-html'
import { showDrawing } from './drawings/show-drawing'
import { fillPdfForm } from './pdf/change/fill-form'
import { joinPdfParts } from './pdf/change/join-parts'
import { cutPdfPart, findFiguresInPdf, showPdfPage } from './pdf/pdf-jobs'
import { convertToPng } from './pictures/canvas'
import { figureSheet, overview, slideSheet } from './pictures/contact-sheets'
import { templatePages } from './template/own-pages/list-pages'
import { showOwnPage } from './template/own-pages/show-page'

const workers: { [Type in JobType]: (job: JobPayload<Type>) => Promise<JobResult<Type>> } = {
  layout: layOut,
  show: showSlide,
  room: roomForHtml,
  'template:pages': templatePages,
  standing: showOwnPage,
  pages: showPages,
  draw: showDrawing,
  convert: convertToPng,
  sheet: slideSheet,
  overview,
  figsheet: figureSheet,
  'pdf:find': findFiguresInPdf,
  'pdf:part': cutPdfPart,
  'pdf:join': joinPdfParts,
  'pdf:page': showPdfPage,
  'pdf:fill': fillPdfForm,
}

/** Answers every job, and once. A failure leaves the page fit for the next one. */
export async function handleSlidesJob(job: SlidesJob & { id: string }): Promise<void> {
  try {
    const work = lookUp(workers, job.type) as ((job: SlidesJob) => Promise<unknown>) | undefined
    if (!work) throw new Error(`unknown job ${job.type}`)
    bridge().done(job.id, await work(job))
  } catch (error) {
    bridge().fail(job.id, (error instanceof Error && error.message) || String(error))
  }
}
