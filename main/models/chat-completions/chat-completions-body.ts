import { isClaude, isClaude5Plus } from '../../../shared/models/effort-profiles'
import { isLocalServer } from '../../../shared/models/endpoints'
import { isMediaModel } from '../../../shared/models/model-kinds'
import type { AssistantMessage, ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import type { ModelCall } from '../model-call'
import type { RequestBody } from '../service/post-request'
import { noCacheMarkHosts, normalizeBaseUrl, noStreamOptionsHosts } from '../service/refusals'

/** The longest answer of a model on this computer, which may go on forever when nothing stops it. */
const localMaxTokens = 8192

type BodyCall = Pick<ModelCall, 'request' | 'messages' | 'tools' | 'think' | 'forcedTool' | 'noCalls' | 'serviceFields'>

/** The body of a streamed request, without what this service was seen to refuse. */
export function chatCompletionsBody(call: BodyCall): RequestBody {
  const { request, messages, tools, forcedTool, noCalls, serviceFields } = call
  const { model, baseURL, preset } = request
  const host = normalizeBaseUrl(baseURL)
  const marked = isClaude(model) && !isMediaModel(model) && !noCacheMarkHosts.has(host)
  const offered = tools.some(tool => tool.type === 'function' && tool.function.name === forcedTool)
  return {
    model,
    messages: publicMessages(marked ? addCacheMarks(messages) : messages),
    stream: true,
    ...(!noStreamOptionsHosts.has(host) && { stream_options: { include_usage: true } }),
    ...(tools.length > 0 && { tools }),
    ...(offered && !isClaude5Plus(model) && { tool_choice: { type: 'function', function: { name: forcedTool } } }),
    ...(noCalls && { tool_choice: 'none' }),
    ...(!isMediaModel(model) && { ...answerFields(call, isLocalServer(baseURL, preset)), ...serviceFields }),
  }
}

/** How long and how deep. */
function answerFields({ request, think }: Pick<BodyCall, 'request' | 'think'>, isLocal: boolean) {
  const { model, temperature } = request
  const wanted = request.maxTokens ?? (isLocal ? localMaxTokens : undefined)
  const least = think?.minMaxTokens
  const maxTokens = least === undefined ? wanted : Math.max(wanted ?? 0, least)
  return {
    ...(temperature !== null && !isClaude5Plus(model) && !think?.dropTemperature && { temperature }),
    ...(maxTokens !== undefined && { max_tokens: maxTokens }),
    ...think?.body,
  }
}

/** Messages as they leave the program: without our notes to ourselves. */
export function publicMessages(messages: ProviderMessage[]): object[] {
  return messages.map(message => ({
    ...withoutNotes(message),
    ...(Array.isArray(message.content) && { content: message.content.map(withoutNotes) }),
    ...(message.role === 'assistant' && publicCalls(message)),
  }))
}

function publicCalls({ tool_calls, _signed }: AssistantMessage) {
  const { details = [], extras = [] } = _signed ?? {}
  return {
    tool_calls: tool_calls?.map(call => ({
      ...withoutNotes(call),
      extra_content: extras.find(({ callId }) => callId === call.id)?.content,
    })),
    ...(details.length > 0 && { reasoning_details: details }),
  }
}

function withoutNotes(record: object): object {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !name.startsWith('_')))
}

/** Marks the system message and the latest one: up to there, the service may take its work from the last request. */
export function addCacheMarks(messages: ProviderMessage[]): ProviderMessage[] {
  const system = messages.findIndex(message => message.role === 'system')
  const last = messages.length - 1
  const lastRole = messages[last]?.role
  const markLast = last > system && (lastRole === 'user' || lastRole === 'tool')
  return messages.map((message, i) => (i === system || (markLast && i === last) ? withCacheMark(message) : message))
}

function withCacheMark(message: ProviderMessage): ProviderMessage {
  const parts: ContentPart[] =
    typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : (message.content ?? [])
  const at = parts.findLastIndex(part => part.type === 'text' && part.text)
  if (at < 0) return message
  const content = parts.map((part, i) =>
    i === at && part.type === 'text' ? { ...part, cache_control: { type: 'ephemeral' as const } } : part,
  )
  return { ...message, content }
}
