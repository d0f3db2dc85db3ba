import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import { Emitter } from '../emitter'

type Commands = ProtocolMapping.Commands
type Events = { [M in keyof ProtocolMapping.Events]: ProtocolMapping.Events[M][0] }

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: { sessionId?: string }
  result?: unknown
  error?: { message: string }
}
interface Waiting {
  session: Session
  method: string
  resolve(result: never): void
  reject(error: Error): void
}

/** A line to the browser itself, or to one of its targets. Its events are those of the protocol. */
export class Session extends Emitter<Events> {
  /** Resolves when the target or the whole browser has gone. */
  readonly ended: Promise<void>
  hasEnded = false
  private markEnded = () => {}

  constructor(
    private readonly tools: DevTools,
    readonly id?: string,
  ) {
    super()
    this.ended = new Promise(resolve => {
      this.markEnded = resolve
    })
  }

  send<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): Promise<Commands[M]['returnType']> {
    return this.tools.send(this, method, params[0])
  }

  /** For commands whose failure changes nothing, as when the target goes in the meantime. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void {
    this.send(method, ...params).catch(() => {})
  }

  /** The line to a target that was announced here. */
  session(id: string): Session {
    return this.tools.session(id)
  }

  end(): void {
    this.hasEnded = true
    this.markEnded()
  }
}

/** Client of the browser's DevTools protocol: JSON texts, each ended by a zero byte, on two pipes. */
export class DevTools {
  readonly root = new Session(this)
  private readonly sessions = new Map<string, Session>()
  private readonly waiting = new Map<number, Waiting>()
  private lastId = 0
  private gone = false
  private unfinished: Buffer[] = []

  constructor(
    private readonly input: Writable,
    output: Readable,
  ) {
    input.on('error', () => {}) // a browser that has gone shows in the output's end
    output.on('error', () => {})
    output.on('data', (chunk: Buffer) => this.read(chunk))
    output.on('close', () => this.close())
  }

  session(id: string): Session {
    const known = this.sessions.get(id) ?? new Session(this, id)
    this.sessions.set(id, known)
    return known
  }

  send<M extends keyof Commands>(session: Session, method: M, params: unknown): Promise<Commands[M]['returnType']> {
    if (this.gone) return Promise.reject(new Error(`${method}: the browser has gone`))
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { session, method, resolve, reject })
      this.input.write(`${JSON.stringify({ id, method, params, sessionId: session.id })}\0`)
    })
  }

  private read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.unfinished.push(chunk.subarray(start, end))
      const text = Buffer.concat(this.unfinished).toString()
      this.unfinished = []
      start = end + 1
      this.receive(JSON.parse(text))
    }
    if (start < chunk.length) this.unfinished.push(chunk.subarray(start))
  }

  private receive(message: Message): void {
    if (message.id !== undefined) {
      const waiting = this.waiting.get(message.id)
      this.waiting.delete(message.id)
      if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`))
      else waiting?.resolve(message.result as never)
    } else if (message.method) {
      const session = message.sessionId ? this.session(message.sessionId) : this.root
      session.emit(message.method as keyof Events, message.params as never)
      if (message.method === 'Target.detachedFromTarget' && message.params?.sessionId) {
        this.endSession(message.params.sessionId)
      }
      // A crashed page can be loaded again, but what it was asked before is never answered.
      if (message.method === 'Inspector.targetCrashed') this.rejectWaitingOf(session, 'the page has crashed')
    }
  }

  private endSession(id: string): void {
    const session = this.sessions.get(id)
    if (!session) return
    this.sessions.delete(id)
    this.rejectWaitingOf(session, 'the page has gone')
    session.end()
  }

  private close(): void {
    this.gone = true
    this.rejectWaiting(() => true, 'the browser has gone')
    for (const session of this.sessions.values()) session.end()
    this.sessions.clear()
    this.root.end()
  }

  private rejectWaitingOf(session: Session, reason: string): void {
    this.rejectWaiting(waiting => waiting.session === session, reason)
  }

  private rejectWaiting(which: (waiting: Waiting) => boolean, reason: string): void {
    for (const [id, waiting] of this.waiting) {
      if (!which(waiting)) continue
      this.waiting.delete(id)
      waiting.reject(new Error(`${waiting.method}: ${reason}`))
    }
  }
}
