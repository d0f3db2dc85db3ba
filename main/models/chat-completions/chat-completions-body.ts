/*
 * Builds the body of a streamed chat completions request from a model call. The base URL gives the
 * ways of the service, and these, together with the model's name, decide which fields are sent at
 * all. Messages take on thoughts and cache marks first and lose the program's own notes last.
 * Marking and stripping work on copies, so the messages of the call keep their notes.
 */
import { effortRequestFields } from '../../../shared/models/effort'
import { isClaude, isClaude5Plus } from '../../../shared/models/effort-profiles'
import { isLocalServer } from '../../../shared/models/endpoints'
import { isMediaModel, isPictureModel } from '../../../shared/models/model-kinds'
import type { AssistantMessage, ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import { withThoughts } from '../messages'
import type { ModelCall } from '../model-call'
import type { RequestBody } from '../service/request-body'
import { waysOf } from '../service/service-ways'
import { withPlainSchema } from './plain-schema'

/** The longest answer of a model on this computer, which may go on forever when nothing stops it. */
const localMaxTokens = 8192
/** For models whose longest answer nobody has told, at a service that would end them far earlier. */
const mostCompletionTokens = 65_536

type BodyCall = Pick<
  ModelCall,
  'request' | 'messages' | 'tools' | 'facts' | 'think' | 'forcedTool' | 'noCalls' | 'serviceFields'
>

/** The body of a streamed request. */
export function chatCompletionsBody(call: BodyCall): RequestBody {
  const { request, tools, serviceFields } = call
  const { model, baseURL, preset } = request
  const ways = waysOf(baseURL)
  const messages = ways.wantsThoughts ? withThoughts(call.messages) : call.messages
  const marked = isClaude(model) && !isMediaModel(model)
  // `toolChoice` has to come last: where a tool can only be forced without thinking, its fields
  // replace those of the same name that the effort has set.
  return {
    model,
    messages: publicMessages(marked ? addCacheMarks(messages) : messages),
    stream: true,
    stream_options: { include_usage: true },
    ...(tools.length > 0 && { tools: ways.plainSchemas ? tools.map(withPlainSchema) : tools }),
    ...(tools.length > 0 && ways.asksForParallel && { parallel_tool_calls: true }),
    ...(!isMediaModel(model) && { ...answerFields(call, isLocalServer(baseURL, preset)), ...serviceFields }),
    ...(ways.namesPictures && isPictureModel(model) && { modalities: ['image', 'text'] }),
    ...toolChoice(call),
  }
}

/** Which tool the model has to call. Where it can't be told so, it was only asked in words. */
function toolChoice({ request, tools, facts, forcedTool, noCalls }: BodyCall): object {
  const { forces } = waysOf(request.baseURL)
  if (noCalls) return forces === 'never' ? {} : { tool_choice: 'none' }
  const isOffered = tools.some(tool => tool.type === 'function' && tool.function.name === forcedTool)
  if (!isOffered || forces === 'never' || isClaude5Plus(request.model)) return {}
  // `required` asks for a call of any tool, so it only means the forced one when that is the
  // single tool offered.
  if (forces === 'alone') return tools.length === 1 ? { tool_choice: 'required' } : {}
  const byName = { tool_choice: { type: 'function', function: { name: forcedTool } } }
  if (forces !== 'unthinking' || facts.effort.kind === 'none') return byName
  // Naming a tool needs thinking to be off here. If there are no fields that turn it off, nothing
  // is forced.
  const silent = effortRequestFields(facts.effort, 'none')
  return silent ? { ...silent.body, ...byName } : {}
}

/** How long and how deep. */
function answerFields({ request, think, facts }: BodyCall, isLocal: boolean) {
  const { model, temperature } = request
  const { needsLimit } = waysOf(request.baseURL)
  const usual = isLocal ? localMaxTokens : needsLimit ? facts.answer : undefined
  // A limit in the request replaces the usual one, even if it is lower, but thinking can raise it:
  // 1000 with a minimum of 4096 gives 4096. With none of them the result is 0, and no `max_tokens`
  // is sent.
  const maxTokens = Math.max(request.maxTokens ?? usual ?? 0, think?.minMaxTokens ?? 0)
  return {
    ...(temperature !== null && !isClaude5Plus(model) && !think?.dropTemperature && { temperature }),
    ...(maxTokens ? { max_tokens: maxTokens } : needsLimit && { max_completion_tokens: mostCompletionTokens }),
    ...think?.body,
  }
}

/** Messages as they leave the program: without our notes to ourselves. */
export function publicMessages(messages: ProviderMessage[]): object[] {
  // Only the message, its content parts and its calls are stripped, not what lies deeper. What
  // `_signed` holds is read from the original message and goes out under public names.
  return messages.map(message => ({
    ...withoutNotes(message),
    ...(Array.isArray(message.content) && { content: message.content.map(withoutNotes) }),
    ...(message.role === 'assistant' && publicCalls(message)),
  }))
}

function publicCalls({ tool_calls, _signed }: AssistantMessage) {
  const { details = [], extras = [], sealed } = _signed ?? {}
  return {
    tool_calls: tool_calls?.map(call => ({
      ...withoutNotes(call),
      extra_content: extras.find(({ callId }) => callId === call.id)?.content,
    })),
    ...(details.length > 0 && { reasoning_details: details }),
    ...(sealed && { encrypted_content: sealed }),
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
  // For system, user, assistant, tool the marks go on 0 and 3; when an assistant message is last,
  // only the system message gets one. Without a system message `system` is -1 and matches no
  // index.
  const markLast = last > system && (lastRole === 'user' || lastRole === 'tool')
  return messages.map((message, i) => (i === system || (markLast && i === last) ? withCacheMark(message) : message))
}

function withCacheMark(message: ProviderMessage): ProviderMessage {
  const parts: ContentPart[] =
    typeof message.content === 'string' ? [{ type: 'text', text: message.content }] : (message.content ?? [])
  // The mark goes on the last text that isn't empty: in a text followed by a picture, on the text.
  // A message without such a text is returned as it is.
  const at = parts.findLastIndex(part => part.type === 'text' && part.text)
  if (at < 0) return message
  const content = parts.map((part, i) =>
    i === at && part.type === 'text' ? { ...part, cache_control: { type: 'ephemeral' as const } } : part,
  )
  return { ...message, content }
}
