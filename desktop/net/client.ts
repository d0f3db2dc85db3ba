import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { networkInterfaces } from 'node:os'
import { Agent, buildConnector, type Dispatcher, fetch as request, WebSocket as Socket } from 'undici'
import type { Net, RequestOptions } from '../api'
import { basicLogin, dial, dialProxy, loginHeader } from './dial'
import { NetError, netError } from './errors'
import { bare, loginIn, type ProxyServer, type Routes } from './routes'
import { readTrustAnew, trust } from './trust'

const agentOptions = {
  // A model may think for minutes before its first word: only the caller knows when to give up.
  headersTimeout: 0,
  bodyTimeout: 0,
  keepAliveTimeout: 30_000, // the steps of a turn follow each other; a new secure connection can cost half a second
}
/** One request, then the connection ends. */
const onlyOnce = { pipelining: 0 }
const mostRedirects = 20
/** Idle connections are kept for less, but no clock of theirs runs while the computer sleeps. */
const asleepAfter = 5 * 60_000

type Step = Pick<RequestOptions, 'method' | 'headers' | 'body' | 'signal'>
type Fence = RequestOptions['mayReach']

/** The program's own requests. They take the same routes as its pages. */
export function createNet(routes: Routes): Net {
  let agent = agentAlong(routes)
  const connectAnew = () => {
    void agent.close() // running answers may finish
    agent = agentAlong(routes)
  }
  routes.onChange(connectAnew)

  let last = { at: Date.now(), addresses: ownAddresses() }
  /** After a sleep or in another network, an idle connection may lead nowhere: a request would wait there for minutes. */
  const leaveDeadConnections = () => {
    const before = last
    last = { at: Date.now(), addresses: ownAddresses() }
    const hasMoved = before.addresses.some(address => !last.addresses.includes(address))
    if (hasMoved) routes.forgetAddresses()
    if (hasMoved || last.at - before.at > asleepAfter) connectAnew()
  }

  async function ask(url: URL, { body, ...rest }: Step, mayReach: Fence) {
    leaveDeadConnections()
    const step = { ...rest, body: typeof body === 'function' ? whileWanted(body(), rest.signal) : body }
    const proxy = url.protocol === 'http:' ? await routes.to(url.hostname, false) : null
    if (!proxy || proxy.kind === 'socks5') {
      const dispatcher = mayReach ? agentAlong(routes, mayReach) : agent
      return request(url, { ...step, ...howToAsk, dispatcher })
    }
    await assertOpen(bare(url.hostname), mayReach)
    const headers = { ...step.headers, ...loginHeader(proxy.login), host: url.host }
    return request(url, { ...step, ...howToAsk, headers, dispatcher: plainThrough(proxy) }).catch(error => {
      // A refused login (407) is the one failure that fetch reports without any reason.
      throw error.cause?.message === '' ? new NetError('ERR_PROXY_AUTH_REQUESTED') : error
    })
  }

  async function follow(address: string, o: RequestOptions): Promise<Response> {
    let url = webAddress(address)
    let step: Step = { method: o.method, headers: o.headers, body: o.body, signal: limits(o) }
    for (let redirects = 0; ; redirects++) {
      step = loggedIn(step, url)
      const response = await ask(url, step, o.mayReach)
      const next = o.redirect === 'manual' ? null : redirectOf(response)
      if (!next) return answer(response, url)
      await response.body?.cancel()
      if (redirects === mostRedirects) throw new NetError('ERR_TOO_MANY_REDIRECTS')
      const target = webAddress(next, url)
      step = redirected(step, response.status, target.origin !== url.origin)
      url = target
    }
  }

  return {
    setProxy: choice => routes.choose(choice),
    fetch: (url, o = {}) =>
      follow(url, o).catch(error => {
        const failure = netError(error)
        if (failure.message === 'ERR_CERT_AUTHORITY_INVALID') {
          readTrustAnew()
          connectAnew()
        }
        throw failure
      }),
    webSocket: async (url, protocols = []) => new Socket(url, { protocols, dispatcher: agent }) as WebSocket,
    addressesOf: host => routes.addressesOf(host),
  }
}

const ownAddresses = () => Object.values(networkInterfaces()).flatMap(list => list?.map(({ address }) => address) ?? [])

const howToAsk = { redirect: 'manual', duplex: 'half' } as const

/** The library would read on to the end, for nobody. */
async function* whileWanted(pieces: AsyncIterable<Uint8Array>, signal?: AbortSignal) {
  for await (const piece of pieces) {
    if (signal?.aborted) return
    yield piece
  }
}

/** For names that a proxy looks up. One that only the proxy knows passes. */
async function assertOpen(host: string, mayReach: Fence): Promise<void> {
  if (!mayReach) return
  const found = isIP(host) ? [{ address: host }] : await lookup(host, { all: true }).catch(() => [])
  if (!found.every(({ address }) => mayReach(address))) throw new NetError('ERR_BLOCKED_BY_CLIENT')
}

function agentAlong(routes: Routes, mayReach?: Fence): Agent {
  let connector: buildConnector.connector | undefined
  const secured = async () => {
    const secureContext = await trust()
    return (connector ??= buildConnector({ secureContext }))
  }
  return new Agent({
    ...agentOptions,
    ...(mayReach && onlyOnce),
    connect: (o, callback) => {
      const secure = o.protocol === 'https:'
      const target = { host: bare(o.hostname), port: Number(o.port) || (secure ? 443 : 80) }
      routes
        .to(o.hostname, secure)
        .then(async route => {
          if (route) await assertOpen(target.host, mayReach)
          const finish = secure ? await secured() : null
          const socket = await dial(target, route)
          if (!route) routes.note(target.host, socket)
          if (!route && mayReach?.(socket.remoteAddress ?? '') === false) {
            socket.destroy()
            throw new NetError('ERR_BLOCKED_BY_CLIENT')
          }
          const answer: buildConnector.Callback = (...end) =>
            end[0] ? callback(unsent(end[0]), null) : callback(...end)
          return () => (finish ? finish({ ...o, httpSocket: socket }, answer) : callback(null, socket))
        })
        .then(
          finish => finish(),
          error => callback(error, null),
        )
    },
  })
}

/**
 * A connection that ends before it is secure has carried no request. Some proxies take every one, and drop it while they
 * reach nobody themselves.
 */
function unsent(error: Error): Error {
  return netError(error).message === 'ERR_CONNECTION_RESET' ? new NetError('ERR_CONNECTION_FAILED', error) : error
}

/** For http addresses: the proxy is told the whole address and asks the host itself. Many refuse them a tunnel. */
function plainThrough(proxy: ProxyServer): Dispatcher {
  return new Agent({
    ...agentOptions,
    ...onlyOnce,
    connect: (_, callback) => {
      dialProxy(proxy).then(
        socket => callback(null, socket),
        error => callback(error, null),
      )
    },
  }).compose(dispatch => (o, handler) => dispatch({ ...o, path: `${o.origin}${o.path}` }, handler))
}

function webAddress(address: string, from?: URL): URL {
  if (!URL.canParse(address, from?.href)) throw new NetError('ERR_INVALID_URL')
  const url = new URL(address, from)
  if (!/^https?:$/.test(url.protocol)) throw new NetError(from ? 'ERR_UNSAFE_REDIRECT' : 'ERR_UNKNOWN_URL_SCHEME')
  return url
}

/** A login in the address, which `fetch` refuses to take, moves to where it is sent. It comes before a key. */
function loggedIn(step: Step, url: URL): Step {
  if (!url.username && !url.password) return step
  const others = Object.entries(step.headers ?? {}).filter(([name]) => !/^authorization$/i.test(name))
  const headers = { ...Object.fromEntries(others), authorization: basicLogin(loginIn(url)) }
  url.username = url.password = ''
  return { ...step, headers }
}

/** The caller's signal and the time limit as one. (Node 20 may collect an `AbortSignal.any` before its time is up.) */
function limits(o: RequestOptions): AbortSignal | undefined {
  if (!o.timeoutMs) return o.signal
  const both = new AbortController()
  const stop = () => both.abort(o.signal?.reason)
  const late = () => {
    o.signal?.removeEventListener('abort', stop)
    both.abort(new DOMException('the request took too long', 'TimeoutError'))
  }
  setTimeout(late, o.timeoutMs).unref()
  if (o.signal?.aborted) stop()
  o.signal?.addEventListener('abort', stop, { once: true })
  return both.signal
}

const redirectOf = (response: { status: number; headers: { get(name: string): string | null } }): string | null =>
  [301, 302, 303, 307, 308].includes(response.status) ? response.headers.get('location') : null

// Another host learns no more than these: keys travel under many names.
const harmless = /^(accept|accept-language|cache-control|content-(type|length)|if-.*|range|user-agent)$/i

/** The next request after a redirect, as browsers make it. */
function redirected(step: Step, status: number, elsewhere: boolean): Step {
  const method = step.method?.toUpperCase() ?? 'GET'
  const asGet = status === 303 ? method !== 'HEAD' : status < 303 && method === 'POST'
  if (!asGet && step.body instanceof ReadableStream) throw new NetError('ERR_UPLOAD_STREAM_REWIND_NOT_SUPPORTED')
  const headers = Object.entries(step.headers ?? {}).filter(
    ([name]) => (!elsewhere || harmless.test(name)) && !(asGet && /^content-/i.test(name)),
  )
  return {
    method: asGet ? 'GET' : method,
    headers: Object.fromEntries(headers),
    body: asGet ? undefined : step.body,
    signal: step.signal,
  }
}

type Answered = Awaited<ReturnType<typeof request>>

/** The answer with its final address. If it breaks off, reading it fails in the same words as a failed request. */
function answer(response: Answered, url: URL): Response {
  const { status, headers } = response
  const statusText = response.statusText.replace(/[^\t -~]/g, '')
  // Some sites refuse with 999, which no `Response` may be made with.
  const init = { status: Math.min(status, 599), statusText, headers: [...headers] }
  const result = new Response(response.body && readable(response), init)
  Object.defineProperties(result, { url: { value: url.href }, status: { value: status } })
  return result
}

function readable(response: Answered): ReadableStream {
  // The answer stays referenced and its reader is taken with the first read: one that is dropped unread gets
  // collected then, and its connection ends.
  let reader: ReadableStreamDefaultReader | undefined
  const source = () => (reader ??= (response.body as ReadableStream).getReader())
  const pull = async (out: ReadableStreamDefaultController) => {
    const { done, value } = await source()
      .read()
      .catch(error => {
        throw netError(error)
      })
    if (done) out.close()
    else out.enqueue(value)
  }
  return new ReadableStream({ pull, cancel: reason => source().cancel(reason) }, { highWaterMark: 0 })
}
