/*
 * Holds one long GET stream for what the server says and sends each message as a POST of its own.
 * open must finish before anything is sent, because it learns postUrl from the first event. It
 * then leaves listen running, which hands messages to receive, where the base class matches
 * answers to requests by id. One abort signal covers the stream and the posts, so release ends
 * them all.
 */
import { translate } from '../../../shared/texts/translate'
import { describeRequestError } from '../../models'
import { assertReached, type McpEndpoint } from './http-channel'
import { McpError, type RpcMessage } from './json-rpc'
import { type ChannelListener, McpChannel } from './mcp-channel'
import { messagesIn, readSseEvents, type SseEvent } from './sse-events'

const openingMs = 20_000

/** The old transport: all that the server says comes in one stream, whose first event tells where to post to. */
export class SseChannel extends McpChannel {
  private postUrl = ''
  private readonly connection = new AbortController()

  constructor(
    private readonly endpoint: McpEndpoint,
    listener: ChannelListener,
  ) {
    super(listener)
  }

  async open(): Promise<void> {
    const { net, url, headers } = this.endpoint
    const noAddress = new McpError(translate('服务没有给出发送消息的地址'))
    const { signal } = this.connection
    // Limits the fetch and the first event together; cleared afterwards, since the stream has to
    // outlive it.
    const timer = setTimeout(() => this.connection.abort(), openingMs)
    try {
      const response = await net.fetch(url, { headers: { accept: 'text/event-stream', ...headers }, signal })
      assertReached(response, url)
      const events = readSseEvents(checked(response))
      const { value: first } = await events.next()
      const address = first?.event === 'endpoint' && URL.canParse(first.data, url) && new URL(first.data, url)
      // The user's keys go with every message: the server must not send them on to another.
      if (!address || address.origin !== new URL(url).origin) throw noAddress
      this.postUrl = address.href
      void this.listen(events)
    } catch (error) {
      // An abort, by the timer or by release, makes the fetch or the read fail, and is reported as
      // the missing address.
      throw signal.aborted ? noAddress : error
    } finally {
      clearTimeout(timer)
    }
  }

  protected async send(message: RpcMessage): Promise<void> {
    const headers = { 'content-type': 'application/json', ...this.endpoint.headers }
    const post = { method: 'POST', headers, body: JSON.stringify(message), signal: this.connection.signal }
    const response = await this.endpoint.net.fetch(this.postUrl, post)
    // The answer comes over the stream, so this body is dropped, and before the status check so
    // that a refusal frees it too.
    await response.body?.cancel()
    checked(response)
  }

  protected async release(): Promise<void> {
    this.connection.abort()
  }

  private async listen(events: AsyncIterable<SseEvent>): Promise<void> {
    try {
      for await (const message of messagesIn(events)) this.receive(message)
      this.end(translate('连接断开了'))
    } catch (error) {
      // The abort in release also lands here, but after close isOver is set and end does nothing.
      this.end(describeRequestError(error) || translate('连接断开了'))
    }
  }
}

function checked(response: Response): Response {
  if (!response.ok) throw new McpError(`HTTP ${response.status}`, { status: response.status })
  return response
}
