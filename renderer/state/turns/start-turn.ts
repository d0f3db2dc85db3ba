import type { ChatRequest, ReplyTarget } from '../../../shared/chat'
import type { GenParams } from '../../../shared/generation'
import { resolveModelChoice } from '../../../shared/model-choice'
import { isMediaModel } from '../../../shared/model-kinds'
import { powerLimitsOf, resolvePowerProfile } from '../../../shared/power'
import { needsApiKey } from '../../../shared/provider-presets'
import { randomId } from '../../../shared/random-id'
import type { ApprovalMode } from '../../../shared/settings'
import { translate } from '../../../shared/texts/translate'
import { allowedOf } from '../conversations/choices'
import { updateVariant } from '../conversations/conversation-cache'
import { ipcClient } from '../ipc'
import { getStoreState, setStoreState } from '../renderer-store'
import { buildChatMessages } from '../request/chat-messages'
import { handleChatEvent } from './handle-chat-event'
import { liveRequests, requestModels } from './live-requests'

export interface TurnOptions {
  /** Request id of the interrupted turn to go on from. */
  resume?: string
  /** In place of the approval mode of the settings. */
  wsMode?: ApprovalMode
  /** The scheduled task that starts the turn. */
  taskId?: string
  /** Leave pictures out, for a model that can't see them. */
  noImages?: boolean
  /** Video settings chosen on a card. */
  genValues?: GenParams
}

/** Has an answer written that is already in its conversation, still empty. Never fails: the answer tells what went wrong. */
export async function startTurn(
  convId: string,
  msgId: string,
  variantId: string,
  options: TurnOptions = {},
): Promise<void> {
  const { cache, settings } = getStoreState()
  const conversation = cache[convId]
  if (!conversation || !settings) return
  const target: ReplyTarget = { convId, msgId, variantId }
  const choice = resolveModelChoice(settings, conversation.modelRef)
  if (!choice) return refuse(target, translate('还没有可用的模型，请先在设置中添加模型服务。'))
  const { provider, model } = choice
  if (needsApiKey(provider)) {
    return refuse(target, translate('还没有填写「{0}」的 API Key，请在设置 → 模型服务中填写后重试。', provider.name))
  }
  const power = resolvePowerProfile(settings, conversation.power, provider, model)
  const chats = !isMediaModel(model.id)
  const history = conversation.messages.slice(
    0,
    conversation.messages.findIndex(({ id }) => id === msgId),
  )
  const asked = history.at(-1)
  const request: ChatRequest = {
    requestId: randomId(16),
    convId,
    target,
    messages: buildChatMessages(history, model.id),
    model: model.id,
    baseURL: provider.baseURL,
    apiKey: provider.apiKey,
    providerId: provider.id,
    providerName: provider.name,
    preset: provider.preset,
    temperature: settings.temperature,
    maxTokens: settings.maxTokens,
    ...(model.vision && { vision: true }),
    power: powerLimitsOf(power, settings, provider, model),
    tools: settings.webSearch.enabled,
    folders: allowedOf(conversation.folders, { settings }),
    memory: settings.memory.enabled && !conversation.noMemory,
    ...(chats && { skills: true }),
    ask: asked?.role === 'user' ? asked.text.slice(0, 200) : '',
    ...(options.resume && { resume: options.resume }),
    ...(options.wsMode && { wsMode: options.wsMode }),
    ...(options.taskId && { taskId: options.taskId }),
  }
  await sendRequest(request, target)
}

async function sendRequest(request: ChatRequest, target: ReplyTarget): Promise<void> {
  const { requestId, providerId = '', model } = request
  // Known before it is sent: its first events may arrive before the answer to the call.
  liveRequests.set(requestId, target)
  requestModels.set(requestId, { providerId, model })
  setStoreState(({ streaming }) => ({ streaming: { ...streaming, [target.convId]: requestId } }))
  try {
    await ipcClient.chatStart(request)
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    handleChatEvent({ requestId, seq: 0, type: 'error', kind: 'other', message, detail: '' })
  }
}

function refuse(target: ReplyTarget, error: string): void {
  updateVariant(
    target,
    variant => ({ ...variant, status: 'error', errorKind: 'config', error, finishedAt: Date.now() }),
    'now',
  )
}
