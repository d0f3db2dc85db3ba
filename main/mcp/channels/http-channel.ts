import type { Net } from '../../../desktop'
import { asText, fieldsOf, isRecord, jsonIn } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { isHtmlPage, longestLine, serverErrorText } from '../../models'
import { bodyWithin, withoutKeys } from '../../shell'
import { headerValue } from './header-params'
import { McpError, type RpcMessage, rpcError } from './json-rpc'
import { type ChannelListener, McpChannel, type McpRequest } from './mcp-channel'
import { messagesIn, readSseEvents } from './sse-events'

/** Where a server is reached. */
export interface McpEndpoint {
  net: Pick<Net, 'fetch'>
  url: string
  /** The user's, with names in lower case like ours: a name in two spellings would get both values. */
  headers: Record<string, string>
}

/** For messages that get no answer. */
const sendingMs = 30_000
/** The program may be waiting to quit. */
const farewellMs = 2000
/** What many servers say after a restart, where the protocol has 404. */
const lostSession = /session[ -]?id|(?:invalid|unknown|expired) session|session (?:not found|expired)|not initialized/i

/** The server has not done what it was asked for: it no longer knows who asks. */
class ForgottenError extends McpError {}

/** One POST for each message. What the server has to say meanwhile comes in the answer to it. */
export class StreamableHttpChannel extends McpChannel {
  /** How the server speaks. The handshake finds out. */
  protocol = { modern: true, version: '' }
  /** Greets a server again that has forgotten us. Set by the handshake. */
  greetAgain?: () => Promise<unknown>
  private greeting?: Promise<unknown>
  private session: string | null = null
  private readonly posts = new Map<number, AbortController>()

  constructor(
    private readonly endpoint: McpEndpoint,
    listener: ChannelListener,
  ) {
    super(listener)
  }

  protected async send(message: RpcMessage, request?: McpRequest): Promise<void> {
    if (!request) return (await this.post(message, {}, { timeoutMs: sendingMs })).body?.cancel()
    const post = new AbortController()
    this.posts.set(request.id, post)
    try {
      const response = await this.postKnown(message, request.headers, { signal: post.signal })
      if (request.method === 'initialize') this.session = response.headers.get('mcp-session-id')
      await this.readAnswer(request.id, response)
    } finally {
      this.posts.delete(request.id)
    }
  }

  /** Earlier servers take the end of a connection for a broken line, and go on working. */
  protected override cancel(id: number, reason: string): void {
    this.posts.get(id)?.abort()
    if (!this.protocol.modern) super.cancel(id, reason)
  }

  protected async release(): Promise<void> {
    for (const post of this.posts.values()) post.abort()
    if (!this.session) return
    const { net, url } = this.endpoint
    const headers = { ...this.endpoint.headers, 'mcp-session-id': this.session }
    const farewell = net.fetch(url, { method: 'DELETE', headers, timeoutMs: farewellMs })
    await farewell.then(({ body }) => body?.cancel()).catch(() => {}) // it forgets the session by itself then
  }

  /** Servers forget who has been silent for long, and everybody at a restart. */
  private async postKnown(...[message, headers, limit]: Parameters<StreamableHttpChannel['post']>): Promise<Response> {
    if (message.method === 'initialize') return this.post(message, headers, limit)
    await this.greeting
    const { session } = this
    try {
      return await this.post(message, headers, limit)
    } catch (error) {
      if (!(error instanceof ForgottenError)) throw error
      if (this.session === session) this.beginAnew()
      await this.greeting
      if (this.isOver) throw error
      // It may be another version by now.
      if (message.method !== 'tools/list') this.receive({ method: 'notifications/tools/list_changed' })
      return this.post(message, headers, limit)
    }
  }

  private beginAnew(): void {
    this.session = null
    this.greeting = this.greetAgain?.().catch(() => this.end(translate('连接断开了')))
  }

  private async post(
    message: RpcMessage,
    extra: McpRequest['headers'],
    limit: { signal?: AbortSignal; timeoutMs?: number },
  ) {
    const { session } = this
    const { net, url } = this.endpoint
    const headers = {
      'content-type': 'application/json',
      accept: 'application/json, text/event-stream',
      ...this.endpoint.headers,
      ...extra,
      ...this.protocolHeaders(message),
    }
    const response = await net.fetch(url, { method: 'POST', headers, body: JSON.stringify(message), ...limit })
    if (response.ok) return response
    assertReached(response, url)
    const { status } = response
    const text = withoutKeys(await textOf(response).catch(() => ''))
    if (session && (status === 404 || (status === 400 && lostSession.test(text))))
      throw new ForgottenError(translate('连接断开了'), { status })
    const { error } = fieldsOf(jsonIn(text))
    const words = readable(text)
    throw rpcError(isRecord(error) ? error : null, `HTTP ${status}${words && `: ${words.slice(0, 200)}`}`, status)
  }

  /** In the modern era they repeat what the body says, for gateways that don't read it. */
  private protocolHeaders({ method, params }: RpcMessage): Record<string, string> {
    const { modern, version } = this.protocol
    return {
      ...(method !== 'initialize' && { 'mcp-protocol-version': version }),
      ...(this.session && { 'mcp-session-id': this.session }),
      ...(modern && method && { 'mcp-method': method }),
      ...(modern && method === 'tools/call' && { 'mcp-name': headerValue(asText(params?.name)) }),
    }
  }

  private async readAnswer(id: number, response: Response): Promise<void> {
    if (response.status === 202) {
      await response.body?.cancel()
      throw new McpError(translate('服务没有给出回答'))
    }
    if (!response.headers.get('content-type')?.includes('text/event-stream')) {
      const text = await textOf(response)
      const answer = jsonIn(text)
      if (!isRecord(answer)) throw new McpError(translate('服务返回的内容看不懂：{0}', readable(text).slice(0, 160)))
      return this.settle(id, answer)
    }
    for await (const message of messagesIn(readSseEvents(response))) {
      if (message.method === undefined && asText(message.id) === String(id)) return this.settle(id, message)
      this.receive(message, id)
    }
    throw new McpError(translate('服务没有给出回答就结束了'))
  }
}

/** Another host never gets the key, and often no post either: what it says then is beside the point. */
export function assertReached(response: Response, url: string): void {
  const { origin } = new URL(response.url || url)
  if (response.status < 400 || response.status >= 500 || origin === new URL(url).origin) return
  throw new McpError(translate('请求被转到了 {0}，那里没有收下。把这个服务的地址改成新的再试', origin))
}

/** Proxies answer with web pages. */
const readable = (text: string) => (isHtmlPage(text) ? serverErrorText(text) : text)

async function textOf(response: Response): Promise<string> {
  const bytes = await bodyWithin(longestLine, response)
  if (!bytes) throw new McpError(translate('服务发来的内容太长了'))
  return new TextDecoder().decode(bytes)
}
