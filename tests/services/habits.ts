import type { IncomingHttpHeaders } from 'node:http'
import type { AssistantMessage } from '../../shared/models/provider-messages'
import type { FunctionTool } from '../../shared/tools/tool'
import type { Wire } from './answer'
import { claudeRefuses, claudeWire } from './claude'
import type { FailureName } from './failures'
import type { ChatBody } from './model'

/** How some models differ from the rest, whatever their script says. */
interface Habit {
  /** What it answers to a request that it doesn't take. */
  refuses(body: ChatBody, headers: IncomingHttpHeaders, path: string): FailureName | false
  wire?(usual: Wire, body: ChatBody): Wire
}

const sealed = { type: 'reasoning.encrypted', data: 'c2VhbGVk', index: 0 }
const signature = { google: { thought_signature: 'c2lnbmVk' } }

/** OpenAI's models of today think beside their tools in one interface alone; the strongest are nowhere else. */
const thinkerWithTools = (orNone: boolean): Habit => ({
  refuses: ({ tools, reasoning_effort: effort }, _, path) =>
    path.endsWith('/chat/completions') && tools !== undefined && !(orNone && effort === 'none') && 'toolsInResponses',
})

/** By the model's id. Those with the names of real models refuse what these do, at their makers. */
export const habits = new Map<string, Habit>([
  [
    // Its thoughts hold only behind what stood before them.
    'claude-opus-5-6',
    {
      refuses: (body, headers) => claudeRefuses(body as never, headers['anthropic-beta']),
      wire: (_, body) => claudeWire(body as never),
    },
  ],
  ['practice-reasoner', { refuses: body => 'max_tokens' in body && 'maxTokens' }],
  [
    'practice-strict',
    {
      refuses: ({ temperature, max_tokens }) =>
        (temperature !== undefined && 'temperature') || (Number(max_tokens) > 32_000 && 'longest'),
    },
  ],
  [
    // Has another name for its thinking, and knows no other.
    'practice-renamer',
    {
      refuses: ({ messages }) => messages.some(message => 'reasoning_content' in message) && 'thinkingField',
      wire: usual => ({
        ...usual,
        thinking: reasoning => `data: ${JSON.stringify({ choices: [{ delta: { reasoning } }] })}\n\n`,
      }),
    },
  ],
  [
    // Has to know the tools of every call in the messages.
    'practice-declarer',
    { refuses: ({ messages, tools }) => !tools && messages.some(message => 'tool_calls' in message) && 'noTools' },
  ],
  [
    // Wants to see a thought beside each of its calls, also when it had none.
    'practice-ponderer',
    {
      refuses: ({ messages }) =>
        messages.some(message => 'tool_calls' in message && !message.reasoning_content) && 'noThought',
    },
  ],
  [
    'practice-turntaker',
    {
      refuses: ({ messages }) =>
        messages.some(({ role }, i) => role === 'user' && messages[i - 1]?.role === 'tool') && 'order',
    },
  ],
  ['gpt-5.6-sol', thinkerWithTools(true)],
  ['gpt-6.2-sol', thinkerWithTools(false)],
  ['gpt-6.3-astra', thinkerWithTools(false)],
  ['practice-responder', { refuses: (_, __, path) => path.endsWith('/chat/completions') && 'onlyResponses' }],
  ['practice-chatter', { refuses: (_, __, path) => path.endsWith('/responses') && 'onlyChat' }],
  ['practice-cool', { refuses: ({ temperature }) => Number(temperature) > 1 && 'hot' }],
  ['practice-streamer', { refuses: ({ stream }) => !stream && 'streamOnly' }],
  ['practice-thinker', { refuses: ({ stream, enable_thinking: on }) => !stream && on !== false && 'thinksAloud' }],
  [
    // Signs its calls, and goes on only from calls that bear its signatures.
    'practice-signer',
    {
      refuses: ({ messages }) =>
        messages.some(message => {
          const sent = JSON.stringify(message)
          return 'tool_calls' in message && ![[sealed], signature].every(mark => sent.includes(JSON.stringify(mark)))
        }) && 'signature',
      wire: usual => ({
        ...usual,
        call: call => {
          const tool_calls = [{ index: call.index, extra_content: signature }]
          const delta = { tool_calls, ...(call.index === 0 && { reasoning_details: [sealed] }) }
          return `${usual.call(call)}data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`
        },
      }),
    },
  ],
  ['deepseek-chat', { refuses: () => 'notListed' }],
  ['doubao-unopened', { refuses: () => 'notOpen' }],
  [
    'deepseek-flash',
    {
      refuses: body =>
        (!isDepth(body, 'none', 'low', 'high', 'max') && 'depth') ||
        (Boolean(body.tools) && answersIn(body).some(answer => !answer.reasoning_content) && 'noThought') ||
        (thinks(body) && isForced(body) && 'toolChoice'),
    },
  ],
  [
    'qwen4-max',
    {
      refuses: body =>
        (!isDepth(body, 'none', 'low', 'high', 'xhigh') && 'depth') || (thinks(body) && isForced(body) && 'toolChoice'),
    },
  ],
  [
    'kimi-k3',
    {
      refuses: body =>
        (!isDepth(body, 'low', 'high', 'max') && 'depth') ||
        (body.temperature !== undefined && 'temperature') ||
        (answersIn(body).some(answer => answer.tool_calls && !answer.reasoning_content) && 'noThought') ||
        (isForced(body) && body.tool_choice !== 'required' && 'toolChoice') ||
        (!toolsIn(body).every(tool => /^[a-z_][\w-]{2,63}$/i.test(tool.name) && isPlain(tool.parameters)) &&
          'toolForm'),
    },
  ],
  [
    'glm-5.3',
    {
      refuses: body =>
        (!isDepth(body, 'low', 'high', 'max') && 'depth') ||
        (![undefined, 'auto'].includes(body.tool_choice as undefined) && 'toolChoice'),
    },
  ],
  [
    'doubao-seed-2-1',
    {
      refuses: body =>
        (Boolean(body.max_tokens && body.max_completion_tokens) && 'twoLimits') ||
        (answersIn(body).some(({ encrypted_content: seal = sealed.data }) => seal !== sealed.data) && 'seal'),
      wire: arkWire,
    },
  ],
  [
    // Has no choice whether to think.
    'practice-fixed',
    { refuses: body => 'enable_thinking' in body && 'noSwitch' },
  ],
  // The money that is left is enough for short answers.
  ['openrouter-poor', { refuses: ({ max_tokens = Infinity }) => Number(max_tokens) > 3919 && 'dear' }],
])

function answersIn({ messages }: ChatBody) {
  return messages.filter(({ role }) => role === 'assistant') as (AssistantMessage & { encrypted_content?: string })[]
}

function toolsIn({ tools = [] }: ChatBody) {
  return (tools as FunctionTool[]).map(tool => tool.function)
}

/** It may not choose whether to call a tool. */
function isForced({ tool_choice: choice = 'auto' }: ChatBody): boolean {
  return choice !== 'auto' && choice !== 'none'
}

function thinks({ reasoning_effort, thinking }: ChatBody): boolean {
  return reasoning_effort !== 'none' && (thinking as { type?: string } | undefined)?.type !== 'disabled'
}

function isDepth({ reasoning_effort: depth }: ChatBody, ...depths: string[]): boolean {
  return depth === undefined || depths.includes(String(depth))
}

/** No `type` beside `anyOf`, and one schema for all items. */
function isPlain(schema: unknown): boolean {
  if (typeof schema !== 'object' || schema === null) return true
  const { type, anyOf, items } = schema as Record<string, unknown>
  return !(type && anyOf) && !Array.isArray(items) && Object.values(schema).every(isPlain)
}

/** Its thinking comes sealed, too, and without a limit an answer ends at 4,096 tokens. */
function arkWire(usual: Wire, { max_tokens, max_completion_tokens }: ChatBody): Wire {
  const limit = max_tokens || max_completion_tokens ? Infinity : 4 * 4096
  let length = 0
  let isOpen = false
  const seal = () => {
    const delta = { content: '', encrypted_content: sealed.data }
    const line = isOpen ? `data: ${JSON.stringify({ choices: [{ delta }] })}\n\n` : ''
    isOpen = false
    return line
  }
  return {
    ...usual,
    thinking: delta => {
      isOpen = true
      return usual.thinking(delta)
    },
    text: delta => {
      length += delta.length
      return seal() + (length > limit ? '' : usual.text(delta))
    },
    call: call => seal() + usual.call(call),
    end: said => usual.end(length > limit ? { ...said, finish: 'length' } : said),
  }
}
