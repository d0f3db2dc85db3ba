import { type GenJob, queuedGenJob } from '../../../shared/chat/generation'
import type { RequestUsage } from '../../../shared/chat/usage'
import type { MediaRoute } from '../../../shared/media/media-route'
import { estimatePictureTokens, estimateTokens } from '../../../shared/models/token-estimate'
import { translate } from '../../../shared/texts/translate'
import { HttpError, isBrokenOff, isEndedByService, isEndpointMissing, taskIdOf } from '../../models'
import { log } from '../../shell'
import { startMaking } from '../jobs/making'
import { runWithProviderSlot } from '../jobs/provider-slot'
import { bookMade } from '../media-usage'
import { withNewsOfMaker } from '../service/call-service'
import { addressIn, MediaApiError, ResultGone, ResultRefused, ResultUnreached, realReason } from '../service/errors'
import { fetchResult, makerOf } from '../service/fetch-result'
import { underWay } from '../service/polling'
import type { GenInput, MadeMedia, MediaTask, Workshop } from '../services'
import { generateOnce } from '../templates/template-job'
import { callImagesApi, type PictureAttempt } from './images-api'
import { pictureViaChat } from './picture-via-chat'

export interface PictureOrder {
  route: MediaRoute
  input: GenInput
  convId: string | undefined
  signal: AbortSignal
  /** Of an earlier order for this picture. What came of that is paid for. */
  taskId?: string
  /** No card keeps the number of its task, by which a button could fetch it later. */
  isForgotten?: boolean
}

/** Makes one picture when its service has a place for it. `tell` hears when it has to wait, and when that is over. */
export function makePicture(
  workshop: Workshop,
  order: PictureOrder,
  tell: (change: Partial<GenJob>) => void,
): Promise<MadeMedia> {
  const making = startMaking(workshop, order.route, order.signal, report => {
    if (report.stage === 'full') tell({ status: 'running', ...report })
    else if (report.taskId) tell({ taskId: report.taskId }) // by which it can be fetched whatever happens now
  })
  let hasWaited = false
  const onWait = () => {
    hasWaited = true
    tell(queuedGenJob())
  }
  return runWithProviderSlot(making, order.route.provider, onWait, () => {
    if (hasWaited) tell({ status: 'running', ...underWay('image', false) })
    return makeOnePicture(making, order)
  })
}

/** What a request for a picture costs where the service doesn't say. */
export function estimatePictureRequest(model: string, prompt: string, pictures: number): RequestUsage {
  return {
    input: estimateTokens(prompt) + pictures * estimatePictureTokens(model, 1024, 1024),
    output: 0,
    estimated: true,
  }
}

async function makeOnePicture(making: MediaTask, order: PictureOrder): Promise<MadeMedia> {
  const { route, input, convId } = order
  const startedAt = Date.now()
  const { srcs, usage, said = '' } = await fetchOrOrder(making, order)
  const [src] = srcs // also after a stop: it is paid for, and its conversation has to know the file
  if (!src) {
    const message = said
      ? translate('图片模型没有画出图片，它说：{0}', said.slice(0, 160))
      : translate('图片模型没有返回图片')
    throw new MediaApiError(0, said.slice(0, 2000), message)
  }
  const tokens = usage ?? estimatePictureRequest(route.model.id, input.prompt, input.images.length)
  return { src, ...bookMade(making, { route, convId, startedAt, tokens }) }
}

/** What was paid for by an earlier order of the very same, and did not come, goes before a new one. */
export async function fetchOrOrder(
  making: MediaTask,
  order: PictureOrder,
  way = wayOf(order.route),
): Promise<PictureAttempt> {
  return (await fetchEarlier(making, order)) ?? (await orderPicture(making, order, way))
}

async function orderPicture(making: MediaTask, order: PictureOrder, way: Way): Promise<PictureAttempt> {
  const { route, input, taskId, isForgotten } = order
  try {
    return await withNewsOfMaker(route, making.workshop, way(making, route, input, taskId))
  } catch (error) {
    const isKept = taskIdOf(error) !== undefined && !isForgotten
    if (isKept || !(error instanceof ResultRefused)) throw error
    if (error instanceof ResultUnreached) return { srcs: [error.url], usage: null }
    making.workshop.owed.add(order, error.url)
    throw error
  }
}

/** Null: none is owed, or there is none any more. */
async function fetchEarlier(making: MediaTask, order: PictureOrder): Promise<PictureAttempt | null> {
  const { owed } = making.workshop
  const url = owed.take(order)
  if (!url) return null
  try {
    const maker = makerOf(order.route.provider)
    return { srcs: [await fetchResult(making, maker, 'image', url).catch(addressIn)], usage: null }
  } catch (error) {
    if (error instanceof ResultGone) return null
    owed.add(order, url)
    throw error
  }
}

type Way = (making: MediaTask, route: MediaRoute, input: GenInput, taskId?: string) => Promise<PictureAttempt>

function wayOf({ template, api, model }: MediaRoute): Way {
  if (template) return byTemplate
  if (api === 'openai' || /gpt-image|dall-?e/i.test(model.id)) return imagesApiFirst
  return api === 'chat' ? pictureViaChat : chatFirst
}

const byTemplate: Way = async (...asked) => ({ srcs: [await generateOnce(...asked)], usage: null })

const imagesApiFirst: Way = (making, route, input) =>
  callImagesApi(making, route, input).catch(error => {
    if (!isEndpointMissing(error)) throw error
    log('images API not available for', route.model.id, '— asking through chat')
    return pictureViaChat(making, route, input).catch(second => Promise.reject(realReason(error, second)))
  })

const chatFirst: Way = async (making, route, input) => {
  let attempt: PictureAttempt
  try {
    attempt = await pictureViaChat(making, route, input)
  } catch (error) {
    const isAnswer = isBrokenOff(error) || isEndedByService(error)
    if (!(error instanceof HttpError) || [401, 403].includes(error.status) || isAnswer) throw error
    log('chat route refused', route.model.id, `(${error.status}) — trying the Images API`)
    return callImagesApi(making, route, input).catch(second => Promise.reject(realReason(error, second)))
  }
  if (attempt.srcs.length > 0) return attempt
  const second = await callImagesApi(making, route, input).catch(error => {
    if (error instanceof ResultRefused) throw error
    return null // what the model said explains more
  })
  return second?.srcs.length ? second : attempt
}
