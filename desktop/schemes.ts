/*
 * Passes requests for the server's `app` host to the handler registered for that scheme, and
 * writes its answer back as an HTTP response. The handler is looked up anew for each request, so
 * it may be registered after the server has started; until then the answer is 404.
 */
import type { Answer, Schemes } from './api'
import { end, type LocalServer } from './server'

type Handler = Parameters<Schemes['handle']>[1]

/** Answers the browser's requests for our schemes by way of the local server. */
export class ServedSchemes implements Schemes {
  private readonly handlers = new Map<string, Handler>()

  constructor(server: LocalServer) {
    server.route('app', '/', async (request, response, url) => {
      const handler = this.handlers.get('app')
      if (!handler) return end(response, 404, 'Not found')
      const answer: Answer = await handler({
        url: new URL(`app://zivel${url.pathname}${url.search}`),
        headers: new Headers(request.headers as Record<string, string>),
      })
      const body = typeof answer.body === 'string' || answer.body instanceof Uint8Array ? answer.body : undefined
      response.writeHead(answer.status, answer.headers).end(body)
    })
  }

  handle(scheme: string, fn: Handler): void {
    this.handlers.set(scheme, fn)
  }

  lendFiles(): { rewrite(html: string): string; end(): void } {
    return { rewrite: html => html, end: () => {} }
  }
}
