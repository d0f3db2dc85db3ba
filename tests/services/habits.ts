import type { Wire } from './answer'
import type { FailureName } from './failures'
import type { ChatBody } from './model'

/** How some models differ from the rest, whatever their script says. */
interface Habit {
  /** What it answers to a request that it doesn't take. */
  refuses(body: ChatBody): FailureName | false
  wire?(usual: Wire): Wire
}

const sealed = { type: 'reasoning.encrypted', data: 'c2VhbGVk', index: 0 }
const signature = { google: { thought_signature: 'c2lnbmVk' } }

/** By the model's id. */
export const habits = new Map<string, Habit>([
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
])
