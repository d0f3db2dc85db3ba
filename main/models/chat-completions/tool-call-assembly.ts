import { finiteNumber, jsonIn } from '../../../shared/basics/values'
import type { SignedThinking } from '../../../shared/models/provider-messages'
import type { ToolCall } from '../../../shared/tools/tool'
import type { ModelCall } from '../model-call'
import type { AnswerWriter } from '../stream/answer-writer'
import { CallIds } from '../stream/call-ids'
import { ToolCards } from '../stream/tool-cards'

/** A piece of a call, as chat completions send it. Any of it may be missing. */
export interface CallDelta {
  index?: unknown
  id?: unknown
  function?: { name?: unknown; arguments?: unknown } | null
  extra_content?: unknown
}

interface OpenCall extends ToolCall {
  /** Calls are sorted by it. */
  index: number
  /** Its id at the service, also when it got one of ours. */
  sentId?: unknown
  extra?: unknown
}

/** Puts calls together whose names and arguments come in pieces, several calls mixed. */
export class ToolCallAssembly {
  private readonly cards: ToolCards
  private readonly calls: OpenCall[] = []
  private readonly ids: CallIds

  constructor(
    private readonly call: Pick<ModelCall, 'messages' | 'tools' | 'emit' | 'result'>,
    private readonly writer: AnswerWriter,
  ) {
    this.cards = new ToolCards(call)
    this.ids = new CallIds(call.messages)
  }

  push(deltas: CallDelta[]): void {
    for (const [position, delta] of deltas.entries()) {
      const index = finiteNumber(delta.index) ?? position
      this.add(this.openCall(index, delta), delta)
    }
  }

  /** What the service has added to calls. It wants that back with them. */
  get extras(): SignedThinking['extras'] {
    return this.calls.flatMap(({ name, id, extra }) => (name && extra ? [{ callId: id, content: extra }] : []))
  }

  end(): ToolCall[] {
    this.close()
    const calls = this.calls.filter(call => call.name).sort((a, b) => a.index - b.index)
    for (const call of calls) if (!call.shown) call.id = this.ids.own(call.id)
    return calls.map(({ index: _index, sentId: _sentId, extra: _extra, ...call }) => call)
  }

  close(): void {
    this.cards.close()
  }

  /**
   * Some services give all calls of an answer the same index: then a name with a new id, or with none, begins the next.
   * So does the whole name of another tool, where a call without arguments never gets any.
   */
  private openCall(index: number, { id, function: part }: CallDelta): OpenCall {
    const open = this.calls.findLast(call => call.index === index)
    const isOther = open?.sentId ? id && id !== open.sentId : !id && part?.arguments
    const isNext = open && isOther && part?.name && jsonIn(open.arguments) !== undefined
    if (open && !isNext && !this.isOtherTool(open.name, part?.name)) return open
    const call = { index, id: '', name: '', arguments: '', shown: false }
    this.calls.push(call)
    return call
  }

  private isOtherTool(open: string, next: unknown): boolean {
    return typeof next === 'string' && next !== open && this.cards.has(open) && this.cards.has(next)
  }

  private add(call: OpenCall, { id, function: part, extra_content }: CallDelta): void {
    if (extra_content) call.extra = extra_content
    if (id) call.sentId = id
    if (typeof id === 'string' && id && !call.shown) call.id = id
    // Some services send the name in pieces, others send it again with every piece.
    if (typeof part?.name === 'string' && part.name !== call.name) call.name += part.name
    const args = textOf(part?.arguments)
    call.arguments += args
    this.call.result.argChars += args.length
    if (call.shown) {
      if (args) this.cards.grow(call.id, call.arguments)
    } else if (this.cards.has(call.name)) {
      call.id = this.ids.own(call.id)
      call.shown = true
      this.writer.begin()
      this.call.emit({ type: 'tool_start', id: call.id, name: call.name, args: call.arguments })
    }
  }
}

function textOf(args: unknown): string {
  if (typeof args === 'string') return args
  return args === undefined || args === null ? '' : JSON.stringify(args)
}
