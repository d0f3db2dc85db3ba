/*
 * Submits a video order, asks after it until it ends and stores the result. submitVideo first
 * uploads the references where the service takes them, then answers the job's id with the first
 * reply. finishVideo starts from that reply, polls while it isn't done and fetches the file from
 * the address given or from the job's content path. askForVideo asks a single time about a job
 * known by its id. Both read the state through isDone, which throws for a failed job.
 */
import { isWebAddress, originOf } from '../../../shared/basics/addresses'
import type { GenParams } from '../../../shared/chat/generation'
import type { MediaRoute } from '../../../shared/media/media-route'
import { translate } from '../../../shared/texts/translate'
import { isAccountRelay } from '../../account'
import type { MediaFile, ReferenceMedia } from '../../chat'
import { joinApiUrl } from '../../models'
import { tooManyPictures } from '../orders'
import { pickPath, pickPercentage, pickText, reasonIn } from '../service/answers'
import { type Asking, callService, postForm, postJson, type Service } from '../service/call-service'
import { failureIn, JobFailed, MediaApiError, ResultGone, ResultUnreached } from '../service/errors'
import { fetchResult, fetchVideoContent, makerOf } from '../service/fetch-result'
import {
  assertUnderWay,
  doneStates,
  downloading,
  failedStates,
  PollMisses,
  pollTimeoutMs,
  statusOf,
  underWay,
} from '../service/polling'
import type { GenInput, MediaTask } from '../services'

/** The "/videos" interface, which many services have taken over, each with fields of its own. */

const pollEveryMs = 4000

/** Answers the task's id, and the service's words, which may already say that it is done. */
export async function submitVideo(
  making: MediaTask,
  route: MediaRoute,
  input: GenInput,
): Promise<{ id: string; answer: unknown }> {
  const answer = await callService(making, route.provider, '/videos', await requestOf(making, route, input))
  // Services put the id in different places. Without one the job can't be followed, so even a
  // reply that came without an error counts as a failure here, with the service's own reason if it
  // gave one.
  const id = pickText(answer, 'id|task_id|data.id')
  if (!id) {
    const reason = reasonIn(answer)
    throw failureIn(answer, reason ? translate('生成失败：{0}', reason) : translate('视频接口没有返回结果'), 0)
  }
  return { id, answer }
}

/** Answers the stored video's address, and what the service said last. */
export async function finishVideo(
  making: MediaTask,
  service: Service,
  id: string,
  first: unknown,
): Promise<{ src: string; answer: unknown }> {
  const answer = await pollVideo(making, service, id, first)
  making.progress(downloading('video'))
  const url = pickText(answer, 'video_url|result_url|url|result.url|data.url|data.video_url')
  const maker = makerOf(service)
  // A function, as the content path is asked only when the reply has no address or fetching from
  // that address fails.
  const copy = () => fetchVideoContent(making, maker, joinApiUrl(service.baseURL, `${videoPath(id)}/content`))
  if (!url) return { src: await copy(), answer }
  // When both ways fail, the choice of error matters. If the address couldn't be reached for now
  // and the copy is gone, the first error is thrown, so the video isn't taken for lost.
  const src = await fetchResult(making, maker, 'video', url).catch(first =>
    // Many services have no copy. What may still come from the first address is not gone.
    copy().catch(second =>
      Promise.reject(second instanceof ResultGone || first instanceof ResultUnreached ? first : second),
    ),
  )
  return { src, answer }
}

/** What the service says of an earlier job. Throws unless it has the result or is at work on it. */
export async function askForVideo(asking: Asking, service: Service, id: string): Promise<unknown> {
  const answer = await callService(asking, service, videoPath(id), { timeoutMs: pollTimeoutMs })
  // isDone has already thrown if the job failed, so what is left to rule out is a status that
  // doesn't show work going on.
  if (!isDone(answer)) assertUnderWay(answer, pickText(answer, 'status'))
  return answer
}

function videoPath(id: string): string {
  // Encoding keeps the id within one part of the path: "a/b" becomes "a%2Fb".
  return `/videos/${encodeURIComponent(id)}`
}

async function pollVideo(making: MediaTask, service: Service, id: string, first: unknown): Promise<unknown> {
  const { workshop, signal, progress } = making
  const misses = new PollMisses()
  let answer = first
  // This test stands outside the try, so a failed job ends the loop at once and isn't counted as a
  // missed answer. A first reply that is already done skips the polling.
  while (!isDone(answer)) {
    await workshop.pause(pollEveryMs, signal)
    try {
      answer = await callService(making, service, videoPath(id), { timeoutMs: pollTimeoutMs })
      misses.answered()
      const isMaking = /progress|running|processing/i.test(pickText(answer, 'status'))
      if (!hasEnded(answer)) progress(underWay('video', !isMaking, pickPercentage(answer, 'progress')))
    } catch (error) {
      // A stop also shows up as a failed call. It has to leave the loop here, or it would be taken
      // for a miss.
      signal.throwIfAborted()
      // Being signed out is not a miss, so the polling goes on until the user signs in again or
      // the job is stopped.
      const isSignedOut = statusOf(error) === 401 && isAccountRelay(service.baseURL)
      if (isSignedOut) progress({ stage: 'signedOut', label: translate('登录 Tavrin 账号后接着取回视频') })
      else misses.failed(error)
    }
  }
  return answer
}

/**
 * Unlike isDone, this doesn't throw for a failed job. Inside the polling's try, such a throw would
 * be caught as a miss.
 */
function hasEnded(answer: unknown): boolean {
  return [doneStates, failedStates].some(states => states.test(pickText(answer, 'status')))
}

/** Throws when the job has failed. */
function isDone(answer: unknown): boolean {
  const status = pickText(answer, 'status')
  if (!failedStates.test(status)) return doneStates.test(status)
  const reason = pickText(answer, 'error.message|error|fail_reason') || translate('服务商没有说明原因')
  // The whole answer is kept as the error's detail. A refunded value that is missing or not a
  // number counts as 0.
  throw Object.assign(new JobFailed(400, JSON.stringify(answer), translate('生成失败：{0}', reason)), {
    refunded: Number(pickPath(answer, 'refunded')) || 0,
  })
}

async function requestOf(making: MediaTask, route: MediaRoute, input: GenInput) {
  const { provider, model } = route
  const hasClips = input.videos.length + input.audios.length > 0
  const uploaded = await uploadReferences(making, provider, input)
  // Clips can be sent only as uploaded addresses, since the form below has room for a single
  // picture and nothing else.
  if (hasClips && !uploaded) {
    throw new MediaApiError(
      400,
      '',
      translate('「{0}」的视频接口没法接收参考视频或音频（只能带一张参考图），去掉视频、音频再试。', model.id),
    )
  }
  const fields = { model: model.id, prompt: input.prompt, ...settingsOf(input.params) }
  const [picture, ...others] = input.images
  // Checked before the form is built, as otherwise the other pictures would be dropped without a
  // word.
  if (others.length > 0 && !uploaded) throw tooManyPictures(route, 1, input.images.length)
  if (picture && !uploaded) return postForm(fields, [referenceFile('input_reference', picture)])
  const seconds = Number(input.params.duration)
  // JSON carries the length as a number: "8" from settingsOf becomes 8 in both fields. A duration
  // that isn't a positive number stays as the text it was.
  return postJson({ ...fields, ...(seconds > 0 && { seconds, duration: seconds }), ...uploaded })
}

/**
 * The length goes out under two names, and a ratio of "adaptive" is not sent.
 */
function settingsOf({ resolution, ratio, duration }: GenParams): Record<string, string> {
  return {
    ...(resolution && { resolution }),
    ...(ratio && ratio !== 'adaptive' && { aspect_ratio: ratio }),
    ...(duration && { seconds: duration, duration }),
  }
}

/** Addresses by kind of medium. Null: there is nothing to upload, or the service takes no uploads. */
async function uploadReferences(
  making: MediaTask,
  service: Service,
  media: ReferenceMedia,
): Promise<Record<string, string[]> | null> {
  if (isAccountRelay(service.baseURL)) return null
  const uploaded: Record<string, string[]> = {}
  const isNone = () => Object.keys(uploaded).length === 0
  // The first file decides. If it gets no address, the answer is null and the caller goes on
  // without uploads. If a later one fails, say the second of three, the order is given up, as the
  // video would otherwise be made without it.
  for (const kind of ['images', 'videos', 'audios'] as const) {
    for (const file of media[kind]) {
      const url = await uploadReference(making, service, file)
      if (url) uploaded[kind] = [...(uploaded[kind] ?? []), url]
      else if (isNone()) return null
      else throw new MediaApiError(0, '', translate('有素材没能传给服务商，所以没有生成'))
    }
  }
  return isNone() ? null : uploaded
}

async function uploadReference(making: MediaTask, service: Service, file: MediaFile): Promise<string | null> {
  // The upload path starts at the root of the host, so a path such as "/v1" in the service's
  // address is cut off.
  const host = { ...service, baseURL: originOf(service.baseURL) }
  const answer = await callService(
    making,
    host,
    '/api/upload/video',
    postForm({}, [referenceFile('file', file)]),
  ).catch(
    () => making.signal.throwIfAborted(), // most services have no such address
  )
  const url = pickText(answer, 'url|data.url')
  // Some text in the url field is not enough: anything but a web address counts as no upload.
  return isWebAddress(url) ? url : null
}

function referenceFile(name: string, { bytes, mime, ext }: MediaFile) {
  // The file's own name is not sent. One without an extension goes out as "reference.bin".
  return { name, filename: `reference.${ext || 'bin'}`, mime, bytes }
}
