import { randomId } from '../../../../shared/basics/random-id'
import type { ChatRequest } from '../../../../shared/chat/chat'
import type { MessageVariant } from '../../../../shared/chat/conversation'
import type { GenParams } from '../../../../shared/chat/generation'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import { resolveModelChoice } from '../../../../shared/models/model-choice'
import { needsApiKey } from '../../../../shared/models/provider-presets'
import type { ModelChoice } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { updateMessage, updateVariant } from '../../conversations/conversation-cache'
import { cleanIpcError, ipcClient } from '../../ipc'
import { noteMemory } from '../../memory/memory-notes'
import { readListOfToday } from '../../models/model-news'
import { getStoreState, setStoreState } from '../../renderer-store'
import { buildChatRequest, historyBefore, type RequestOptions, turnFlagsOf } from '../../request/chat-request'
import { handleChatEvent } from '../events/handle-chat-event'
import { effortRequests, liveRequests, preparing, requestModels } from '../events/live-requests'
import { goOnWithRun } from '../schedules/scheduled-runs'
import { skipCron } from '../schedules/schedules'
import { sendWaitingSteers } from '../steering'
import { planVideoRequest } from './plan-video'
import { prepareVideoFacts } from './prepare-video-facts'

export interface TurnOptions extends RequestOptions {
  /** Video settings chosen on a card. */
  genValues?: GenParams
  /** Who answers, where that isn't the conversation's own model. */
  choice?: ModelChoice
  /** The turn carries on earlier work, which may have been a scheduled task's. */
  goesOn?: boolean
  /** The user said it into this answer, which no longer read it. */
  saidInto?: ReplyTarget
}

/**
 * Has an answer written that is already in its conversation, still empty. Never fails: the answer itself tells what went
 * wrong.
 */
export async function startTurn(target: ReplyTarget, options: TurnOptions = {}): Promise<void> {
  const { settings, cache } = getStoreState()
  const conversation = cache[target.convId]
  if (!settings || !conversation) return
  noteMemory(target, settings, options.saidInto)
  const choice = options.choice ?? resolveModelChoice(settings, conversation.modelRef)
  const error = faultOf(choice)
  if (!choice || error) return close(target, { status: 'error', errorKind: 'config', error })

  void readListOfToday(choice.provider)
  const plan = planVideoRequest(historyBefore(conversation, target), choice, settings, options.genValues)
  if (plan?.answered) answerAsk(target.convId, plan.answered.msgId, plan.answered.values)
  if (plan?.ask) return close(target, { status: 'done', parts: [plan.ask] })

  const requestId = followRequest(target, choice, options.cronId)
  try {
    const terms =
      options.goesOn && (await goOnWithRun({ ...conversation, messages: historyBefore(conversation, target) }))
    await prepareVideoFacts(target, turnFlagsOf({ conversation, settings, choice }))
    preparing.delete(requestId)
    const ready = getStoreState().cache[target.convId] // with what was seen in its videos
    if (!ready || !liveRequests.has(requestId)) return // stopped or deleted meanwhile
    const { platform } = ipcClient
    const turn = { requestId, target, conversation: ready, settings, choice, platform, gen: plan?.gen }
    const request = buildChatRequest(turn, { ...options, ...terms })
    noteOnAnswer(request, target)
    const started = ipcClient.chatStart(request)
    sendWaitingSteers(requestId, target.convId)
    await started
  } catch (failure) {
    preparing.delete(requestId)
    if (options.cronId) skipCron(target.convId, options.cronId) // it would fail again and again
    handleChatEvent({ requestId, seq: 0, type: 'error', kind: 'other', message: cleanIpcError(failure), detail: '' })
  }
}

/** Ends an answer for which nobody needs to be asked. */
function close(target: ReplyTarget, change: Partial<MessageVariant>): void {
  updateVariant(target, variant => ({ ...variant, ...change, finishedAt: Date.now() }), 'now')
}

/** Why nothing can be asked of this model. */
export function faultOf(choice: ModelChoice | undefined): string | undefined {
  if (!choice) return translate('还没有可用的模型，请先在设置中添加模型服务。')
  const { provider } = choice
  if (!needsApiKey(provider)) return undefined
  return translate('还没有填写「{0}」的 API Key，请在设置 → 模型服务中填写后重试。', provider.name)
}

/** The conversation is busy from now on. Known before it is sent: the first events may overtake the call's answer. */
function followRequest(target: ReplyTarget, { provider, model }: ModelChoice, cronId?: string): string {
  const requestId = randomId(16)
  liveRequests.set(requestId, target)
  requestModels.set(requestId, { providerId: provider.id, model: model.id })
  preparing.set(requestId, cronId)
  setStoreState(({ streaming }) => ({ streaming: { ...streaming, [target.convId]: requestId } }))
  return requestId
}

/** The answer shows how it was asked for. */
function noteOnAnswer({ requestId, think, research }: ChatRequest, target: ReplyTarget): void {
  const model = requestModels.get(requestId)
  if (think && model) effortRequests.set(requestId, model)
  if (!think && !research) return
  updateVariant(
    target,
    variant => ({ ...variant, ...(think && { effort: think.effort }), ...(research && { research: true }) }),
    'later',
  )
}

/** Closes the question of an answer, with the settings that were chosen. */
function answerAsk(convId: string, msgId: string, values: GenParams): void {
  updateMessage(
    convId,
    msgId,
    message =>
      message.role === 'user'
        ? message
        : {
            ...message,
            variants: message.variants.map(variant => ({
              ...variant,
              parts: variant.parts.map(part =>
                part.type === 'ask' ? { ...part, state: 'answered', values: { ...part.values, ...values } } : part,
              ),
            })),
          },
    { save: 'later' },
  )
}
