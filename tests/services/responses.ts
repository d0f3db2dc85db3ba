/*
 * Plays the service's side of the Responses interface: it checks a request, turns its items into
 * messages, and writes the answer as a stream of events or as one object. `responsesWire` builds
 * an answer from one open item at a time, and `close` puts each finished item into `sentItems`,
 * which all requests share. `responsesRefusal` holds the items of a later request against that
 * record, so reasoning is accepted only if a wire in this process has closed it. `messagesFrom`
 * checks nothing itself.
 */
import { randomUUID } from 'node:crypto'
import type { ContentPart, ProviderMessage } from '../../shared/models/provider-messages'
import type { Said, Wire } from './answer'
import { type Refusal, refusal } from './failures'

/** The Responses interface: an answer is a row of items, and the next request has to hold them again as they came. */

interface Item {
  type?: string
  id?: string
  [field: string]: unknown
}

export interface ResponsesRequest {
  model: string
  input: Item[]
  [field: string]: unknown
}

/** Items of earlier answers, by their id: what they were, and the thinking that came before them. */
const sentItems = new Map<string, { item: string; thinking?: string }>()

export function responsesWire({ model, reasoning, include }: ResponsesRequest): Wire {
  const { effort, summary } = (reasoning ?? {}) as { effort?: string; summary?: string }
  // Leaving out the effort counts as thinking; only an explicit "none" turns it off.
  const thinks = takesEffort(model) && effort !== 'none'
  const response = { id: 'resp_practice', object: 'response', model, error: null, incomplete_details: null }
  const event = (type: string, data: object) => `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`
  const output: Item[] = []
  /** The last item, until it is whole, and all its words. */
  let open: Item | null = null
  let words = ''
  // Speaks of the last item in `output`. That is also the open one, or the one just closed,
  // because `add` closes before it pushes.
  const at = () => ({ output_index: output.length - 1, item_id: output.at(-1)?.id })

  // Gives an empty string when nothing is open, so it may be called at any time. The seal has to
  // be set before the item is recorded, since `itemsRefusal` compares the whole JSON.
  const close = (): string => {
    const item = open
    if (!item) return ''
    open = null
    if (item.type === 'reasoning' && include) item.encrypted_content = `sealed ${item.id}`
    // Each item after a reasoning item is tied to the latest one: in the row reasoning, message,
    // call, both the message and the call need that reasoning back.
    const thinking = item.type === 'reasoning' ? undefined : output.findLast(({ type }) => type === 'reasoning')?.id
    sentItems.set(String(item.id), { item: JSON.stringify(item), ...(thinking && { thinking }) })
    return event('response.output_item.done', { ...at(), item })
  }
  const add = (item: Item): string => {
    // An answer of a thinking model has to begin with reasoning. If something else comes first, an
    // empty reasoning item is opened and closed before it. `think` comes back into `add` here, but
    // with a reasoning item, so it goes no deeper.
    const before = close() + (thinks && output.length === 0 && item.type !== 'reasoning' ? think('') + close() : '')
    // The same object lies in `output`, so what `grow` and `close` write to it later shows up in
    // the final response.
    open = { id: `${item.type}_${randomUUID()}`, ...item }
    words = ''
    output.push(open)
    return before + event('response.output_item.added', { ...at(), item: open })
  }
  const grow = (item: Item, field: string, delta: string, content: (words: string) => unknown, type: string) => {
    // Goes on with the open item if it has the same type, or else begins a new one. This must come
    // before the delta is added to `words`, because `add` empties them.
    const begun = open?.type === item.type ? '' : add(item)
    words += delta
    // The field is made anew from all words so far. An empty delta opens the item, but changes no
    // field and sends no delta event.
    if (open && delta) open[field] = content(words)
    return begun + (delta && event(`response.${type}.delta`, { ...at(), delta }))
  }
  /** Nobody sees it who hasn't asked for a summary. */
  const think = (delta: string): string => {
    const summed = (text: string) => [{ type: 'summary_text', text }]
    // Without a summary the words are dropped here, yet the reasoning item itself still appears in
    // the answer.
    return grow({ type: 'reasoning', summary: [] }, 'summary', summary ? delta : '', summed, 'reasoning_summary_text')
  }
  const say = (delta: string) => {
    const said = (text: string) => [{ type: 'output_text', text, annotations: [] }]
    const message = { type: 'message', role: 'assistant', phase: 'commentary', content: [] }
    return grow(message, 'content', delta, said, 'output_text')
  }
  // Uses `add` directly, not `grow`, so that two calls in a row become two items.
  const call = (id: string, name: string) => add({ type: 'function_call', call_id: id, name, arguments: '' })
  // Relies on `call` having opened the item; the one given here has neither a name nor a call id.
  const argue = (delta: string) =>
    grow({ type: 'function_call' }, 'arguments', delta, text => text, 'function_call_arguments')
  const end = (said: Said) => {
    // "length" gets the interface's own word, and another reason is passed on as it is. With no
    // reason the answer is "completed" and `incomplete_details` stays null.
    const reason = said.finish === 'length' ? 'max_output_tokens' : said.finish
    const status = reason ? 'incomplete' : 'completed'
    return { ...response, status, output, usage: usageOf(said), ...(reason && { incomplete_details: { reason } }) }
  }

  return {
    contentType: 'text/event-stream',
    start: () => event('response.created', { response: { ...response, status: 'in_progress', output: [] } }),
    text: say,
    thinking: think,
    call: ({ id, name }) => call(id, name),
    callArguments: argue,
    end: said => {
      // Closing comes first: it sends the last item's done event and seals the item before the
      // whole response is written out.
      const last = close()
      const whole = end(said)
      return last + event(`response.${whole.status}`, { response: whole })
    },
    failure: (status, body) => {
      // Expects JSON text with an `error` that has a message; other text would throw.
      const { message } = JSON.parse(body).error
      const error = { code: status >= 500 ? 'server_error' : 'invalid_prompt', message }
      const failed = { response: { ...response, status: 'failed', error } }
      return event('error', { error }) + event('response.failed', failed)
    },
    // No further item follows to close the last one. Without `close` it would get no seal and be
    // missing from `sentItems`.
    whole: said => {
      close() // it has heard all of it piece by piece
      return end(said)
    },
  }
}

/**
 * Cached and reasoning tokens are details and not added again: 100 in, 40 of them cached, and 20
 * out make 120.
 */
function usageOf({ usage }: Said) {
  return {
    input_tokens: usage.input,
    input_tokens_details: { cached_tokens: usage.cached, cache_write_tokens: 0 },
    output_tokens: usage.output,
    output_tokens_details: { reasoning_tokens: usage.reasoning },
    total_tokens: usage.input + usage.output,
  }
}

/** The same conversation in messages, which tell the practice model what to do. The items of an answer make one. */
export function messagesFrom(input: Item[]): ProviderMessage[] {
  const messages: ProviderMessage[] = []
  for (const { type, role, call_id, output, content, ...item } of input) {
    const last = messages.at(-1)
    if (type === 'function_call_output') {
      messages.push({ role: 'tool', tool_call_id: String(call_id), content: contentOf(output) })
    } else if (role === 'developer') {
      messages.push({ role: 'system', content: contentOf(content) })
    } else if (role === 'user') {
      messages.push({ role: 'user', content: contentOf(content) })
    } else {
      // Neighbouring items of an answer go into one message: reasoning, text and two calls become
      // one assistant message with two `tool_calls`. A tool result or a user's words end it.
      const answer = last?.role === 'assistant' ? last : { role: 'assistant' as const, content: '' }
      if (answer !== last) messages.push(answer)
      if (type === 'function_call') {
        const call = { name: String(item.name), arguments: String(item.arguments) }
        answer.tool_calls = [...(answer.tool_calls ?? []), { id: String(call_id), type: 'function', function: call }]
      } else if (type !== 'reasoning') {
        // Replaces the content, so of several texts in one answer the last remains. Reasoning adds
        // nothing, though it may have begun the message.
        answer.content = contentOf(content)
      }
    }
  }
  return messages
}

/**
 * Null and undefined become an empty string. Every part that isn't an image is taken for text, be
 * it input or output.
 */
function contentOf(content: unknown): string | ContentPart[] {
  if (!Array.isArray(content)) return String(content ?? '')
  return content.map(({ type, text, image_url: url }) =>
    type === 'input_image' ? { type: 'image_url', image_url: { url } } : { type: 'text', text },
  )
}

/**
 * The order matters: `effortsOf` cuts "max" off the end or "none" off the beginning.
 */
const efforts = ['none', 'low', 'medium', 'high', 'xhigh', 'max']

const takesEffort = (model: string) => !/^gpt-4/.test(model)

/** Depths of thinking, lowest first. */
function effortsOf(model: string): string[] {
  if (/gpt-5\.[1-5]/.test(model)) return efforts.slice(0, -1)
  return /astra|-6\.[12]-sol/.test(model) ? efforts.slice(1) : efforts
}

const fields = [
  ...['model', 'input', 'instructions', 'stream', 'store', 'include', 'reasoning', 'text', 'max_output_tokens'],
  ...['tools', 'tool_choice', 'parallel_tool_calls', 'temperature', 'top_p', 'prompt_cache_key'],
]

/** What the service finds wrong with a request. Null: it answers. */
export function responsesRefusal(body: ResponsesRequest): Refusal | null {
  // The default limit of 16 is the lowest allowed, so a request without one passes.
  const { model, reasoning, include, temperature, max_output_tokens: limit = 16, tools = [] } = body
  const { effort = 'medium', summary } = (reasoning ?? {}) as { effort?: string; summary?: string }
  const unknown = Object.keys(body).find(field => !fields.includes(field))
  if (unknown) return refusal(`Unknown parameter: '${unknown}'.`, { param: unknown })
  if (Number(limit) < 16 || Number(limit) > 128_000) {
    const [side, value] = Number(limit) < 16 ? ['below minimum', '>= 16'] : ['above maximum', '<= 128000']
    return refusal(`Invalid 'max_output_tokens': integer ${side} value. Expected a value ${value}, but got ${limit}.`)
  }
  const unsupported = (name: string) => refusal(`Unsupported parameter: '${name}' is not supported with this model.`)
  if (!takesEffort(model)) {
    if (reasoning) return unsupported('reasoning.effort')
    if (include) return refusal('Encrypted content is not supported with this model.')
  } else if (!effortsOf(model).includes(effort)) {
    const list = effortsOf(model).map(one => `'${one}'`)
    const known = `${list.slice(0, -1).join(', ')}, and ${list.at(-1)}`
    return refusal(
      `Unsupported value: '${effort}' is not supported with the '${model}' model. Supported values are: ${known}.`,
      { param: 'reasoning.effort', code: 'unsupported_value' },
    )
  } else if (temperature !== undefined && effort !== 'none') {
    return unsupported('temperature')
  }
  if (summary && /unverified/.test(model)) {
    const param = 'reasoning.summary'
    return refusal('Your organization must be verified to generate reasoning summaries.', { param })
  }
  // Finds the first tool that is no function, has an unfit name, or stands beyond the 128th place.
  const nameless = (tools as Item[]).findIndex(
    ({ type, name }, i) => type !== 'function' || !/^[\w-]{1,128}$/.test(String(name)) || i >= 128,
  )
  if (nameless >= 0) return refusal(`Missing required parameter: 'tools[${nameless}].name'.`)
  return itemsRefusal(body.input)
}

/**
 * Calls and results must pair up by `call_id`, whatever their order. After that, each item is
 * compared with what was sent.
 */
function itemsRefusal(input: Item[]): Refusal | null {
  const ids = (kind: string) => input.filter(({ type }) => type === kind).map(item => item.call_id)
  const [calls, results] = [ids('function_call'), ids('function_call_output')]
  const open = calls.find(id => !results.includes(id))
  if (open) return refusal(`No tool output found for function call ${open}.`)
  const stray = results.find(id => !calls.includes(id))
  if (stray) return refusal(`No tool call found for function call output with call_id ${stray}.`)
  for (const [i, item] of input.entries()) {
    const { id, type, encrypted_content: seal } = item
    const sent = sentItems.get(id ?? '')
    // An id is accepted only on reasoning and on items that followed reasoning. An item from an
    // answer without thinking has to come back without its id.
    const isKept = sent?.thinking || type === 'reasoning'
    if (id && !isKept) return refusal(`Item with id '${id}' not found.`, { status: 404 })
    if (sent?.thinking && !input.some(other => other.id === sent.thinking)) {
      return refusal(
        `Item '${id}' of type '${type}' was provided without its required 'reasoning' item: '${sent.thinking}'.`,
      )
    }
    if (type !== 'reasoning') continue
    if (!seal) {
      const reason = 'Items are not persisted when `store` is set to false.'
      return refusal(`Item with id '${id}' not found. ${reason}`, { status: 404 })
    }
    // Compares text, so even fields in another order count as a change.
    if (sent?.item !== JSON.stringify(item)) {
      const code = 'invalid_encrypted_content'
      return refusal(`The encrypted content for item ${id} could not be verified.`, { code })
    }
    // The next item must carry its own id and have been recorded after this very reasoning.
    // Reasoning at the end of the input therefore fails.
    if (sentItems.get(input[i + 1]?.id ?? '')?.thinking !== id) {
      return refusal(`Item '${id}' of type 'reasoning' was provided without its required following item.`)
    }
  }
  return null
}
