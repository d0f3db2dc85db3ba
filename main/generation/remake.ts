import { doneGenJob, type GenRetryRequest, type GenTarget, stoppedGenJob } from '../../shared/generation'
import { type MediaRoute, resolveGenRoute, videoRouteThrough } from '../../shared/media/media-route'
import { translate } from '../../shared/texts/translate'
import { isAccountRelay } from '../account'
import { readReferenceMedia } from '../chat'
import { log } from '../shell'
import type { GenTicket } from './jobs/ticket'
import { makePicture } from './pictures/make-picture'
import { pickText } from './service/answers'
import { callService } from './service/call-service'
import { explainGenError, failedGenJob } from './service/errors'
import { downloading, underWay } from './service/polling'
import type { GenInput, Makers } from './services'
import { followTicket } from './videos/follow-ticket'
import { ticketOf } from './videos/video-job'
import { VideoSlot } from './videos/video-slots'
import { videoPath } from './videos/videos-api'

/** Makes one slot of an earlier generation again, in the background. Rejects with words for the user when it can't. */
export async function remakeGenSlot(makers: Makers, retry: GenRetryRequest): Promise<void> {
  const { convId, msgId, variantId, genId, index, prompt, params = {} } = retry
  const target = { convId, msgId, variantId }
  const route = routeNow(makers, retry)
  const input = makers.recent.get(genId) ?? { prompt, params, ...(await readReferenceMedia(retry, makers.attachments)) }
  if (route.kind === 'image') return void remakePicture(makers, route, input, { ...target, genId, index })
  if (await refetchFinishedVideo(makers, route, retry)) return
  const order = { genId, route, input, convId, target, background: true, emit() {} }
  void new VideoSlot(makers, order, index, { since: Date.now() }).start()
}

/** As the model is set now: the user may have mended its key or its template for this very try. */
function routeNow({ settings }: Makers, { kind, providerId, model: modelId }: GenRetryRequest): MediaRoute {
  const having = settings.current.providers.filter(({ models }) => models.some(({ id }) => id === modelId))
  const provider = having.find(({ id }) => id === providerId) ?? having.find(({ enabled }) => enabled)
  const model = provider?.models.find(({ id }) => id === modelId)
  if (!provider || !model) throw new Error(translate('找不到做它的模型了，到「模型服务」里看看它还在不在'))
  const route = resolveGenRoute(settings.current, provider.id, modelId)
  if (route?.kind === kind) return route
  if (kind === 'image') throw new Error(translate('这个图片模型现在用不了'))
  return videoRouteThrough('auto', { provider, model })
}

async function remakePicture(makers: Makers, route: MediaRoute, input: GenInput, target: GenTarget): Promise<void> {
  const { signal, update, end } = makers.background.add(target, { since: Date.now() })
  const model = route.model.id
  try {
    const made = await makePicture(makers, { route, input, convId: target.convId, signal }, update)
    end(doneGenJob(made), made.usage)
  } catch (error) {
    end(
      signal.aborted ? stoppedGenJob() : failedGenJob('slot made again failed:', model, explainGenError(error, model)),
    )
  }
}

/** The account's relay keeps what it has made: such a video is fetched again, not paid for twice. */
async function refetchFinishedVideo(makers: Makers, route: MediaRoute, retry: GenRetryRequest): Promise<boolean> {
  const { convId, msgId, variantId, genId, index, taskId } = retry
  if (!taskId || !isAccountRelay(route.provider.baseURL)) return false
  const asking = { makers, signal: AbortSignal.timeout(20_000) }
  const answer = await callService(asking, route.provider, videoPath(taskId)).catch(() => null) // then it is made anew
  const status = pickText(answer, 'status')
  if (!['completed', 'queued', 'in_progress'].includes(status)) return false
  log('video made again: the server has it already —', taskId, status, '(fetched, not made again)')
  const ticket: GenTicket = { ...ticketOf(route, retry, convId), via: 'videos', id: taskId }
  const state = status === 'completed' ? downloading('video') : underWay('video', false)
  const slot = makers.background.add({ convId, msgId, variantId, genId, index }, { since: Date.now(), ...state })
  slot.handed(ticket)
  void followTicket(makers, ticket, slot, answer)
  return true
}
