import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Off } from '../api'
import { appOrigin, previewHost } from './addresses'
import { longestMessage } from './codec'
import type { Door } from './door'

/** Our own pages, or model-written ones. */
export type Site = 'app' | 'preview'
export type Respond = (request: IncomingMessage, response: ServerResponse, url: URL) => void | Promise<void>

const appHost = new URL(appOrigin).host
const previewPattern = new RegExp(`^[a-z0-9-]+\\.${previewHost.replace('.', '\\.')}$`)

/**
 * What may come of the paths under the key: parts of a page, read by it. As a page, a frame or a script a stored file
 * could act in our name.
 */
const harmlessUses = new Set(['empty', 'image', 'video', 'audio', 'track', 'font'])

/** Serves pages, files and the pages' sockets to this computer only. */
export class LocalServer {
  /** First part of the paths that only our own pages know, new in every run. */
  readonly key = `/~${randomBytes(16).toString('hex')}`
  private readonly http: Server
  private readonly sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: longestMessage,
  })
  private routes: { site: Site; path: string; respond: Respond }[] = []
  private acceptSocket: (token: string) => ((socket: WebSocket) => void) | null = () => null

  constructor(
    private readonly door: Door,
    isOwnPeer: (socket: Socket) => Promise<boolean>,
    private readonly log: (...parts: unknown[]) => void,
  ) {
    this.http = createServer((request, response) => void this.answer(request, response))
    this.http.requestTimeout = 0 // uploads of large files take their time
    this.http.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head))
    // Other users of the computer get no answer at all.
    door.admit(async socket => {
      if (!(await isOwnPeer(socket).catch(() => false))) return void socket.destroy()
      this.http.emit('connection', socket)
      socket.resume()
    })
  }

  /** The longest path that a request begins with wins. */
  route(site: Site, path: string, respond: Respond): Off {
    const route = { site, path, respond }
    this.routes = [...this.routes, route].sort((a, b) => b.path.length - a.path.length)
    return () => {
      this.routes = this.routes.filter(entry => entry !== route)
    }
  }

  /** Whoever owns the pages knows which one a token belongs to. */
  onSocket(accept: (token: string) => ((socket: WebSocket) => void) | null): void {
    this.acceptSocket = accept
  }

  close(): void {
    this.door.close()
    this.http.closeAllConnections()
    for (const socket of this.sockets.clients) socket.terminate()
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Put together, not resolved: a path that begins with two slashes would name another host.
    const address = `http://${request.headers.host}${request.url}`
    const site = URL.canParse(address) && request.url?.startsWith('/') ? siteOf(request.headers.host) : null
    if (!site) return end(response, 421, 'Misdirected request')
    const url = new URL(address)
    if (site === 'app' && url.pathname.startsWith(`${this.key}/`)) {
      if (!harmlessUses.has(String(request.headers['sec-fetch-dest']))) return end(response, 403, 'Forbidden')
      response.setHeader('X-Content-Type-Options', 'nosniff')
      response.setHeader('Content-Security-Policy', "sandbox; default-src 'none'; style-src 'unsafe-inline'")
    }
    const route = this.routes.find(entry => entry.site === site && url.pathname.startsWith(entry.path))
    try {
      if (route) await route.respond(request, response, url)
      else end(response, 404, 'Not found')
    } catch (error) {
      this.log('server:', url.pathname.replaceAll(this.key, '/~'), error)
      if (response.headersSent) response.destroy()
      else end(response, 500, 'Failed')
    }
  }

  /** A page's socket needs the right host, the right origin and the page's own token. */
  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const right = request.headers.host === appHost && request.headers.origin === appOrigin
    const token = /^\/\?token=(\w+)$/.exec(request.url ?? '')?.[1]
    const accept = right && token ? this.acceptSocket(token) : null
    if (!accept) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    this.sockets.handleUpgrade(request, socket, head, accept)
  }
}

export function end(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(text)
}

/** Other names that lead to this computer are refused, or a foreign web page could reach us under a name of its own. */
function siteOf(host = ''): Site | null {
  if (host === appHost) return 'app'
  return previewPattern.test(host) ? 'preview' : null
}
