/*
 * Turns an answer in the Messages format into events for the user and into the result of the call.
 * Events go one by one through read, which picks a handler by type; an answer in one piece takes
 * the same path of opening and closing blocks. Each block gathers its deltas in place, while new
 * text, thoughts and tool cards are passed on at once. Calls that the service runs itself are
 * remembered by id, so that their results can be shown with their arguments. After the last event,
 * end has to be called: only there do the blocks, tool calls and usage reach the result.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { asText, fieldsOf, isRecord, jsonIn, listOf } from '../../../shared/basics/values'
import { nativeComputerActions } from '../../../shared/tools/computer'
import type { ToolCall } from '../../../shared/tools/tool'
import { newsOfBalance } from '../../account'
import { noteEnd } from '../answer-end'
import { HttpError } from '../errors/http-error'
import type { AnsweredCall } from '../model-call'
import { normalizeUsage } from '../service/request-usage'
import { AnswerWriter } from '../stream/answer-writer'
import { CallIds } from '../stream/call-ids'
import { ToolCards } from '../stream/tool-cards'
import { CitationLinks } from './citation-links'
import type { Block, MessagesBody } from './messages-request'
import { fetchedPage, serverToolCard } from './server-web-tools'

/** An event of the stream, or the whole answer, which has the same parts. Relays put all kinds of things into them. */
type MessagesEvent = Record<string, unknown>

/**
 * A reason that isn't listed here goes into the result as the service wrote it.
 */
const finishes: Record<string, string> = {
  end_turn: 'stop',
  stop_sequence: 'stop',
  max_tokens: 'length',
  tool_use: 'tool_calls',
  refusal: 'content_filter',
  pause_turn: 'pause',
}

/**
 * An error inside a stream comes after the HTTP status has been sent, so its type has to supply
 * one: rate_limit_error becomes 429. Unlisted types count as 500.
 */
const errorStatuses: Record<string, number> = {
  invalid_request_error: 400,
  authentication_error: 401,
  permission_error: 403,
  not_found_error: 404,
  billing_error: 402,
  request_too_large: 413,
  rate_limit_error: 429,
  timeout_error: 504,
  overloaded_error: 529,
}

/** Reads an answer in the Messages format. Its blocks are kept as they came: the service wants them back. */
export class MessagesAnswer {
  private readonly writer: AnswerWriter
  private readonly cards: ToolCards
  private readonly links: CitationLinks
  private readonly ids: CallIds
  /**
   * By the index that the service gives, since deltas and stops name their block by it.
   */
  private readonly blocks = new Map<number, Block>()
  /** JSON text of the arguments that are still coming in. */
  private readonly inputs = new Map<Block, string>()
  /** Arguments that were cut off. The tool tells the model so. */
  private readonly broken = new Map<Block, string>()
  /** Arguments of the calls that the service runs itself. */
  private readonly served: Map<unknown, Record<string, unknown>>
  private usage: object | undefined
  private readonly hearNews: (news: unknown) => void

  constructor(
    private readonly call: AnsweredCall,
    sent: MessagesBody,
  ) {
    const hasComputer = call.tools.some(tool => tool.type.startsWith('computer_toolset_'))
    this.writer = new AnswerWriter(call)
    this.cards = new ToolCards(call, hasComputer ? nativeComputerActions : [])
    // The map of numbers belongs to the call and is filled further here, so a page cited in an
    // earlier step keeps its number.
    this.links = new CitationLinks(call.citations, sent.messages)
    this.ids = new CallIds(call.messages)
    // The service may have run them only now.
    const before = sent.messages.flatMap(({ content }) => content).filter(({ type }) => type === 'server_tool_use')
    this.served = new Map(before.map(({ id, input }) => [id, fieldsOf(input)]))
    this.hearNews = newsOfBalance(call.request.baseURL)
  }

  read(sent: unknown): void {
    const event = fieldsOf(sent)
    this.hearNews(event.tavrin)
    // Types without a handler are passed over.
    lookUp(this.steps, event.error ? 'error' : asText(event.type))?.(event) // relays leave out the type of an error
  }

  end(): void {
    this.close()
    const { result } = this.call
    // The map keeps the order of arrival; the service's order is that of the indexes.
    const blocks = [...this.blocks].sort(([a], [b]) => a - b).map(([, block]) => block)
    for (const block of blocks) this.closeInput(block) // a stream may end before its last block does
    result.blocks = blocks
    noteEnd(this.call)
    // Needs the closed inputs from above: before that, arguments still coming in are neither in
    // the block nor among the broken ones. Calls that the service runs itself are left out.
    result.toolCalls = blocks
      .filter(({ type, name }) => type === 'tool_use' && name)
      .map(block => this.toolCallOf(block))
    const usage = normalizeUsage(this.usage)
    if (usage) result.usage = usage
  }

  close(): void {
    this.cards.close()
  }

  private readonly steps: Record<string, (event: MessagesEvent) => void> = {
    message_start: ({ message }) => {
      this.usage = fieldsOf(fieldsOf(message).usage)
    },
    content_block_start: ({ index, content_block }) => {
      if (isRecord(content_block)) this.open(Number(index ?? 0), content_block as Block)
    },
    // A delta for a block that was never opened is dropped.
    content_block_delta: ({ index, delta }) => {
      const block = this.blocks.get(Number(index ?? 0))
      const fields = fieldsOf(delta)
      if (block) lookUp(this.deltas, asText(fields.type))?.(block, fields)
    },
    content_block_stop: ({ index }) => {
      const block = this.blocks.get(Number(index ?? 0))
      if (block) this.closeBlock(block)
    },
    message_delta: ({ delta, usage }) => this.finish(fieldsOf(delta).stop_reason, usage),
    // Fills in a reason only if message_delta gave none; "tool_calls" must not turn into "stop".
    message_stop: () => {
      this.call.result.finish ??= 'stop'
    },
    error: event => {
      throw new HttpError(lookUp(errorStatuses, asText(fieldsOf(event.error).type)) ?? 500, JSON.stringify(event))
    },
    /** The whole answer in one piece. */
    message: ({ content, usage, stop_reason }) => {
      for (const [index, block] of listOf(content).filter(isRecord).entries()) {
        this.open(index, block as Block)
        // Here the input is already complete: without pieces in inputs, closeInput leaves it
        // alone.
        this.closeBlock(block as Block)
      }
      this.finish(stop_reason ?? 'end_turn', usage)
    },
  }

  private finish(stated: unknown, usage: unknown): void {
    const reason = asText(stated)
    if (reason) this.call.result.finish = lookUp(finishes, reason) ?? reason
    // Some services count the input only at the start, and send 0 or null for it at the end.
    const counted = Object.entries(fieldsOf(usage)).filter(([, count]) => count)
    // With 1200 input tokens at the start, and 0 input and 85 output tokens at the end, the result
    // is 1200 and 85.
    this.usage = { ...this.usage, ...Object.fromEntries(counted) }
  }

  private open(index: number, block: Block): void {
    // Comes first, because the card, the kept block and the tool call must share one id. Calls run
    // by the service keep theirs, as their result blocks refer to it.
    if (block.type === 'tool_use') block.id = this.ids.own(block.id)
    this.blocks.set(index, block)
    if (block.type === 'text') this.writer.text(asText(block.text))
    if (block.type === 'thinking') this.writer.thinking(asText(block.thinking))
    if (block.type === 'tool_use' || block.type === 'server_tool_use') this.openCard(block)
    // Results of web calls are taken whole from the opening block; no delta adds to them.
    if (/^web_(search|fetch)_tool_result$/.test(block.type)) this.endServerCall(block)
  }

  /** Shows a call as soon as its name is known. */
  private openCard(block: Block): void {
    const { id, name, input } = block
    // In a stream the input usually starts as an empty object and follows in pieces, so the card
    // starts without arguments.
    const given = typeof input === 'object' && input !== null && Object.keys(input).length > 0
    const isWeb = block.type === 'server_tool_use' && (name === 'web_search' || name === 'web_fetch')
    if (!isWeb && !(block.type === 'tool_use' && this.cards.has(String(name)))) return
    this.writer.begin()
    if (isWeb) this.call.result.serverTools = [...(this.call.result.serverTools ?? []), String(name)]
    // Only the card gets the other name; the result and the block keep web_fetch.
    const shownName = isWeb && name === 'web_fetch' ? 'fetch_url' : String(name)
    this.call.emit({ type: 'tool_start', id: String(id), name: shownName, args: given ? JSON.stringify(input) : '' })
  }

  private readonly deltas: Record<string, (block: Block, delta: Record<string, unknown>) => void> = {
    text_delta: (block, { text }) => this.writer.text(append(block, 'text', text)),
    thinking_delta: (block, { thinking }) => this.writer.thinking(append(block, 'thinking', thinking)),
    signature_delta: (block, { signature }) => append(block, 'signature', signature),
    citations_delta: (block, { citation }) => {
      block.citations = [...listOf(block.citations), citation]
    },
    // The card gets all the text so far, while argChars grows by the new piece alone.
    input_json_delta: (block, { partial_json }) => {
      const piece = asText(partial_json)
      const input = (this.inputs.get(block) ?? '') + piece
      this.inputs.set(block, input)
      this.call.result.argChars += piece.length
      if (block.type === 'tool_use' && this.cards.has(String(block.name))) this.cards.grow(String(block.id), input)
    },
  }

  private closeBlock(block: Block): void {
    this.closeInput(block)
    // Links go behind the finished text, and only to the user: the block that goes back to the
    // service doesn't contain them.
    if (block.type === 'text' && Array.isArray(block.citations)) this.writer.text(this.links.linksFor(block.citations))
    if (block.type !== 'server_tool_use') return
    const input = fieldsOf(block.input)
    this.served.set(block.id, input)
    if (block.name === 'web_search' || block.name === 'web_fetch') {
      // The card was opened before the arguments were complete, so they are sent now.
      this.call.emit({ type: 'tool_args', id: String(block.id), args: JSON.stringify(input) })
    }
  }

  /**
   * Cut-off text such as {"path":"a can't be parsed: the block gets an input without fields, and
   * the raw text goes to broken. The entry is deleted at the end, so a second call from end
   * changes nothing.
   */
  private closeInput(block: Block): void {
    const input = this.inputs.get(block)
    if (input) block.input = fieldsOf(jsonIn(input))
    if (input && jsonIn(input) === undefined) this.broken.set(block, input)
    this.inputs.delete(block)
  }

  private endServerCall(block: Block): void {
    const page = fetchedPage(block)
    // Pages have to be added in the order they arrive, since citations may name a document by its
    // position.
    if (page) this.links.addPage(page)
    if (page?.text) this.call.onPage?.(page)
    // The call may stem from this answer or from an earlier message; an unknown id gives a card
    // without arguments.
    const card = serverToolCard(block, this.served.get(block.tool_use_id) ?? {})
    this.call.emit({ type: 'tool_end', id: String(block.tool_use_id), ...card })
  }

  private toolCallOf(block: Block): ToolCall {
    const { id, name, input, toolset_name } = block
    return {
      id: String(id),
      name: String(name),
      arguments: this.broken.get(block) ?? JSON.stringify(input ?? {}),
      shown: this.cards.has(String(name)),
      ...(typeof toolset_name === 'string' && { toolset: toolset_name }),
    }
  }
}

/** Answers the text that was added. */
function append(block: Block, field: string, piece: unknown): string {
  const text = asText(piece)
  // With "Hel" in the block and "lo" coming in, the block holds "Hello" and the caller gets "lo".
  block[field] = asText(block[field]) + text
  return text
}
