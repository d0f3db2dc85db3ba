/*
 * Builds the body of a request from the conversation, the tools and the wishes about thinking,
 * length and temperature. buildMessagesRequest has toAnthropicMessages split the conversation into
 * system blocks, alternating turns and tools, then adds the fields that the model and its thinking
 * allow. Messages other than system ones become blocks by role, and addToTurn joins those blocks
 * into turns. Cache marks come last, because they are written into finished blocks. The marked
 * objects are made anew for each request, so stored messages and tool declarations stay unmarked.
 */
import { isWebAddress } from '../../../shared/basics/addresses'
import { fieldsOf, jsonIn } from '../../../shared/basics/values'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ThinkingFields } from '../../../shared/models/effort'
import { isClaude5Plus } from '../../../shared/models/effort-profiles'
import type { ModelFacts } from '../../../shared/models/model-facts'
import type {
  AssistantMessage,
  ContentPart,
  ProviderMessage,
  ToolMessage,
} from '../../../shared/models/provider-messages'
import type { ToolDeclaration } from '../../../shared/tools/tool'
import { nameOfUnsent } from '../messages'
import { settleServerCalls } from './open-server-calls'

/** Puts our messages, which follow chat completions, into the Messages format. */

/** A piece of a message. Only its type is sure: answers bring kinds that we merely send back. */
export interface Block {
  type: string
  cache_control?: { type: 'ephemeral' }
  [field: string]: unknown
}

interface MessageTurn {
  role: 'user' | 'assistant'
  content: Block[]
}

export interface MessagesRequest {
  request: Pick<ChatRequest, 'model' | 'maxTokens' | 'temperature'>
  messages: readonly ProviderMessage[]
  facts?: Pick<ModelFacts, 'answer'>
  tools?: readonly ToolDeclaration[]
  think?: ThinkingFields | undefined
  /**
   * A wish, not a promise: it is dropped when no tool of that name is offered, when the model is a
   * new one, or while it thinks.
   */
  forcedTool?: string | undefined
  /**
   * The tools are still sent, but the model may not call them. This wins over forcedTool.
   */
  noCalls?: boolean
  /** Set marks up to which the service may take its work from the last request. */
  cache?: boolean
}

export interface MessagesBody {
  model: string
  max_tokens: number
  messages: MessageTurn[]
  [field: string]: unknown
}

export function buildMessagesRequest(
  { request, messages, facts, tools = [], think, forcedTool, noCalls, cache = false }: MessagesRequest,
  stream = true,
): MessagesBody {
  const { model, maxTokens, temperature } = request
  const converted = toAnthropicMessages(messages, tools, cache)
  // reasoning_effort is no field of this format, so it is taken out before the rest is spread into
  // the body.
  const { reasoning_effort: _, ...thinking } = think?.body ?? {}
  const isNew = isClaude5Plus(model)
  // A missing thinking field counts as not thinking, just like the type "disabled". The format
  // refuses a forced tool together with thinking, so this decides about tool_choice below.
  const thinks = thinking.thinking !== undefined && thinking.thinking.type !== 'disabled'
  const isOffered = forcedTool !== undefined && converted.tools.some(tool => tool.name === forcedTool)
  const forced = isOffered && !isNew && !thinks
  // Later spreads win, so noCalls has to stay behind the forced tool. The limit is the larger of
  // two: with a usual 16,000 and a minMaxTokens of 20,480, the request asks for 20,480, which
  // leaves room for the thinking.
  return {
    model,
    max_tokens: Math.max(maxTokens ?? usualLimit(model, facts?.answer), think?.minMaxTokens ?? 0),
    messages: converted.messages,
    stream,
    ...(converted.system.length > 0 && { system: converted.system }),
    ...(converted.tools.length > 0 && { tools: converted.tools }),
    ...thinking,
    ...(temperature !== null && !isNew && !think?.dropTemperature && { temperature }),
    ...(forced && { tool_choice: { type: 'tool', name: forcedTool } }),
    ...(noCalls && { tool_choice: { type: 'none' } }),
  }
}

const mostWithoutWish = 32_000

/** The format demands a limit. `longest`: the longest answer that the service names; only where it doesn't, the name tells. */
function usualLimit(model: string, longest?: number): number {
  // 8,192 stays 8,192, while 128,000 is cut to 32,000. Zero or undefined falls through to the
  // patterns on the name.
  if (longest) return Math.min(longest, mostWithoutWish)
  if (isClaude5Plus(model) || /claude-(opus|sonnet)-4-[6-9]/i.test(model)) return mostWithoutWish
  // Names with "claude-3-5" or "claude-3-haiku" get 8,192; "claude-3-7-sonnet" and names that
  // match nothing get 16,000.
  return /claude-3-(5|haiku)/i.test(model) ? 8192 : 16_000
}

export function toAnthropicMessages(
  messages: readonly ProviderMessage[],
  tools: readonly ToolDeclaration[] = [],
  cache = false,
): { system: Block[]; messages: MessageTurn[]; tools: Record<string, unknown>[] } {
  const system: Block[] = []
  const turns: MessageTurn[] = []
  for (const message of settleServerCalls(messages, tools)) {
    // System texts leave the order of the turns, wherever they stood, since the format has a field
    // of its own for them. A blank one adds no block.
    if (message.role === 'system') system.push(...textBlock(textOf(message.content).trim()))
    else if (message.role === 'user') addToTurn(turns, 'user', toAnthropicContent(message.content))
    else if (message.role === 'assistant') addToTurn(turns, 'assistant', answerBlocks(message))
    else addToTurn(turns, 'user', [resultBlock(message)])
  }
  // A conversation has to open with the user, so turns before the first user turn are cut off.
  // Without a user turn no messages remain.
  const first = turns.findIndex(turn => turn.role === 'user')
  const converted = {
    system,
    messages: first < 0 ? [] : turns.slice(first),
    tools: tools.map(tool =>
      tool.type === 'function'
        ? {
            name: tool.function.name,
            description: tool.function.description ?? '',
            input_schema: tool.function.parameters ?? { type: 'object', properties: {} },
          }
        : { ...tool },
    ),
  }
  if (cache) setCacheMarks(converted)
  return converted
}

/** Turns alternate, so neighbours of one role are joined. The results of calls have to come first in theirs. */
function addToTurn(turns: MessageTurn[], role: MessageTurn['role'], blocks: Block[]): void {
  // An empty list opens no turn. If a blank answer stood between two user messages, these two
  // therefore become one turn. A new turn keeps the given array and later calls change it, so
  // callers must pass one that nobody else holds.
  const last = turns.at(-1)
  if (blocks.length === 0) return
  if (last?.role !== role) {
    turns.push({ role, content: blocks })
    return
  }
  const isResult = (block: Block) => role === 'user' && block.type === 'tool_result'
  // The index is -1 when the turn holds nothing but results, and then new ones go to the end. A
  // turn of [result 1, text] that receives [result 2] becomes [result 1, result 2, text]. In
  // assistant turns nothing counts as a result, so blocks are simply appended.
  const behindResults = last.content.findIndex(block => !isResult(block))
  last.content.splice(behindResults < 0 ? last.content.length : behindResults, 0, ...blocks.filter(isResult))
  last.content.push(...blocks.filter(block => !isResult(block)))
}

function answerBlocks({ content, tool_calls = [], _blocks }: AssistantMessage): Block[] {
  // Thinking is signed: it is taken back only as it came. Blank texts are sent, but not taken back.
  if (_blocks?.length) {
    // Kept blocks replace content and tool_calls entirely. Each is copied, because setCacheMarks
    // may write into it and the stored message must not change.
    return (_blocks as Block[])
      .filter(({ type, text }) => type !== 'text' || String(text).trim())
      .map(block => ({ ...block }))
  }
  const text = textOf(content)
  return [
    ...textBlock(text),
    ...tool_calls.map(call => ({
      type: 'tool_use',
      id: call.id,
      name: call.function.name,
      input: fieldsOf(jsonIn(call.function.arguments)), // an object, whatever the model wrote
      ...(call._toolset && { toolset_name: call._toolset }),
    })),
  ]
}

function resultBlock({ tool_call_id, content, _images = [], _toolset, _error }: ToolMessage): Block {
  const text = textOf(content)
  // A picture of a type outside pictureTypes is left out here, and the text of the result still
  // goes.
  const pictures = _images.flatMap(url => {
    const data = dataIn(url)
    return data && pictureTypes.includes(data.media_type) ? { type: 'image', source: data } : []
  })
  const blocks = [...pictures, ...toAnthropicContent(content)]
  // Plain text goes as a string, and a list is used only when some block is not text. Blank text
  // without pictures becomes "(empty)". The error flag is sent just for calls that belong to a
  // tool set.
  return {
    type: 'tool_result',
    tool_use_id: tool_call_id,
    ...(_toolset && { toolset_name: _toolset }),
    content: blocks.some(({ type }) => type !== 'text') ? blocks : text.trim() ? text : '(empty)',
    ...(_error && _toolset && { is_error: true }),
  }
}

function toAnthropicContent(content: ProviderMessage['content']): Block[] {
  if (typeof content === 'string') return textBlock(content)
  return content?.flatMap(partBlock) ?? []
}

const pictureTypes = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']

function partBlock(part: ContentPart): Block[] {
  switch (part.type) {
    case 'text':
      return textBlock(part.text)
    case 'image_url': {
      const { url } = part.image_url
      const data = dataIn(url)
      // An address that is neither base64 data nor on the web yields no block at all.
      if (!data) return isWebAddress(url) ? [{ type: 'image', source: { type: 'url', url } }] : []
      // A type outside the list is sent as image/png with its data unchanged, so image/bmp arrives
      // labelled as PNG.
      const media_type = pictureTypes.includes(data.media_type) ? data.media_type : 'image/png'
      return [{ type: 'image', source: { ...data, media_type } }]
    }
    case 'file': {
      const { filename: title, file_data } = part.file
      const data = dataIn(file_data)
      // Of the files only PDFs go as documents. Others, such as a zip, are replaced by a line of
      // text that names them.
      if (data?.media_type === 'application/pdf') return [{ type: 'document', source: data, ...(title && { title }) }]
      return textBlock(nameOfUnsent(part))
    }
    default:
      return textBlock(nameOfUnsent(part))
  }
}

/**
 * Kinds that may carry a mark. Thinking is not among them, so a turn that ends in thinking is
 * marked on an earlier block.
 */
const markable = ['text', 'image', 'document', 'tool_use', 'tool_result']

/** Four are allowed: after the tools, the system message, and the last two turns of the user. */
function setCacheMarks({ system, messages, tools }: ReturnType<typeof toAnthropicMessages>): void {
  const before = messages.slice(0, -1).findLast(turn => turn.role === 'user')
  const lastBlock = (turn: MessageTurn | undefined) => turn?.content.findLast(block => markable.includes(block.type))
  // Only converted function tools have an input_schema, so a tool that the service runs itself is
  // passed over even when it stands last. Places that do not exist stay undefined and are skipped.
  const places = [
    tools.findLast(tool => tool.input_schema),
    system.at(-1),
    lastBlock(messages.at(-1)),
    lastBlock(before),
  ]
  for (const place of places) if (place) place.cache_control ??= { type: 'ephemeral' }
}

/** Blank ones are refused. */
function textBlock(text: string): Block[] {
  // Blankness is tested on the trimmed text, but the text is sent with its spaces.
  return text.trim() ? [{ type: 'text', text }] : []
}

function textOf(content: ProviderMessage['content']): string {
  if (typeof content === 'string') return content
  return content?.map(part => (part.type === 'text' ? part.text : '')).join('') ?? ''
}

function dataIn(url: string): { type: 'base64'; media_type: string; data: string } | null {
  // The type must be followed directly by ";base64,", so further parameters make the match fail.
  // The s flag lets the data span lines. Empty data counts as none and gives null.
  const [, media_type = '', data = ''] = /^data:([\w.+-]+\/[\w.+-]+);base64,(.*)$/s.exec(url) ?? []
  return data ? { type: 'base64', media_type, data } : null
}
