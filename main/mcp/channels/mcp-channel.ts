import { asText, fieldsOf } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { type Fields, McpError, type RpcMessage, rpcError } from './json-rpc'

export interface McpRequest {
  id: number
  method: string
  params: Fields
  /** How long the server may stay silent. Each word of progress gives it as long again. */
  ms: number
  signal?: AbortSignal
  onProgress?(progress: Fields): void
  /** Only streamable HTTP has a place for them. */
  headers?: Record<string, string>
}

export interface ChannelListener {
  /** The channel has died by itself. Closing it doesn't count. */
  ended(reason: string): void
  /** A notification that belongs to no request. */
  noticed(method: string): void
}

interface Waiting {
  request: McpRequest
  timer: NodeJS.Timeout
  abort(): void
  resolve(result: Fields): void
  reject(error: unknown): void
}

/** JSON-RPC with one server: which requests wait, and for how long. Its three kinds differ in how messages travel. */
export abstract class McpChannel {
  protected isOver = false
  /** By the text of their ids: servers answer 5 with "5". */
  private readonly waiting = new Map<string, Waiting>()

  constructor(private readonly listener: ChannelListener) {}

  /** The result. An error in the answer is thrown as an `McpError`, a stop as its signal's reason. */
  request(request: McpRequest): Promise<Fields> {
    const { id, method, params, ms, signal } = request
    return new Promise((resolve, reject) => {
      if (this.isOver) throw new McpError(translate('服务已经停了'))
      signal?.throwIfAborted()
      const abort = () => this.giveUp(id, signal?.reason, 'stopped by the user')
      signal?.addEventListener('abort', abort)
      this.waiting.set(String(id), { request, timer: this.timerFor(id, ms), abort, resolve, reject })
      this.send({ jsonrpc: '2.0', id, method, params }, request).catch(error => this.take(id)?.reject(error))
    })
  }

  /** Never fails: nobody waits for it. */
  notify(method: string, params?: Fields): Promise<void> {
    return this.send({ jsonrpc: '2.0', method, params }).catch(() => {})
  }

  /** The request's answer is no longer of interest, and its promise never settles. */
  forget(id: number): void {
    this.take(id)
  }

  /** Never fails. */
  async close(force: boolean): Promise<void> {
    if (this.isOver) return
    this.failAll(translate('服务已经停了'))
    await this.release(force)
  }

  /** `request`: when the message is one. */
  protected abstract send(message: RpcMessage, request?: McpRequest): Promise<void>

  /** Lets go of the process or the connection. */
  protected abstract release(force: boolean): Promise<void>

  /** Tells the server that nobody waits for this request any more. */
  protected cancel(requestId: number, reason: string): void {
    void this.notify('notifications/cancelled', { requestId, reason })
  }

  /** `during`: the request in whose answer it came, where the transport knows that. */
  protected receive(message: Fields, during?: number): void {
    const { id, method } = message
    if (typeof method !== 'string') this.settle(id, message)
    else if (id != null) this.answer(id, method)
    else this.notice(method, fieldsOf(message.params), during)
  }

  protected settle(id: unknown, { result, error }: Fields): void {
    const waiting = this.take(id)
    if (error != null || result === undefined) waiting?.reject(rpcError(error, translate('服务没有给出回答')))
    else waiting?.resolve(fieldsOf(result))
  }

  /** `words`: for the requests that fail with it. */
  protected end(reason: string, words = reason): void {
    if (this.isOver) return
    this.failAll(words)
    void this.release(true)
    this.listener.ended(reason)
  }

  private answer(id: unknown, method: string): void {
    const reply =
      method === 'ping' ? { result: {} } : { error: { code: -32601, message: `Method not found: ${method}` } }
    this.send({ jsonrpc: '2.0', id, ...reply }).catch(() => {}) // it is the server that waits
  }

  private notice(method: string, params: Fields, during?: number): void {
    const waiting = this.waiting.get(asText(during ?? params.progressToken ?? params.requestId))
    if (waiting && method === 'notifications/progress') {
      clearTimeout(waiting.timer)
      waiting.timer = this.timerFor(waiting.request.id, waiting.request.ms)
      waiting.request.onProgress?.(params)
    } else this.listener.noticed(method)
  }

  private timerFor(id: number, ms: number): NodeJS.Timeout {
    return setTimeout(() => this.giveUp(id, new McpError(translate('等了太久没有回应')), 'timeout'), ms)
  }

  private giveUp(id: number, error: unknown, reason: string): void {
    this.take(id)?.reject(error)
    this.cancel(id, reason)
  }

  private failAll(words: string): void {
    this.isOver = true
    for (const id of [...this.waiting.keys()]) this.take(id)?.reject(new McpError(words))
  }

  private take(id: unknown): Waiting | undefined {
    const waiting = this.waiting.get(asText(id))
    this.waiting.delete(asText(id))
    clearTimeout(waiting?.timer)
    waiting?.request.signal?.removeEventListener('abort', waiting.abort)
    return waiting
  }
}
