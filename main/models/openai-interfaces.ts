import { isMediaModel } from '../../shared/models/model-kinds'
import { isAccountRelay } from '../account'
import { log } from '../shell'
import { streamChatCompletion } from './chat-completions/chat-completions'
import type { ModelClient } from './model-call'
import { streamResponses } from './responses-api/responses'
import { isChatNamed, isEndpointMissing, isOldThinkingRefused, isResponsesNamed } from './service/refusals'
import { refused } from './service/register'
import { hostModelKey, type Target } from './service/target'

/**
 * Services in the format of OpenAI have one or two interfaces: chat completions, which nearly all of them know, and
 * Responses. OpenAI's own models think beside their tools only through the second, and some answer nowhere else.
 */
type Interface = 'chat' | 'responses'

/** Interfaces that a refusal has named, by `hostModelKey`. */
const named = new Map<string, Interface>()

export const streamOpenAi: ModelClient = call =>
  inItsInterface(call.request, { chat: () => streamChatCompletion(call), responses: () => streamResponses(call) })

/** Asks a model through the interface that it needs. Where a refusal names the other one, it is asked again there. */
export async function inItsInterface<Answer>(
  target: Target,
  ask: Record<Interface, () => Promise<Answer>>,
): Promise<Answer> {
  const tried = interfaceOf(target)
  try {
    return await ask[tried]()
  } catch (error) {
    if (!(tried === 'chat' ? learnInChat(target, error) : learnInResponses(target, error))) throw error
    log('not accepted by', target.baseURL, target.model, '— asking for', interfaceOf(target))
    return inItsInterface(target, ask)
  }
}

export function speaksResponses(target: Target): boolean {
  return interfaceOf(target) === 'responses'
}

function interfaceOf({ baseURL, model }: Target): Interface {
  if (isChatOnly({ baseURL, model })) return 'chat'
  return named.get(hostModelKey(baseURL, model)) ?? (isOpenAiHost(baseURL) ? 'responses' : 'chat')
}

const isChatOnly = ({ baseURL, model }: Target) => isMediaModel(model) || isAccountRelay(baseURL)

const isOpenAiHost = (baseURL: string) => /^https?:\/\/api\.openai\.com(:\d+)?(\/|$)/i.test(baseURL.trim())

/** False when there is no other way to ask. */
function learnInChat(target: Target, error: unknown): boolean {
  const key = hostModelKey(target.baseURL, target.model)
  const { thinkingWithTools } = refused
  if (isChatOnly(target) || named.has(key))
    return !thinkingWithTools.at(target) && thinkingWithTools.hear(error, target)
  if (!isResponsesNamed(error)) return false
  named.set(key, 'responses')
  return true
}

function learnInResponses({ baseURL, model }: Target, error: unknown): boolean {
  const isMissing = !isOpenAiHost(baseURL) && isEndpointMissing(error) && !isOldThinkingRefused(error)
  if (!isMissing && !isChatNamed(error)) return false
  named.set(hostModelKey(baseURL, model), 'chat')
  return true
}
