import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { pipeline } from 'node:stream'
import { type Door, openDoor } from '../wire/door'
import { dial, dialProxy, loginHeader } from './dial'
import { NetError, netError } from './errors'
import { bare, type Route, type Routes } from './routes'

export interface RelayOptions {
  door?: Door // else it opens one
  routes: Routes
  ownPorts: Set<number> // what we serve on this computer; no name a page may give it leads there. The relay adds itself
  refused?: string[] // hosts that the browser calls on its own account
  isOwnPeer(socket: Socket): Promise<boolean>
}
export interface Relay {
  readonly port: number
  /** Why the last connection to a host failed. The browser only knows that its proxy did not get through. */
  failureOf(host: string): string | undefined
  close(): void
}

/**
 * The proxy server that our browsers always use. The way behind it is chosen anew for each connection, so a change of
 * the proxy setting reaches a running browser.
 */
export async function startRelay(o: RelayOptions): Promise<Relay> {
  const failures = new Map<string, string>()
  const peers = new Map<Socket, Promise<boolean>>()
  const server = createServer({ requestTimeout: 0 })

  server.on('connection', socket => {
    peers.set(
      socket,
      o.isOwnPeer(socket).catch(() => false),
    )
    socket.on('close', () => peers.delete(socket))
  })
  server.on('connect', (asked: IncomingMessage, client: Socket, head: Buffer) => {
    const [, name = '', port] = /^(.*):(\d+)$/.exec(asked.url ?? '') ?? []
    const host = bare(name)
    attempt(host, client, () => tunnel(client, head, host, Number(port))).catch(() =>
      client.end('HTTP/1.1 502 Bad Gateway\r\ncontent-length: 0\r\n\r\n'),
    )
  })
  server.on('request', (asked, answer) => {
    const url = URL.canParse(asked.url ?? '') ? new URL(asked.url ?? '') : null
    if (url?.protocol !== 'http:') return void answer.writeHead(400).end()
    // No answer at all: the page would take a page of ours for the one it wanted.
    attempt(bare(url.hostname), asked.socket, () => forward(asked, answer, url)).catch(() => asked.socket.destroy())
  })

  async function attempt(host: string, client: Socket, step: () => Promise<void>): Promise<void> {
    client.on('error', () => {})
    try {
      if (!(await peers.get(client)) || o.refused?.includes(host)) throw new NetError('ERR_BLOCKED_BY_CLIENT')
      await step()
      failures.delete(host)
    } catch (error) {
      if (failures.size > 200) failures.clear()
      failures.set(host, netError(error).message)
      throw error
    }
  }

  async function tunnel(client: Socket, head: Buffer, host: string, port: number): Promise<void> {
    const socket = await reach(host, port, await o.routes.to(host, port !== 80))
    endWith(client, socket)
    client.once('end', () => socket.destroySoon()) // a browser that has no more to say listens no more either
    client.write('HTTP/1.1 200 OK\r\n\r\n')
    socket.write(head)
    join(client, socket)
    join(socket, client)
  }

  async function forward(asked: IncomingMessage, answer: ServerResponse, url: URL): Promise<void> {
    const route = await o.routes.to(url.hostname, false)
    const proxy = route && route.kind !== 'socks5' ? route : null
    const socket = await (proxy ? dialProxy(proxy) : reach(bare(url.hostname), Number(url.port) || 80, route))
    endWith(asked.socket, socket)
    const headers = Object.entries(asked.headers).filter(([name]) => !name.startsWith('proxy-'))
    const onward = request({
      createConnection: () => socket,
      method: asked.method,
      path: proxy ? url.href : url.pathname + url.search,
      headers: { ...Object.fromEntries(headers), ...loginHeader(proxy?.login ?? ''), connection: 'close' },
    })
    join(asked, onward)
    await new Promise<void>((resolve, reject) => {
      onward.on('error', reject)
      onward.on('response', response => {
        if (proxy && response.statusCode === 407) return reject(new NetError('ERR_PROXY_AUTH_REQUESTED'))
        answer.writeHead(response.statusCode ?? 502, response.statusMessage, response.rawHeaders)
        join(response, answer)
        resolve()
      })
    })
  }

  async function reach(host: string, port: number, route: Route): Promise<Socket> {
    const socket = await dial({ host, port }, route)
    if (!route) o.routes.note(host, socket)
    const toUs = !route && socket.remoteAddress === socket.localAddress && o.ownPorts.has(port)
    if (!toUs) return socket
    socket.destroy()
    throw new NetError('ERR_BLOCKED_BY_CLIENT')
  }

  const cut = () => {
    for (const socket of peers.keys()) socket.destroy()
  }
  o.routes.onChange(cut)
  const door = o.door ?? (await openDoor())
  o.ownPorts.add(door.port)
  door.admit(socket => {
    server.emit('connection', socket)
    socket.resume()
  })
  return {
    port: door.port,
    failureOf: host => failures.get(host),
    close: () => {
      door.close()
      cut()
    },
  }
}

/** One direction of a connection. A break on either side ends both; a proper end only this direction. */
function join(from: NodeJS.ReadableStream, to: NodeJS.WritableStream): void {
  pipeline(from, to, () => {})
}

/** A page that is given up must not leave its connection open, also when the other side never says a word. */
function endWith(client: Socket, onward: Socket): void {
  const cut = () => onward.destroy()
  if (client.destroyed) cut()
  client.once('close', cut)
  onward.once('close', () => client.off('close', cut))
}
