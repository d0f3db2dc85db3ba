/*
 * Turns the events of a Responses stream, or one whole answer, into shown text, thinking and tool
 * cards and into the result of the call. Each event finds its step by its type, and the place of
 * its item ties pieces, finished items and calls together. Pieces are shown as they come; a
 * finished item adds only what no piece has told, and the end of the response takes in items that
 * never came alone. After the last read, end() must run, as it puts calls and items into the
 * result.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { asText, fieldsOf, listOf } from '../../../shared/basics/values'
import type { ToolCall } from '../../../shared/tools/tool'
import { noteEnd } from '../answer-end'
import { errorIn, isRefusal } from '../chat-completions/chat-completions-answer'
import { HttpError } from '../errors/http-error'
import type { AnsweredCall } from '../model-call'
import { normalizeUsage } from '../service/request-usage'
import { AnswerWriter } from '../stream/answer-writer'
import { CallIds } from '../stream/call-ids'
import { ToolCards } from '../stream/tool-cards'
import type { Item } from './responses-request'

type Fields = Record<string, unknown>

/** What breaks an answer off has no status. All that isn't named here lies in the request. */
const errorStatuses: Record<string, number> = {
  server_error: 500,
  rate_limit_exceeded: 429,
  insufficient_quota: 429,
}

/** Reads an answer of the Responses interface. Its items are kept as they came: the service wants them back. */
export class ResponsesAnswer {
  private readonly writer: AnswerWriter
  private readonly cards: ToolCards
  private readonly ids: CallIds
  /** The finished ones by their place, like the calls. */
  private readonly items = new Map<number, Item>()
  /**
   * Under the same places as the items, which lets end() find the call that belongs to an item.
   */
  private readonly calls = new Map<number, ToolCall>()
  /** Places of which some words have been shown. */
  private readonly told = new Set<number>()
  /** Where the last words and the last thoughts came from. Those from elsewhere begin a new paragraph. */
  private readonly last = { text: '', thinking: '' }

  constructor(private readonly call: AnsweredCall) {
    this.writer = new AnswerWriter(call)
    this.cards = new ToolCards(call)
    this.ids = new CallIds(call.messages)
  }

  /** An event of the stream, or the whole answer. */
  read(sent: unknown): void {
    const event = fieldsOf(sent)
    // An error can come as a plain object without a type, which would otherwise match no step and
    // pass unnoticed.
    if (!event.type && !event.output && isRefusal(event)) throw errorIn(event)
    if (event.output) this.finish(event)
    else lookUp(this.steps, asText(event.type))?.(event, Number(event.output_index ?? 0))
  }

  /**
   * Items are kept only of an answer that ended well. After any other finish, such as length, the
   * calls are still set but the blocks are left alone.
   */
  end(): void {
    this.close()
    const { result } = this.call
    noteEnd(this.call)
    result.toolCalls = inOrder(this.calls)
      .map(([, call]) => call)
      .filter(({ name }) => name)
    if (result.finish !== 'stop' && result.finish !== 'tool_calls') return
    // The item gets the id that we gave the call. The next request compares both, and with the
    // service's own id it would take the items for incomplete and build them anew from the words.
    result.blocks = inOrder(this.items).map(([place, item]) => {
      const call = this.calls.get(place)
      return call ? { ...item, call_id: call.id } : item
    })
  }

  close(): void {
    this.cards.close()
  }

  private readonly steps: Record<string, (event: Fields, place: number) => void> = {
    'response.output_item.added': ({ item }, place) => this.open(fieldsOf(item), place),
    'response.reasoning_summary_text.delta': ({ delta, summary_index }, place) =>
      this.tell('thinking', delta, place, summary_index),
    'response.reasoning_text.delta': ({ delta }, place) => this.tell('thinking', delta, place),
    'response.output_text.delta': ({ delta }, place) => this.tell('text', delta, place),
    'response.refusal.delta': ({ delta }, place) => this.tell('text', delta, place),
    'response.function_call_arguments.delta': ({ delta }, place) => {
      // Pieces for a place without a call are dropped. Nothing is lost if the finished item
      // follows, since it has the whole arguments.
      const call = this.calls.get(place)
      if (!call) return
      const piece = asText(delta)
      call.arguments += piece
      this.call.result.argChars += piece.length
      if (call.shown) this.cards.grow(call.id, call.arguments)
    },
    'response.output_item.done': ({ item }, place) => this.take(fieldsOf(item), place),
    'response.completed': ({ response }) => this.finish(fieldsOf(response)),
    'response.incomplete': ({ response }) => this.finish(fieldsOf(response)),
    'response.failed': ({ response }) => this.finish({ ...fieldsOf(response), status: 'failed' }),
    // The fields of the error lie either under error or in the event itself.
    error: event => fail(event.error ? fieldsOf(event.error) : event),
  }

  /**
   * Text and thinking each remember their own last source. After 0.0, more from 0.0 is joined
   * directly, while 0.1 or 1.0 begins a new paragraph. Empty words return before the place is
   * marked as told, or the finished item would be kept from showing its text.
   */
  private tell(kind: 'text' | 'thinking', piece: unknown, place: number, part: unknown = 0): void {
    const words = asText(piece)
    const from = `${place}.${part}`
    if (!words) return
    this.told.add(place)
    this.writer[kind](this.last[kind] && this.last[kind] !== from ? `\n\n${words}` : words)
    this.last[kind] = from
  }

  /** Shows a call as soon as its name is known. */
  private open(item: Fields, place: number): void {
    // Runs when an item is announced and again when it is finished. The second time must change
    // nothing, or the call would get another id and another card.
    if (item.type !== 'function_call' || this.calls.has(place)) return
    const name = asText(item.name)
    const shown = this.cards.has(name)
    const call = { id: this.ids.own(item.call_id), name, arguments: asText(item.arguments), shown }
    this.calls.set(place, call)
    if (!shown) return
    this.writer.begin()
    this.call.emit({ type: 'tool_start', id: call.id, name, args: call.arguments })
  }

  /** Only now is an item whole. Of some, nothing has come before. */
  private take(item: Fields, place: number): void {
    // The whole arguments replace the pieces instead of adding to them; empty ones leave the
    // pieces in place. Where pieces were told, their words aren't repeated. Otherwise each part of
    // a summary becomes a paragraph, while the parts of a message share one source and run
    // together.
    this.items.set(place, item)
    this.open(item, place)
    const call = this.calls.get(place)
    if (call) call.arguments = asText(item.arguments) || call.arguments
    if (this.told.has(place)) return
    for (const [i, part] of listOf(item.summary).entries()) this.tell('thinking', fieldsOf(part).text, place, i)
    if (item.type !== 'message') return
    for (const part of listOf(item.content).map(fieldsOf)) this.tell('text', part.text ?? part.refusal, place)
  }

  /**
   * A failure throws before anything of the output is taken. An incomplete answer ends with its
   * reason, where max_output_tokens becomes length. A complete one ends with tool_calls as soon as
   * there is a single call, even beside text.
   */
  private finish({ status, output, usage, error, incomplete_details }: Fields): void {
    if (status === 'failed') fail(fieldsOf(error))
    for (const [place, item] of listOf(output).entries()) {
      if (!this.items.has(place)) this.take(fieldsOf(item), place)
    }
    const { result } = this.call
    const counted = normalizeUsage(usage)
    if (counted) result.usage = counted
    const reason = status === 'incomplete' && (asText(fieldsOf(incomplete_details).reason) || 'incomplete')
    if (reason) result.finish = reason === 'max_output_tokens' ? 'length' : reason
    else result.finish = this.calls.size > 0 ? 'tool_calls' : 'stop'
  }
}

/**
 * A known code gives its status, an unknown one such as invalid_prompt gives 400, and none at all
 * gives 500. The error goes along as JSON, like the body of a refused request, because learnFrom
 * searches that body for what was refused.
 */
function fail(error: Fields): never {
  const code = asText(error.code)
  throw new HttpError(code ? (lookUp(errorStatuses, code) ?? 400) : 500, JSON.stringify({ error }))
}

/**
 * A Map keeps the order in which its entries came, and items may finish in another one. Places are
 * compared as numbers, so 10 comes after 9.
 */
function inOrder<Value>(places: Map<number, Value>): [place: number, value: Value][] {
  return [...places].sort(([a], [b]) => a - b)
}
