import { once } from 'node:events'
import { connect, isIP, type Socket } from 'node:net'
import { connect as connectSecurely } from 'node:tls'
import { NetError } from './errors'
import type { ProxyServer, Route } from './routes'
import { trust } from './trust'

export interface Target {
  host: string
  port: number
}

const answerWithin = 30_000
// Node gives up on an address after 250 ms and then takes the next one: too soon for a server across an ocean.
const nextAddressAfter = 2000
// After a sleep or a change of network, nothing else tells who waits for an answer that the other side has gone.
const probeAfter = 30_000

/** Opens a connection to a host along its route. What a proxy fails at is named ERR_PROXY_…, never the host's fault. */
export async function dial(target: Target, route: Route): Promise<Socket> {
  if (!route) return open(target)
  const socket = await dialProxy(route)
  const ask = route.kind === 'socks5' ? askSocks : askHttp
  await limited(socket, ask(socket, target, route.login))
  return socket
}

/** A connection to the proxy itself. */
export async function dialProxy(proxy: ProxyServer): Promise<Socket> {
  try {
    const socket = await open(proxy)
    return proxy.kind === 'https' ? await secure(socket, proxy.host) : socket
  } catch (error) {
    throw new NetError('ERR_PROXY_CONNECTION_FAILED', error)
  }
}

export const basicLogin = (login: string): string => `Basic ${Buffer.from(login).toString('base64')}`

export const loginHeader = (login: string): Record<string, string> =>
  login ? { 'proxy-authorization': basicLogin(login) } : {}

async function open({ host, port }: Target): Promise<Socket> {
  const socket = connect({
    host,
    port,
    noDelay: true,
    keepAlive: true,
    keepAliveInitialDelay: probeAfter,
    autoSelectFamilyAttemptTimeout: nextAddressAfter,
  })
  socket.on('error', () => {}) // while nobody holds the socket its failure must not end the program
  await limited(socket, once(socket, 'connect'))
  return socket
}

async function secure(socket: Socket, host: string): Promise<Socket> {
  const wrapped = connectSecurely({ socket, servername: isIP(host) ? '' : host, secureContext: await trust() })
  wrapped.on('error', () => {})
  await limited(wrapped, once(wrapped, 'secureConnect'))
  return wrapped
}

/** A step that fails or takes too long takes the connection with it. */
async function limited(socket: Socket, step: Promise<unknown>): Promise<void> {
  const timer = setTimeout(() => socket.destroy(new NetError('ERR_TIMED_OUT')), answerWithin)
  try {
    await step
  } catch (error) {
    socket.destroy()
    throw error
  } finally {
    clearTimeout(timer)
  }
}

async function askHttp(socket: Socket, target: Target, login: string): Promise<void> {
  const address = `${target.host.includes(':') ? `[${target.host}]` : target.host}:${target.port}`
  const headers = Object.entries({ host: address, ...loginHeader(login) }).map(
    ([name, value]) => `${name}: ${value}\r\n`,
  )
  socket.write(`CONNECT ${address} HTTP/1.1\r\n${headers.join('')}\r\n`)
  let answer = ''
  // Byte by byte: what follows the empty line already belongs to the host.
  while (!answer.endsWith('\r\n\r\n')) {
    answer += (await take(socket, 1)).toString('latin1')
    if (answer.length > 16_384) throw new NetError('ERR_PROXY_CONNECTION_FAILED')
  }
  const status = Number(/^HTTP\/1\.\d (\d{3})/.exec(answer)?.[1])
  if (status === 407 || status === 401) throw new NetError('ERR_PROXY_AUTH_REQUESTED') // 401: some, to a wrong password
  if (!(status >= 200 && status < 300))
    throw new NetError('ERR_PROXY_CONNECTION_FAILED', new Error(answer.split('\r\n')[0]))
}

// Method numbers, address kinds and answers of SOCKS 5, RFC 1928 and 1929.
const socksFailures: Record<number, string> = {
  3: 'ERR_INTERNET_DISCONNECTED',
  4: 'ERR_ADDRESS_UNREACHABLE',
  5: 'ERR_CONNECTION_REFUSED',
  6: 'ERR_TIMED_OUT',
}

async function askSocks(socket: Socket, target: Target, login: string): Promise<void> {
  socket.write(Uint8Array.from(login ? [5, 2, 0, 2] : [5, 1, 0]))
  const [version, method] = await take(socket, 2)
  if (version !== 5 || (method !== 0 && method !== 2)) throw new NetError('ERR_PROXY_AUTH_UNSUPPORTED')
  if (method === 2) {
    const colon = login.indexOf(':')
    socket.write(Buffer.concat([Buffer.of(1), sized(login.slice(0, colon)), sized(login.slice(colon + 1))]))
    if ((await take(socket, 2))[1] !== 0) throw new NetError('ERR_PROXY_AUTH_REQUESTED')
  }
  // The name goes to the proxy unresolved: it may be one that only the proxy's side can look up.
  const port = Buffer.of(target.port >> 8, target.port & 255)
  socket.write(Buffer.concat([Buffer.of(5, 1, 0, 3), sized(target.host), port]))
  const [, code = 1, , kind] = await take(socket, 4)
  if (code !== 0)
    throw new NetError(socksFailures[code] ?? 'ERR_PROXY_CONNECTION_FAILED', new Error(`SOCKS answer ${code}`))
  const length = kind === 1 ? 4 : kind === 4 ? 16 : (await take(socket, 1))[0]
  await take(socket, (length ?? 0) + 2)
}

function sized(text: string): Buffer {
  const bytes = Buffer.from(text).subarray(0, 255)
  return Buffer.concat([Buffer.of(bytes.length), bytes])
}

/** Exactly so many bytes of the proxy's answer; the rest stays in the socket for whoever gets it next. */
async function take(socket: Socket, length: number): Promise<Buffer> {
  for (;;) {
    const bytes: Buffer | null = socket.read(length)
    if (bytes?.length === length) return bytes
    if (socket.readableEnded || socket.destroyed) throw socket.errored ?? new NetError('ERR_PROXY_CONNECTION_FAILED')
    await stirred(socket)
  }
}

const stirs = ['readable', 'end', 'close']

function stirred(socket: Socket): Promise<void> {
  return new Promise(resolve => {
    const wake = () => {
      for (const event of stirs) socket.off(event, wake)
      resolve()
    }
    for (const event of stirs) socket.on(event, wake)
  })
}
