import type { IncomingHttpHeaders } from 'node:http'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { Wire } from './answer'
import { claudeRefuses, claudeWire } from './claude'
import type { FailureName } from './failures'
import type { ChatBody } from './model'
import {
  blind,
  breaks,
  callsAnswered,
  choices,
  depths,
  freeWhileThinking,
  picturesInside,
  type Rule,
  schemasPlain,
  silentAlone,
  thoughtsBack,
  thoughtsBesideTools,
  toolsNamed,
  without,
} from './rules'

/** How some models differ from the rest, whatever their script says. */
interface Habit {
  /** What it answers to a request that it doesn't take. */
  refuses(body: ChatBody, headers: IncomingHttpHeaders, path: string): FailureName | false
  wire?(usual: Wire, body: ChatBody, path: string): Wire
}

type Sealed = ProviderMessage & { encrypted_content?: string }

const sealed = { type: 'reasoning.encrypted', data: 'c2VhbGVk', index: 0 }
const signature = { google: { thought_signature: 'c2lnbmVk' } }

/** OpenAI's models of today think beside their tools in one interface alone; the strongest are nowhere else. */
const thinkerWithTools = (orNone: boolean): Habit => ({
  refuses: ({ tools, reasoning_effort: effort }, _, path) =>
    path.endsWith('/chat/completions') && tools !== undefined && !(orNone && effort === 'none') && 'toolsInResponses',
})

/** Its thoughts hold only behind what stood before them. In other formats, relays translate for it. */
const claude: Habit = {
  refuses: (body, headers, path) => path === '/v1/messages' && claudeRefuses(body as never, headers),
  wire: (usual, body, path) => (path === '/v1/messages' ? claudeWire(body as never) : usual),
}

/** A model that refuses what all do, and what breaks these rules. */
const keeps = (...rules: Rule[]): Habit => ({ refuses: body => breaks(body, [callsAnswered, toolsNamed, ...rules]) })

const deepSeek = [depths('low', 'high', 'max'), thoughtsBesideTools, freeWhileThinking]
const qwen = (...known: string[]): Habit => ({
  ...keeps(depths('none', ...known), freeWhileThinking, without(['thinking', 'thinking_budget'])),
  wire: oneCallAtATime,
})
const kimi = keeps(
  depths('low', 'high', 'max'),
  without(['temperature', 'top_p'], 'temperature'),
  ...[choices('auto', 'none', 'required'), thoughtsBack, schemasPlain, picturesInside],
)
const glm = [choices('auto'), without(['max_completion_tokens', 'enable_thinking'])]
const openRouter = without(['thinking', 'output_config', 'enable_thinking', 'thinking_budget'])

/** By the model's id. Those with the names of real models refuse what these do, at their makers. */
export const habits = new Map<string, Habit>([
  ['claude-opus-5-6', claude],
  ['claude-sonnet-5-6', claude],
  ['claude-haiku-5-5', claude],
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
  // Signs its calls, and goes on only from calls that bear its signatures.
  ['practice-signer', { refuses: callsSigned, wire: signedWire }],
  ['deepseek-chat', { refuses: () => 'notListed' }],
  ['doubao-unopened', { refuses: () => 'notOpen' }],
  ['deepseek-flash', keeps(...deepSeek)],
  ['deepseek-v4-pro', keeps(...deepSeek, blind)],
  ['qwen4-max', qwen('low', 'high', 'xhigh')],
  ['qwen3.8-flash', qwen('low', 'medium', 'xhigh')],
  ['kimi-k3', kimi],
  ['kimi-k3.1-pro', kimi],
  ['glm-5.3-flash', keeps(...glm, depths('low', 'high', 'max'), without(['thinking'], 'depth'))],
  ['glm-5.3', keeps(...glm, depths('low', 'high', 'max'), without(['thinking'], 'depth'), blind)],
  ['glm-4.7-flash', keeps(...glm, without(['reasoning_effort']), blind)],
  [
    'doubao-seed-2-1',
    {
      ...keeps(
        depths('minimal', 'low', 'medium', 'high'),
        silentAlone,
        body => Boolean(body.max_tokens && body.max_completion_tokens) && 'twoLimits',
        ({ messages }) =>
          messages.some(({ encrypted_content: seal = sealed.data }: Sealed) => seal !== sealed.data) && 'seal',
      ),
      wire: arkWire,
    },
  ],
  // Answers in words alone, whatever it is offered.
  [
    'tencent/Hunyuan-MT-7B',
    { ...keeps(without(['enable_thinking', 'thinking_budget'], 'noSwitch'), blind), wire: wordsOnly },
  ],
  ['deepseek-ai/DeepSeek-V4', keeps(depths('high', 'max'), without(['thinking']), blind)],
  ['x-ai/grok-5', { ...keeps(openRouter, depths('low', 'medium', 'high'), callsSigned), wire: signedWire }],
  [
    // Has no choice whether to think.
    'practice-fixed',
    { refuses: body => 'enable_thinking' in body && 'noSwitch' },
  ],
  // The money that is left is enough for short answers.
  ['openrouter-poor', { refuses: ({ max_tokens = Infinity }) => Number(max_tokens) > 3919 && 'dear' }],
])

function callsSigned({ messages }: ChatBody): FailureName | false {
  const isUnsigned = (message: ProviderMessage) => {
    const sent = JSON.stringify(message)
    return 'tool_calls' in message && ![[sealed], signature].every(mark => sent.includes(JSON.stringify(mark)))
  }
  return messages.some(isUnsigned) && 'signature'
}

function signedWire(usual: Wire): Wire {
  return {
    ...usual,
    call: call => {
      const tool_calls = [{ index: call.index, extra_content: signature }]
      const delta = { tool_calls, ...(call.index === 0 && { reasoning_details: [sealed] }) }
      return `${usual.call(call)}data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`
    },
  }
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

function oneCallAtATime(usual: Wire, { parallel_tool_calls: isFree }: ChatBody): Wire {
  let last = 0
  return {
    ...usual,
    call: call => {
      last = call.index
      return last > 0 && !isFree ? '' : usual.call(call)
    },
    callArguments: text => (last > 0 && !isFree ? '' : usual.callArguments(text)),
  }
}

function wordsOnly(usual: Wire): Wire {
  return {
    ...usual,
    call: () => '',
    callArguments: () => '',
    end: said => usual.end({ ...said, calls: [] }),
    whole: said => usual.whole({ ...said, calls: [] }),
  }
}
