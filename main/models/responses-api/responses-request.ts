import type { ChatRequest } from '../../../shared/chat/chat'
import type { AssistantMessage, ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import type { ToolDeclaration } from '../../../shared/tools/tool'
import { nameOfUnsent, textOf } from '../messages'
import type { ModelCall } from '../model-call'
import type { RequestBody } from '../service/request-body'

/** Puts our messages, which follow chat completions, into the items of the Responses interface. */

/** A piece of a conversation. Of those in answers only the type is sure: they are merely sent back. */
export interface Item {
  type?: string
  [field: string]: unknown
}

export interface ResponsesCall
  extends Pick<ModelCall, 'messages' | 'facts' | 'think' | 'noCalls'>,
    Partial<Pick<ModelCall, 'tools'>> {
  request: Pick<ChatRequest, 'model' | 'maxTokens' | 'temperature'> & { convId?: string }
  forcedTool?: string | undefined
}

/** The service takes no limit below it. */
const shortestAnswer = 16

export function responsesBody(call: ResponsesCall, stream = true): RequestBody {
  const { request, messages, tools = [], facts, think, forcedTool, noCalls } = call
  const { model, temperature, convId } = request
  const longest = Math.max(request.maxTokens ?? 0, think?.minMaxTokens ?? 0)
  const effort = think?.body.reasoning_effort ?? think?.body.reasoning?.effort
  const mayThink = effort !== undefined || facts.effort.kind !== 'none'
  const thinks = mayThink && (think?.effort ?? facts.effort.default) !== 'none'
  const functions = tools.flatMap(functionItem)
  const isOffered = functions.some(({ name }) => name === forcedTool)
  return {
    model,
    input: messages.flatMap(itemsFrom),
    stream,
    store: false,
    ...(mayThink && {
      reasoning: { ...(effort && { effort }), ...(effort !== 'none' && { summary: 'auto' }) },
      include: ['reasoning.encrypted_content'],
    }),
    ...(longest > 0 && { max_output_tokens: Math.max(longest, shortestAnswer) }),
    ...(temperature !== null && !thinks && { temperature }),
    ...(functions.length > 0 && { tools: functions }),
    ...(isOffered && { tool_choice: { type: 'function', name: forcedTool } }),
    ...(noCalls && { tool_choice: 'none' }),
    // Agents begin like the conversation that they work for: under a key of their own they would pay for it again.
    ...(convId && { prompt_cache_key: convId }),
  }
}

function functionItem(tool: ToolDeclaration): Item[] {
  if (tool.type !== 'function') return []
  const { name, description = '', parameters = { type: 'object', properties: {} } } = tool.function
  // Unless told otherwise, the service demands every field of a schema that could be strict.
  return [{ type: 'function', name, description, parameters, strict: false }]
}

function itemsFrom(message: ProviderMessage): Item[] {
  switch (message.role) {
    case 'system':
      return [{ role: 'developer', content: textOf(message.content) }]
    case 'user':
      return [{ role: 'user', content: contentItems(message.content) }]
    case 'assistant':
      return itemsAsSent(message) ?? answerItems(message)
    case 'tool': {
      const { tool_call_id: call_id, content, _images = [] } = message
      const text = contentItems(content)
      const output = _images.length > 0 ? [..._images.map(pictureItem), ...listOf(text)] : text
      return [{ type: 'function_call_output', call_id, output }]
    }
  }
}

/**
 * Without its `phase`, a remark between two calls could pass for the final answer. Thinking has to come with all that
 * followed it, and sealed: the service keeps nothing, and without thinking it knows no item by its id. Null when a call is
 * missing.
 */
function itemsAsSent({ _blocks = [], tool_calls = [] }: AssistantMessage): Item[] | null {
  const items: Item[] = _blocks
  const calls = items.filter(({ type }) => type === 'function_call')
  const isWhole =
    items.length > 0 &&
    calls.length === tool_calls.length &&
    calls.every(({ call_id }) => tool_calls.some(({ id }) => id === call_id))
  if (!isWhole) return null
  const thoughts = items.filter(({ type }) => type === 'reasoning')
  if (thoughts.length > 0 && thoughts.every(thought => thought.encrypted_content)) return items
  return items.filter(({ type }) => type !== 'reasoning').map(({ id: _, ...item }) => item)
}

function answerItems({ content, tool_calls = [] }: AssistantMessage): Item[] {
  const text = textOf(content)
  return [
    ...(text.trim() ? [{ role: 'assistant', content: text }] : []),
    ...tool_calls.map(({ id, function: call }) => ({ type: 'function_call', call_id: id, ...call })),
  ]
}

function contentItems(content: ProviderMessage['content']): string | Item[] {
  return typeof content === 'string' ? content : (content ?? []).map(partItem)
}

function listOf(content: string | Item[]): Item[] {
  return typeof content === 'string' ? [textItem(content)] : content
}

const textItem = (text: string): Item => ({ type: 'input_text', text })
const pictureItem = (image_url: string): Item => ({ type: 'input_image', image_url, detail: 'auto' })

function partItem(part: ContentPart): Item {
  switch (part.type) {
    case 'text':
      return textItem(part.text)
    case 'image_url':
      return pictureItem(part.image_url.url)
    case 'file':
      return { type: 'input_file', ...part.file }
    case 'input_audio': {
      const { data, format } = part.input_audio
      return { type: 'input_audio', audio_url: `data:audio/${format};base64,${data}` }
    }
    default:
      return textItem(nameOfUnsent(part))
  }
}
