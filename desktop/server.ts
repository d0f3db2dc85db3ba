import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { appOrigin, previewHost } from './addresses'

export type Respond = (request: IncomingMessage, response: ServerResponse, url: URL) => void | Promise<void>

const knownHost = new RegExp(`^[a-z0-9-]+\\.(zivel|${previewHost.split('.')[0]})\\.localhost$`)
const appHost = new URL(appOrigin).host

/** Serves pages, files and the pages' sockets on this computer only. */
export class LocalServer {
  /** First part of the paths that only our own pages know, new in every run. */
  readonly key = `/~${randomBytes(16).toString('hex')}`
  private readonly http: Server
  private readonly sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: 64 * 1024 * 1024,
  })
  private readonly routes: { host: string; path: string; respond: Respond }[] = []
  private acceptSocket: (token: string) => ((socket: WebSocket) => void) | null = () => null

  constructor(private readonly log: (...parts: unknown[]) => void) {
    this.http = createServer((request, response) => void this.answer(request, response))
    this.http.requestTimeout = 0 // uploads of large files take their time
    this.http.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head))
  }

  /** Answers the port. */
  async listen(): Promise<number> {
    await new Promise<void>((resolve, reject) => {
      this.http.once('error', reject)
      this.http.listen(0, '127.0.0.1', resolve)
    })
    return (this.http.address() as AddressInfo).port
  }

  /** The longest matching path wins. `host` is the name's first part: "app", "assets" … */
  route(host: string, path: string, respond: Respond): void {
    this.routes.push({ host, path, respond })
    this.routes.sort((a, b) => b.path.length - a.path.length)
  }

  /** Whose page a token belongs to decides the owner of the pages. */
  onSocket(accept: (token: string) => ((socket: WebSocket) => void) | null): void {
    this.acceptSocket = accept
  }

  close(): void {
    this.http.close()
    this.http.closeAllConnections()
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const host = request.headers.host ?? ''
    if (!knownHost.test(host)) return end(response, 421, 'Misdirected request')
    const url = new URL(request.url ?? '/', `http://${host}`)
    const route = this.routes.find(entry => host.startsWith(`${entry.host}.`) && url.pathname.startsWith(entry.path))
    if (!route) return end(response, 404, 'Not found')
    try {
      await route.respond(request, response, url)
    } catch (error) {
      this.log('server:', url.pathname.replace(this.key, '/~'), error)
      if (response.headersSent) response.destroy()
      else end(response, 500, 'Failed')
    }
  }

  /** A page's socket needs the right host, the right origin and the page's own token. */
  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const right = request.headers.host === appHost && request.headers.origin === appOrigin
    const token = new URL(request.url ?? '/', appOrigin).searchParams.get('token')
    const accept = right && token ? this.acceptSocket(token) : null
    if (!accept) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    this.sockets.handleUpgrade(request, socket, head, accept)
  }
}

export function end(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(text)
}
