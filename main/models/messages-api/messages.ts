/*
 * Sends requests to services in the Messages format and reads what they answer. streamMessages
 * builds the body with cache marks, posts it and lets a MessagesAnswer fill the call's result
 * while events arrive. completeMessages takes the short way: a smaller body, one whole JSON
 * answer, and the text returned directly. Both post through postMessage and check a whole JSON
 * answer through messageIn, so a refusal becomes an error either way.
 */
import { asText, fieldsOf, listOf } from '../../../shared/basics/values'
import type { ChatRequest } from '../../../shared/chat/chat'
import { roomToThink, type ThinkingFields } from '../../../shared/models/effort'
import { isClaude5Plus } from '../../../shared/models/effort-profiles'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { newsOfBalance } from '../../account'
import { errorIn, isRefusal } from '../chat-completions/chat-completions-answer'
import type { OneAnswer } from '../chat-completions/one-answer'
import type { AnsweredCall, ModelCall, ModelClient } from '../model-call'
import { postRequest, type Sending } from '../service/post-request'
import type { RequestBody } from '../service/request-body'
import { normalizeUsage } from '../service/request-usage'
import { parseAnswer } from '../service/responses'
import { messagesHeaders, messagesUrl } from '../service/service-address'
import { readEvents } from '../stream/read-events'
import { MessagesAnswer } from './messages-answer'
import { buildMessagesRequest, type MessagesBody, toAnthropicMessages } from './messages-request'
import { withThinkingWishes } from './thinking-wishes'

/** Talks to services in the Messages format. */
export const streamMessages: ModelClient = async call => {
  const { request, fetch, signal, onConnected } = call
  // The wishes go in before sending, and the same body is handed to readMessage, so the answer is
  // read against what was really sent.
  const body = withThinkingWishes(buildMessagesRequest({ ...call, cache: true }), call)
  const response = await postMessage(request, body, { fetch, signal, onConnected })
  await readMessage(response, call, body)
}

/** Sends a request in the Messages format. */
export function postMessage(
  { baseURL, apiKey }: Pick<ChatRequest, 'baseURL' | 'apiKey'>,
  body: RequestBody,
  sending: Sending,
): Promise<Response> {
  return postRequest({ baseURL, url: messagesUrl(baseURL), headers: messagesHeaders(baseURL, apiKey) }, body, sending)
}

/** Reads an answer into the call's result. */
export function readMessage(response: Response, call: AnsweredCall, sent: MessagesBody): Promise<void> {
  // Relays leave out the type.
  return readEvents(response, call, new MessagesAnswer(call, sent), text => ({ type: 'message', ...messageIn(text) }))
}

/** Relays refuse in their own way inside an answer that is a success. */
function messageIn(text: string): Record<string, unknown> {
  const answer = fieldsOf(parseAnswer(text))
  if (isRefusal(answer)) throw errorIn(answer)
  return answer
}

/** One question, one answer, no tools. */
export async function completeMessages(
  request: Pick<ChatRequest, 'baseURL' | 'apiKey' | 'model'> & {
    messages: ProviderMessage[]
    maxTokens?: number
    temperature?: number
    think?: ThinkingFields | undefined
  },
  fetch: ModelCall['fetch'],
  timeoutMs: number,
): Promise<OneAnswer> {
  // Thinking counts towards max_tokens in this format, so room for it is added to the 4,096 meant
  // for the words.
  const { baseURL, model, maxTokens = 4096 + roomToThink, temperature, think } = request
  const { reasoning_effort: _, ...thinking } = think?.body ?? {}
  const { system, messages } = toAnthropicMessages(request.messages)
  // There is no stream field, so the answer comes in one piece. Temperature is left out for new
  // models, even when the caller gave one.
  const body = {
    model,
    max_tokens: maxTokens,
    messages,
    ...thinking,
    ...(system.length > 0 && { system }),
    ...(temperature !== undefined && !isClaude5Plus(model) && { temperature }),
  }
  const hearNews = newsOfBalance(baseURL)
  const response = await postMessage(request, body, { fetch, timeoutMs })
  // This throws on a refusal, so nothing below runs for one.
  const answer = messageIn(await response.text())
  hearNews(answer.tavrin)
  const blocks = listOf(answer.content).map(fieldsOf)
  // Blocks of other kinds, such as thinking, count as empty text. An answer without content gives
  // an empty string.
  const texts = blocks.map(({ type, text }) => (type === 'text' ? asText(text) : ''))
  // finish is the service's own stop_reason, not translated.
  return { text: texts.join(''), usage: normalizeUsage(answer.usage), finish: asText(answer.stop_reason) }
}
