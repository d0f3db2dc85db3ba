import { doneGenJob, type GenRetryRequest } from '../../shared/chat/generation'
import { type MediaRoute, resolveGenRoute, videoRouteThrough } from '../../shared/media/media-route'
import { translate } from '../../shared/texts/translate'
import { Refusal } from '../../shared/tools/tool-failure'
import { log } from '../shell'
import type { BackgroundSlot } from './jobs/background-jobs'
import { settleOrder } from './orders'
import { makePicture, type PictureOrder } from './pictures/make-picture'
import { readReferenceMedia } from './references'
import { attachTaskId, JobFailed, notFetched } from './service/errors'
import { underWay } from './service/polling'
import type { GenInput, Workshop } from './services'
import { followTicket } from './videos/follow-ticket'
import { findVideoJob } from './videos/video-job'
import { VideoSlot } from './videos/video-slots'

/** Makes one slot of an earlier generation again, in the background. Rejects with words for the user when it can't. */
export async function remakeGenSlot(workshop: Workshop, retry: GenRetryRequest): Promise<void> {
  const { convId, msgId, variantId, genId, index, taskId, anew } = retry
  const target = { convId, msgId, variantId }
  const route = routeNow(workshop, retry)
  const first = { since: Date.now(), taskId } // by which it can be fetched until a new order is taken
  if (route.kind === 'video' && !anew && (await refetchVideo(workshop, route, retry))) return
  const input = await inputOf(workshop, route, retry)
  if (route.kind === 'image') {
    const slot = workshop.background.add({ ...target, genId, index }, first)
    const order = { route, input, convId, signal: slot.signal, ...(!anew && { taskId }) }
    return void remakePicture(workshop, order, slot)
  }
  const order = { genId, route, input, convId, target, background: true, emit() {} }
  void new VideoSlot(workshop, order, index, first).start()
}

/** The very same as before, or what its card has kept of that. */
async function inputOf(workshop: Workshop, route: MediaRoute, retry: GenRetryRequest): Promise<GenInput> {
  const { genId, prompt, params = {} } = retry
  const known = workshop.recent.get(genId)
  if (known) return known
  try {
    const media = await readReferenceMedia(retry, workshop.attachments)
    return await settleOrder(workshop, route, { prompt, params, ...media })
  } catch (error) {
    throw error instanceof Refusal ? new Error(error.card) : error
  }
}

/** As the model is set now: the user may have mended its key or its template for this very try. */
function routeNow({ settings }: Workshop, { kind, providerId, model: modelId }: GenRetryRequest): MediaRoute {
  const having = settings.current.providers.filter(({ models }) => models.some(({ id }) => id === modelId))
  const provider = having.find(({ id }) => id === providerId) ?? having.find(({ enabled }) => enabled)
  const model = provider?.models.find(({ id }) => id === modelId)
  if (!provider || !model) throw new Error(translate('找不到做它的模型了，到「模型服务」里看看它还在不在'))
  const route = resolveGenRoute(settings.current, provider.id, modelId)
  if (route?.kind === kind) return route
  if (kind === 'image') throw new Error(translate('这个图片模型现在用不了'))
  return videoRouteThrough('auto', { provider, model })
}

async function remakePicture(workshop: Workshop, order: PictureOrder, slot: BackgroundSlot): Promise<void> {
  try {
    const made = await makePicture(workshop, order, slot.update)
    slot.end(doneGenJob(made), made.usage)
  } catch (error) {
    slot.end(notFetched(error, order.route.model.id, slot.signal))
  }
}

/** What a service has made, or still makes, is fetched again, not paid for twice. False: there is nothing to fetch. */
async function refetchVideo(workshop: Workshop, route: MediaRoute, retry: GenRetryRequest): Promise<boolean> {
  const { convId, msgId, variantId, genId, index, taskId, prompt, params = {}, booked } = retry
  if (!taskId) return false
  const slot = workshop.background.add(
    { convId, msgId, variantId, genId, index },
    { since: Date.now(), taskId, ...underWay('video', false) },
  )
  try {
    const found = await findVideoJob({ workshop, signal: slot.signal }, route, { prompt, params }, convId, taskId)
    log('video made again: the service has it already —', taskId, '(fetched, not made again)')
    if (booked) found.ticket.booked = true
    slot.handed(found.ticket)
    void followTicket(workshop, found, slot)
  } catch (error) {
    if (error instanceof JobFailed) return false
    slot.end(notFetched(attachTaskId(error, taskId), route.model.id, slot.signal))
  }
  return true
}
