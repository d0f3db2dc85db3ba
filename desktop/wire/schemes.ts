import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import type { Answer, Schemes } from '../api'
import { fromBrowser, previewHost } from './addresses'
import { sendFile } from './send-file'
import { end, type LocalServer, type Site } from './server'

type Handler = Parameters<Schemes['handle']>[1]

/** What a page finds on this server, or brings along. */
const fromHere = `default-src 'self' http://assets.${previewHost} data: blob: 'unsafe-inline' 'unsafe-eval'`
/**
 * Model-written pages may load what the web offers and what we lend them, but reach no other program on this computer:
 * those speak plain http. A foreign document would have no policy of ours, so none gets into them or into their place.
 */
const previewPolicy = [
  `${fromHere} https:`,
  "form-action 'none'", // a form that the page handles itself is never sent
  `frame-src http://*.${previewHost} data: blob:`, // the last two inherit this policy
  'object-src data: blob:',
].join('; ')
/** Where a frame may go is up to the page around it. */
const appPolicy = `${fromHere}; frame-ancestors 'self'; frame-src http://*.${previewHost}`
const policies: Record<Site, string> = { app: appPolicy, preview: previewPolicy }

/** Answers the browser's requests for our schemes by way of the local server. */
export class ServedSchemes implements Schemes {
  private readonly handlers = new Map<string, Handler>()

  constructor(private readonly server: LocalServer) {
    const serve = (site: Site) => (request: IncomingMessage, response: ServerResponse, url: URL) => {
      // Such paths of the program's own site hold what belongs to the user, so they are found under the key only.
      if (site === 'app' && decodeURIComponent(url.pathname).includes('/__')) return end(response, 404, 'Not found')
      response.appendHeader('Content-Security-Policy', policies[site])
      return this.answer(fromBrowser(url.href, server.key), request, response)
    }
    server.route('app', '/', serve('app'))
    server.route('preview', '/', serve('preview'))
    server.route('app', `${server.key}/`, (request, response, url) =>
      this.answer(fromBrowser(url.href, server.key), request, response),
    )
  }

  handle(scheme: string, fn: Handler): void {
    this.handlers.set(scheme, fn)
  }

  lendFiles(): { rewrite(html: string): string; end(): void } {
    const path = `/~${randomBytes(16).toString('hex')}/`
    const takeBack = this.server.route('preview', path, (request, response, url) => {
      response.appendHeader('Content-Security-Policy', previewPolicy) // a lent file may be a page itself
      response.setHeader('Access-Control-Allow-Origin', '*') // the page has no origin of its own
      return this.answer(`zivel-file://${url.pathname.slice(path.length)}${url.search}`, request, response)
    })
    return {
      rewrite: html => html.replaceAll('zivel-file://', `http://assets.${previewHost}${path}`),
      end: takeBack,
    }
  }

  private async answer(address: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(address)
    const handler = this.handlers.get(url.protocol.slice(0, -1))
    if (!handler) return end(response, 404, 'Not found')
    const { status, headers = {}, body }: Answer = await handler({ url, headers: request.headers })
    response.statusCode = status
    for (const [name, value] of Object.entries(headers)) {
      // Policies add up; the page's own never replaces ours.
      if (name.toLowerCase() === 'content-security-policy') response.appendHeader(name, value)
      else response.setHeader(name, value)
    }
    if (typeof body !== 'object' || body instanceof Uint8Array) return void response.end(body)
    if (Symbol.asyncIterator in body) return pipeline(body, response).catch(() => {}) // the page stopped reading
    const whole = status === 200 && body.start === undefined && body.end === undefined
    if (whole) response.setHeader('Accept-Ranges', 'bytes')
    await sendFile(response, body, whole ? request.headers.range : undefined)
  }
}
