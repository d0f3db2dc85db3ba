import type { PictureEdit } from '../../../shared/chat/chat'
import type { RequestUsage } from '../../../shared/chat/usage'
import { mediaKindLabel, mediaMarkdown } from '../../../shared/media/media-markdown'
import { translate } from '../../../shared/texts/translate'
import { type GenerationJob, readAttachment } from '../../chat'
import type { MultipartFile } from '../../models'
import { startMaking } from '../jobs/making'
import { bookMade } from '../media-usage'
import { recentUserPictures } from '../references'
import { withNewsOfMaker } from '../service/call-service'
import { addressIn } from '../service/errors'
import type { MediaTask, Progress, Workshop } from '../services'
import { generateOnce } from '../templates/template-job'
import { pictureFiles, requestPictures } from './images-api'
import { estimatePictureRequest } from './make-picture'

/** The turn's own model makes pictures: they are its answer. */

export async function generateViaTemplate(workshop: Workshop, job: GenerationJob): Promise<true> {
  const { route, prompt, params, references } = job
  const making = makingFor(workshop, job)
  const startedAt = Date.now()
  const src = await generateOnce(making, route, { prompt, params, ...references }).catch(addressIn)
  show(making, job, [src], startedAt, { input: Math.ceil(prompt.length / 2), output: 0, estimated: true })
  return true
}

/** False: there is no picture to show. */
export async function pictureViaImagesApi(workshop: Workshop, job: GenerationJob): Promise<boolean> {
  const { request, route, messages } = job
  const { edit } = request
  const files = edit ? await editFiles(workshop, edit) : pictureFiles(recentUserPictures(messages, 1))
  if (edit && files.length === 0) return false
  const prompt = edit?.prompt || job.prompt || (files.length > 0 ? translate('请基于这张图片生成') : '')
  const making = makingFor(workshop, job)
  const startedAt = Date.now()
  const { srcs, usage } = await withNewsOfMaker(route, workshop, requestPictures(making, route, { prompt }, files))
  show(making, job, srcs, startedAt, usage ?? estimatePictureRequest(route.model.id, prompt, edit ? 1 : files.length))
  return srcs.length > 0
}

function makingFor(workshop: Workshop, { route, signal, emit }: GenerationJob): MediaTask {
  const tell = ({ label, pct }: Progress) => emit({ type: 'progress', label, ...(pct !== undefined && { pct }) })
  return startMaking(workshop, route, signal, tell)
}

async function editFiles({ attachments }: Workshop, edit: PictureEdit): Promise<MultipartFile[]> {
  const picture = await readAttachment(edit.image, attachments)
  const mask = await readAttachment(edit.mask, attachments)
  if (!picture) return []
  return [
    { name: 'image', filename: `image.${picture.ext}`, mime: picture.mime, bytes: picture.bytes },
    ...(mask ? [{ name: 'mask', filename: 'mask.png', mime: 'image/png', bytes: mask.bytes }] : []),
  ]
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
