/*
 * Turns the steps of an answer into event-stream text, or into one whole body, and returns it
 * without writing anything itself. One call of messagesWire holds the state of one streamed
 * answer: the number of its newest block and the type of the open one. Each new block first closes
 * the one before, so the functions must be called in the order of the answer, start first and end
 * last.
 */
import type { Said, Wire } from './answer'

interface Particulars {
  /** Of its thoughts. */
  signature?: string
  showsThoughts?: boolean
  /** Names of tools that the service runs by itself, after those of the program. */
  ownTools?: string[]
  /** What these have found since the last answer. */
  found?: object[]
}

/** The Messages format: an answer is a row of blocks, each with a start and an end. */
export function messagesWire(
  model: string,
  { signature = 'signed', showsThoughts = true, ownTools = [], found = [] }: Particulars = {},
): Wire {
  const head = { id: 'msg_practice', type: 'message', role: 'assistant', model }
  const event = (type: string, data: object) => `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`
  // Counted up before use, so the first block gets 0.
  let index = -1
  let open = ''

  // Gives an empty string when no block is open, so begin and end need not check. A signature has
  // to come before the stop of its thinking block.
  const close = () => {
    const delta = { type: 'signature_delta', signature }
    const signed = open === 'thinking' ? event('content_block_delta', { index, delta }) : ''
    const end = open ? event('content_block_stop', { index }) : ''
    open = ''
    return signed + end
  }
  const begin = (content_block: object) => close() + event('content_block_start', { index: ++index, content_block })
  /** More of the open block, or the start of a new one. */
  const grow = (type: 'text' | 'thinking', delta: string) => {
    // begin closes the old block by the old value of open, which therefore changes only
    // afterwards. Thinking "a", "b", then text "c" gives block 0 with two deltas, signature and
    // stop, then block 1.
    const start = open === type ? '' : begin({ type, [type]: '' })
    open = type
    return start + event('content_block_delta', { index, delta: { type: `${type}_delta`, [type]: delta } })
  }

  return {
    contentType: 'text/event-stream',
    start: () =>
      event('message_start', { message: { ...head, content: [], usage: { input_tokens: 1, output_tokens: 1 } } }) +
      found.map(result => begin(result) + event('content_block_stop', { index })).join(''),
    text: delta => grow('text', delta),
    // Hidden thoughts still open a block, which ends up empty but signed.
    thinking: delta => grow('thinking', showsThoughts ? delta : ''),
    call: ({ id, name }) => {
      const start = begin({ type: ownTools.includes(name) ? 'server_tool_use' : 'tool_use', id, name, input: {} })
      open = 'tool_use'
      return start
    },
    // Goes to the newest block, so these pieces must follow their call before another block
    // begins.
    callArguments: partial_json =>
      event('content_block_delta', { index, delta: { type: 'input_json_delta', partial_json } }),
    end: said =>
      close() +
      event('message_delta', { delta: { stop_reason: reasonOf(said) }, usage: usageOf(said) }) +
      event('message_stop', {}),
    failure: (status, body) =>
      event('error', { error: { type: status === 503 ? 'overloaded_error' : 'api_error', message: body } }),
    whole: said => ({
      ...head,
      content: [
        ...(said.thinking ? [{ type: 'thinking', thinking: said.thinking, signature }] : []),
        ...(said.text ? [{ type: 'text', text: said.text }] : []),
        ...said.calls.map(({ id, name, arguments: input }) => ({
          type: 'tool_use',
          id,
          name,
          input: JSON.parse(input),
        })),
      ],
      stop_reason: reasonOf(said),
      usage: usageOf(said),
    }),
  }
}

function reasonOf({ finish, calls }: Said): string {
  return finish ?? (calls.length > 0 ? 'tool_use' : 'end_turn')
}

function usageOf({ usage }: Said) {
  // The input count includes the cached tokens: 100 with 80 cached is reported as 20 and 80.
  return {
    input_tokens: usage.input - usage.cached,
    cache_read_input_tokens: usage.cached,
    output_tokens: usage.output,
  }
}
