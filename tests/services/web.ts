/*
 * Serves a table of awkward pages from a local server: redirects, dialogs, old encodings,
 * downloads and answers that never end. A request is first written to a shared list, then its path
 * is looked up here, and after that among the result pages and the shop. A text is sent as HTML,
 * while a function takes over the whole answer. Whoever starts the server gets its address, the
 * growing list and a way to stop it.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { serveLocally } from './local-server'
import { pdfOf } from './pdf'
import { resultPages } from './result-pages'
import { shopPages } from './shop'

/** Web sites and search engines on this computer, with the pages that make reading hard. */
export interface PracticeWeb {
  address: string
  /** Paths with their queries, oldest first. */
  requests: string[]
  stop(): void
}

/**
 * An article has four paragraphs with this twice in each, so eight copies; the blank at the end
 * keeps them apart.
 */
const sentence = 'The old lighthouse on the northern cape was built of granite, and its lamp can be seen for 28 miles. '
/** Long enough to be taken for an article. */
export const article = (topic: string) =>
  `<h1>${topic}</h1>${[1, 2, 3, 4].map(part => `<p>${topic}, part ${part}. ${sentence}${sentence}</p>`).join('')}`

/** "你好，世界。" and some more, as old Chinese sites send it. */
const gb18030 = Buffer.from('c4e3bac3a3accac0bde7a1a3', 'hex')

/**
 * A text is sent with status 200 as UTF-8 HTML. A function has to write the status, headers and
 * body itself, and may leave the answer open.
 */
type Page = string | ((answer: ServerResponse, request: IncomingMessage) => void)

const html = (body: string) => `<!doctype html><meta charset="utf-8"><title>Practice</title><body>${body}`

/**
 * "/circle?" has the same path as "/circle", so that redirect leads back to itself without end.
 * "/never" writes its page but does not end the answer. "/huge.pdf" announces 73,400,320 bytes and
 * sends four. "/download" sends the same kind of PDF as "/report", under a type that does not say
 * so.
 */
const pages: Record<string, Page> = {
  '/article': html(`<nav>Home News Weather</nav><article>${article('Lighthouses')}</article><footer>About us</footer>`),
  '/late': html(
    `<div id="app">Loading</div><script>setTimeout(() => { app.innerHTML = ${JSON.stringify(article('Late news'))} }, 1200)</script>`,
  ),
  '/moved': answer => answer.writeHead(302, { Location: '/script-moved' }).end(),
  '/script-moved': html('<script>location.replace("/article")</script>'),
  '/circle': answer => answer.writeHead(302, { Location: '/circle?' }).end(),
  '/never': answer => void answer.writeHead(200, { 'Content-Type': 'text/html' }).write(html(article('Half a page'))),
  '/dialogs': html(
    `<script>alert('Hello'); confirm('Sure?'); prompt('Name?'); onbeforeunload = () => 'Stay'; open('/popup')</script>${article('Behind dialogs')}`,
  ),
  '/questions': html(`<button style="position: fixed; inset: 0; width: 100%" onclick="ask()">Ask</button><script>
    const ask = () => {
      document.title = [confirm('Delete all?'), prompt('Your name?', 'Ada')].join()
      for (let i = 1; i < 200; i++) alert('News ' + i)
      document.title += '.'
      onbeforeunload = event => event.preventDefault()
    }
  </script>`),
  '/busy': html(`${article('Busy')}<script>for (;;);</script>`),
  '/login': html('<div class="login modal"><h2>Log in to read on</h2><p>Members only.</p><input name="user"></div>'),
  '/old-chinese': answer => {
    // Built from buffers, because a string would be sent as UTF-8. One line is 3 + 20 × 12 = 243
    // bytes.
    const line = Buffer.concat([Buffer.from('<p>'), ...Array<Buffer>(20).fill(gb18030)])
    // The header names no charset, so a reader has to find it in the meta tag.
    answer.writeHead(200, { 'Content-Type': 'text/html' })
    answer.end(Buffer.concat([Buffer.from('<meta charset="gb2312"><title>GB</title>'), line, line, line]))
  },
  '/old-chinese.txt': answer => answer.writeHead(200, { 'Content-Type': 'text/plain' }).end(gb18030),
  '/table.csv': answer => answer.writeHead(200, { 'Content-Type': 'text/csv' }).end('city,people\nOslo,717710\n'),
  '/picture.png': answer =>
    answer.writeHead(200, { 'Content-Type': 'image/png' }).end(Buffer.from('89504e470d0a1a0a00000000', 'hex')),
  '/program.zip': answer =>
    answer
      .writeHead(200, {
        'Content-Type': 'application/zip',
        'Content-Disposition': 'attachment; filename="program.zip"',
      })
      .end(Buffer.from('504b030414000000', 'hex')),
  '/browsers-only.txt': (answer, { headers }) =>
    answer
      .writeHead(/Chrome\/\d/.test(headers['user-agent'] ?? '') ? 200 : 403, { 'Content-Type': 'text/plain' })
      .end('Hi'),
  '/empty': answer => answer.writeHead(404).end(),
  '/landing.pdf': html(article('A page about a document')),
  '/report.pdf': answer => sendPdf(answer, { 'Content-Type': 'application/pdf' }),
  '/report': answer => sendPdf(answer, { 'Content-Type': 'application/pdf' }),
  '/download': answer => sendPdf(answer, { 'Content-Type': 'application/octet-stream' }),
  '/huge.pdf': answer => void answer.writeHead(200, { 'Content-Length': 70 * 1024 ** 2 }).write('%PDF'),
  '/endless.pdf': answer => {
    answer.writeHead(200, { 'Content-Type': 'application/pdf' })
    // One mebibyte, used again for each write.
    const piece = Buffer.alloc(1024 ** 2, '%PDF')
    const more = () => {
      // A write returns false once the outgoing buffer is full, which ends the loop until "drain"
      // calls it again. When the reader hangs up, the answer is destroyed and the sending stops.
      while (!answer.destroyed && answer.write(piece));
    }
    answer.on('drain', more)
    more()
  },
}

/** 300 pages, of which each has its number in words that no other has. */
function sendPdf(answer: ServerResponse, headers: Record<string, string>): void {
  // The first page counts 1000 ships, the last 1000 + 299 × 7 = 3093.
  const texts = Array.from(
    { length: 300 },
    (_, i) => `Harbour report, chapter ${i + 1}\nShips counted: ${1000 + i * 7}.`,
  )
  answer.writeHead(200, headers).end(pdfOf(texts))
}

export async function startWeb(): Promise<PracticeWeb> {
  // The caller gets this same array, so it can watch requests come in while the server runs.
  const requests: string[] = []
  const server = createServer((request, answer) => {
    // A request holds only the path and query. The base just makes them parse; its host is not
    // used.
    const url = new URL(request.url ?? '', 'http://localhost')
    // Noted before the lookup, so unknown paths and answers that never end are in the list too.
    requests.push(request.url ?? '')
    const written = resultPages[url.pathname] ?? shopPages[url.pathname]
    // The pages above win over the others. The second argument is this server's own origin as the
    // client addressed it; the shop's functions ignore it.
    const page = pages[url.pathname] ?? written?.(url.searchParams, `http://${request.headers.host}`)
    if (typeof page === 'function') page(answer, request)
    else answer.writeHead(page ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' }).end(page ?? 'Not found')
  })
  const { origin, stop } = await serveLocally(server)
  return { address: origin, requests, stop }
}
