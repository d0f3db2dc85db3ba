import type { JobPayload, JobResult, JobType, SlidesJob } from '../../shared/slides/jobs'
import { bridge } from './bridge'
import { layOut, showPages, showSlide } from './deck/current-deck'
import { templateFacts } from './deck/template-facts'
import { showDrawing } from './drawings/show-drawing'
import { convertToPng } from './pictures/canvas'
import { contactSheet } from './pictures/contact-sheet'
import { showOwnPage } from './template/own-pages/draw-page'
import { fitChangedWords } from './template/own-pages/fit-words'

/** Most decks need none of it. */
const forPdfs = () => import('./pdf')

const workers: { [Type in JobType]: (job: JobPayload<Type>) => Promise<JobResult<Type>> } = {
  layout: layOut,
  show: showSlide,
  'template:facts': templateFacts,
  standing: showOwnPage,
  'template:fit': fitChangedWords,
  pages: showPages,
  draw: showDrawing,
  convert: convertToPng,
  sheet: contactSheet,
  'pdf:find': async job => (await forPdfs()).findFiguresInPdf(job),
  'pdf:part': async job => (await forPdfs()).cutPdfPart(job),
  'pdf:join': async job => (await forPdfs()).joinPdfParts(job),
  'pdf:place': async job => (await forPdfs()).finishPrint(job),
  'pdf:page': async job => (await forPdfs()).showPdfPage(job),
  'pdf:fill': async job => (await forPdfs()).fillPdfForm(job),
}

/** Answers every job, and once. A failure leaves the page fit for the next one. */
export async function handleSlidesJob(job: SlidesJob & { id: string }): Promise<void> {
  try {
    const work = workers[job.type] as (job: SlidesJob) => Promise<unknown>
    bridge().done(job.id, await work(job))
  } catch (error) {
    bridge().fail(job.id, (error instanceof Error && error.message) || String(error))
  }
}
