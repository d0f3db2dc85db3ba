import { once } from 'node:events'
import type { ServerResponse } from 'node:http'
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import { type FailureName, failures } from './failures'
import type { Act } from './script'

/** A way to put answers on the line. Made anew for each answer, for some formats count their blocks. */
export interface Wire {
  contentType: string
  start(): string
  text(delta: string): string
  thinking(delta: string): string
  call(call: Call): string
  /** More of the arguments of the last call. */
  callArguments(delta: string): string
  end(said: Said): string
  /** An error in the middle of an answer. */
  failure(status: number, body: string): string
  /** The answer in one piece. */
  whole(said: Said): unknown
}

export interface Call {
  id: string
  name: string
  /** JSON text. */
  arguments: string
  /** Its place among the calls of the answer. */
  index: number
}

/** All that an answer has said. */
export interface Said {
  text: string
  thinking: string
  calls: Call[]
  /** Null: the usual reason. */
  finish: string | null
  /** Tokens. `cached` ones are part of the input. */
  usage: { input: number; cached: number; output: number; reasoning: number }
}

/** One answer on its way. */
export class Answer {
  private readonly said: Said = {
    text: '',
    thinking: '',
    calls: [],
    finish: null,
    usage: { input: 0, cached: 0, output: 0, reasoning: 0 },
  }
  private readonly gone = new AbortController()
  private packet = 0
  private rate: { start: number; perSecond: number; sent: number } | null = null

  /** `stream` null: the answer is sent in one piece. `tries` counts the requests for this same answer, from 1. */
  constructor(
    private readonly to: ServerResponse,
    private readonly wire: Wire,
    private readonly stream: boolean,
    private readonly request: { tokens: number; tries: number },
    private pause: number,
  ) {
    to.on('close', () => this.gone.abort())
  }

  /** Tokens, once the answer has ended. */
  get used(): Said['usage'] {
    return this.said.usage
  }

  async play(acts: Act[]): Promise<void> {
    try {
      for (const { word, text } of acts) {
        await this.acts[word](text)
        if (this.to.writableEnded) return
      }
      await this.end()
    } catch (error) {
      if (!this.gone.signal.aborted) throw error
    }
  }

  private readonly acts: Record<Act['word'], (text: string) => Promise<unknown> | void> = {
    say: text => this.say(text),
    think: text => this.think(text),
    call: text => this.call(text),
    flood: count => this.say(floodText(Number(count))),
    wait: ms => sleep(Number(ms), undefined, { signal: this.gone.signal }),
    slow: ms => void (this.pause = Number(ms)),
    rate: count => void (this.rate = { start: performance.now(), perSecond: Number(count), sent: 0 }),
    bytes: count => void (this.packet = Number(count)),
    line: text => this.write(`${text}\n\n`),
    error: text => this.fail(text),
    window: tokens => (this.request.tokens > Number(tokens) ? this.fail('context', Number(tokens)) : undefined),
    open: () => this.write(''),
    hang: () => once(this.to, 'close').then(() => this.gone.signal.throwIfAborted()),
    cut: () => sleep(30).then(() => this.to.destroy()), // what was said before still arrives
    finish: reason => void (this.said.finish = reason),
  }

  private async say(text: string): Promise<void> {
    for (const delta of piecesOf(text)) {
      this.said.text += delta
      await this.tell(this.wire.text(delta))
    }
  }

  private async think(text: string): Promise<void> {
    for (const delta of piecesOf(text)) {
      this.said.thinking += delta
      await this.tell(this.wire.thinking(delta))
    }
  }

  private async call(text: string): Promise<void> {
    const [name = '', ...rest] = text.split(/(?<=^\S+)\s+/)
    const index = this.said.calls.length
    const call = { id: `call_${index}`, name, arguments: rest.join(''), index } // some services count anew like this
    this.said.calls.push(call)
    await this.tell(this.wire.call(call))
    for (const delta of piecesOf(call.arguments)) await this.tell(this.wire.callArguments(delta))
  }

  private async fail(text: string, limit = 0): Promise<void> {
    const [name, times] = text.split(' ')
    if (times && this.request.tries > Number(times)) return
    const { status, body } = failures[name as FailureName] ?? failures.server
    const message = body.replaceAll('{limit}', String(limit))
    if (this.to.headersSent) {
      await this.write(this.wire.failure(status, message))
      this.to.end()
    } else {
      this.to.writeHead(status, { 'Content-Type': message.startsWith('{') ? 'application/json' : 'text/html' })
      this.to.end(message)
    }
  }

  private async end(): Promise<void> {
    const { said } = this
    Object.assign(said.usage, {
      input: this.request.tokens,
      cached: this.request.tries > 1 ? this.request.tokens : 0, // the same question again
      output: tokensOf(said.text + said.thinking + said.calls.map(call => call.arguments).join('')),
      reasoning: tokensOf(said.thinking),
    })
    if (this.stream) await this.write(this.wire.end(said))
    else await this.write(JSON.stringify(this.wire.whole(said)))
    this.to.end()
  }

  /** What is told piece by piece, unless the whole answer comes at the end. */
  private async tell(events: string): Promise<void> {
    if (!this.stream) return
    const wait = this.pause || this.ahead()
    if (wait > 0) await sleep(wait, undefined, { signal: this.gone.signal })
    await this.write(events)
  }

  /** Timers know no parts of milliseconds: pieces of a fast answer go out a few at a time. */
  private ahead(): number {
    if (!this.rate) return 0
    const due = this.rate.start + (++this.rate.sent / this.rate.perSecond) * 1000
    return due - performance.now() > 5 ? due - performance.now() : 0
  }

  private async write(text: string): Promise<void> {
    if (!this.to.headersSent) {
      this.to.writeHead(200, { 'Content-Type': this.stream ? this.wire.contentType : 'application/json' })
      this.to.flushHeaders()
      if (this.stream) await this.write(this.wire.start())
    }
    const bytes = Buffer.from(text)
    const packet = this.packet || bytes.length
    for (let at = 0; at < bytes.length; at += packet) {
      this.gone.signal.throwIfAborted()
      const room = this.to.write(bytes.subarray(at, at + packet))
      if (!room) await once(this.to, 'drain', { signal: this.gone.signal })
      else if (this.packet) await nextTurn()
    }
  }
}

/** The lines of "#flood", so that a test can tell whether any of it is missing. */
export function floodText(length: number): string {
  let text = ''
  for (let line = 1; text.length < length; line++)
    text += `${line}. The lake lay still, and nothing moved. 湖面很静。\n`
  return text.slice(0, length)
}

export function tokensOf(text: string): number {
  return Math.ceil(text.length / 4)
}

/** Models send a few letters at a time. */
function piecesOf(text: string): string[] {
  return text.match(/.{1,5}/gsu) ?? []
}
