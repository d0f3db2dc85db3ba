/*
 * Answers a chat turn whose own model makes pictures. Both ways in order through `fetchOrOrder`,
 * which first tries a picture that is still owed, and then hand over to `show`. That writes the
 * addresses into the answer as Markdown and reports the usage last. Booking empties the sink, so
 * it has to come after the files are stored.
 */
import type { RequestUsage } from '../../../shared/chat/usage'
import { mediaKindLabel, mediaMarkdown } from '../../../shared/media/media-markdown'
import { translate } from '../../../shared/texts/translate'
import type { GenerationJob } from '../../chat'
import { startMaking } from '../jobs/making'
import { bookMade } from '../media-usage'
import type { MediaTask, Progress, Workshop } from '../services'
import { callImagesApi } from './images-api'
import { estimatePictureRequest, fetchOrOrder, type PictureOrder } from './make-picture'

/** The turn's own model makes pictures: they are its answer. */

export async function generateViaTemplate(workshop: Workshop, job: GenerationJob): Promise<true> {
  const { input } = job
  const making = makingFor(workshop, job)
  const startedAt = Date.now()
  const { srcs } = await fetchOrOrder(making, orderOf(job))
  // A template brings no usage, so half the prompt's characters stand in, rounded up: 7 characters
  // count as 4 tokens. Booking adds the tokens of the drawn pictures.
  show(making, job, srcs, startedAt, { input: Math.ceil(input.prompt.length / 2), output: 0, estimated: true })
  return true
}

/** False: there is no picture to show. */
export async function pictureViaImagesApi(workshop: Workshop, job: GenerationJob): Promise<boolean> {
  const { route } = job
  const prompt = job.input.prompt || (job.input.images.length > 0 ? translate('请基于这张图片生成') : '')
  // Empty params mean that no ratio is asked for, neither as a field nor in words.
  const input = { ...job.input, prompt, params: {} }
  const making = makingFor(workshop, job)
  const startedAt = Date.now()
  const { srcs, usage } = await fetchOrOrder(making, orderOf({ ...job, input }), callImagesApi)
  // Runs without a picture too, so the request is still booked when the caller gets false.
  show(making, job, srcs, startedAt, usage ?? estimatePictureRequest(route.model.id, prompt, input.images.length))
  return srcs.length > 0
}

function orderOf({ route, input, request, signal }: GenerationJob): PictureOrder {
  // `isForgotten` sends a refused result to the owed pictures even where the error carries a task
  // id.
  return { route, input, convId: request.convId, signal, isForgotten: true }
}

function makingFor(workshop: Workshop, { route, signal, emit }: GenerationJob): MediaTask {
  const tell = ({ label, pct }: Progress) => emit({ type: 'progress', label, ...(pct !== undefined && { pct }) })
  return startMaking(workshop, route, signal, tell)
}

function show(
  making: MediaTask,
  { route, request, emit }: GenerationJob,
  srcs: string[],
  startedAt: number,
  tokens: RequestUsage,
): void {
  for (const src of srcs) emit({ type: 'text', delta: mediaMarkdown(src, mediaKindLabel(route.kind)) })
  emit({ type: 'usage', usage: bookMade(making, { route, convId: request.convId, startedAt, tokens }).usage })
}
