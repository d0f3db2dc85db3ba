import { clamp } from '../../../shared/basics/values'
import type { GenParams } from '../../../shared/chat/generation'
import type { MediaRoute } from '../../../shared/media/media-route'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { isPicturePart } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { isEndpointMissing, technicalReason } from '../../models'
import { log } from '../../shell'
import type { Generation, GenerationJob, ReferenceMedia } from '../generation'
import type { RunningTurn } from '../state/running-turn'
import type { TurnEnd } from '../state/turn-course'

/** Models that make pictures or videos are often asked in other ways than by a chat request. */

/** Makes the media before any chat request, when the service has an interface for that. Null: ask by chat. */
export async function generateDirectly(turn: RunningTurn): Promise<TurnEnd | null> {
  const road = roadOf(turn)
  if (!road) return null
  const { generation, route } = road
  const edited = isPictureEdit(turn) ? await editPicture(turn, road) : null
  if (edited) return edited === 'by chat' ? null : edited
  const isOwn = route.template !== undefined
  if (!isOwn && route.api !== 'openai') return null
  let job: GenerationJob | undefined
  try {
    job = await jobOf(turn, road)
    const made =
      route.kind === 'video'
        ? await generation.startDirectVideoGeneration(job)
        : await (isOwn ? generation.generateViaTemplate(job) : generation.pictureViaImagesApi(job))
    return made ? { type: 'done' } : nothingMade(route)
  } catch (error) {
    return failedEnd(turn, road, error, job?.input)
  }
}

/** The chat request has failed or brought nothing; an interface for media may do better. Null: there is none. */
export async function generateInsteadOfChat(turn: RunningTurn): Promise<TurnEnd | null> {
  const road = roadOf(turn)
  if (!road || road.route.api === 'chat') return null
  const { generation, route } = road
  try {
    const job = await jobOf(turn, road)
    const made = await (route.kind === 'video'
      ? generation.startDirectVideoGeneration(job)
      : generation.pictureViaImagesApi(job))
    return made ? { type: 'done' } : null
  } catch (error) {
    if (isMissing(error) && !turn.signal.aborted) return null
    return failedEnd(turn, road, error)
  }
}

/** What the user asked for by buttons, in words, for a media model that is asked by chat. */
export function withGenerationPrompt(messages: readonly ProviderMessage[], prompt: string, params: GenParams) {
  const wishes = [
    params.resolution,
    params.ratio !== 'adaptive' && params.ratio,
    params.duration && translate('{0} 秒', params.duration),
  ].filter(wish => typeof wish === 'string' && wish)
  const text = wishes.length > 0 ? prompt + translate('（{0}）', wishes.join(translate('，'))) : prompt
  const last = messages.findLastIndex(message => message.role === 'user')
  return messages.map((message, i): ProviderMessage => {
    if (i !== last || message.role !== 'user') return message
    if (typeof message.content === 'string') return { ...message, content: text }
    return { ...message, content: [{ type: 'text', text }, ...message.content.filter(part => part.type !== 'text')] }
  })
}

interface Road {
  generation: Generation
  route: MediaRoute
}

function roadOf({ engine, isMedia, settings, request }: RunningTurn): Road | null {
  const { generation } = engine
  const route = isMedia && generation.resolveGenRoute(settings, request.providerId, request.model)
  return route ? { generation, route } : null
}

function isPictureEdit({ request, messages }: RunningTurn): boolean {
  if (!/gpt-?image|dall-?e/i.test(request.model)) return false
  const asked = messages.findLast(message => message.role === 'user')?.content
  return (
    request.edit !== undefined || (Array.isArray(asked) && asked.some(part => isPicturePart(part) && !part._tavrin))
  )
}

/** Null: only the service's own interface takes pictures. Without one, it gets them by chat. */
async function editPicture(turn: RunningTurn, road: Road): Promise<TurnEnd | 'by chat' | null> {
  const { generation, route } = road
  try {
    const job = await jobOf(turn, { generation, route: { ...route, template: undefined } })
    return (await generation.pictureViaImagesApi(job)) ? { type: 'done' } : nothingMade(route)
  } catch (error) {
    if (turn.signal.aborted) return { type: 'aborted' }
    if (!isMissing(error)) return failedEnd(turn, road, error)
    log('no picture editing at', turn.request.baseURL, technicalReason(error))
    if (route.template) return null // its own interface takes pictures, too
    turn.notice(translate('这个服务不支持图片编辑接口，已改用对话接口发送图片，效果取决于服务商是否把图片转交给模型'))
    return 'by chat'
  }
}

function isMissing(error: unknown): boolean {
  if (error instanceof Error && 'taskId' in error) return false // it has taken the job
  return isEndpointMissing(error)
}

function failedEnd(turn: RunningTurn, { generation }: Road, error: unknown, references?: ReferenceMedia): TurnEnd {
  if (turn.signal.aborted) return { type: 'aborted' }
  log('media API failed:', turn.request.model, technicalReason(error))
  return { type: 'error', ...generation.explainGenError(error, turn.request.model, references) }
}

function nothingMade({ kind }: MediaRoute): TurnEnd {
  const message = kind === 'image' ? translate('图片模型没有返回图片') : translate('视频接口没有返回任务。')
  return { type: 'error', kind: 'empty', message, detail: '' }
}

async function jobOf(turn: RunningTurn, { generation, route }: Road): Promise<GenerationJob> {
  const { request, signal, messages } = turn
  const { gen } = request
  return {
    request,
    route,
    input: await generation.settleOrder(route, request, messages),
    count: clamp(Math.round(gen?.count ?? 1) || 1, 1, 4),
    signal,
    emit: event => turn.emit(event),
  }
}
