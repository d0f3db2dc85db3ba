/*
 * Loads hostile sample pages as previews in the app window and checks that they reach no local
 * HTTP server and open no outside address. The server puts the paths it is asked for into
 * `reached`, and a spy on `openAddress` fills `opened`. `show` stores HTML in `pages`, where the
 * scheme handlers find it by path, and waits for its frame to load. A last page then posts
 * messages that the app page collects in `said`; both lists are read after these have arrived.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, servePages, startDesktop } from '../headless.fixture'
import type { AppWindow } from '../index'

/** Another program on this computer. */
const reached: string[] = []
/**
 * `void` turns the new length that `push` returns into undefined, since `end` would throw on a
 * number.
 */
const other = createServer((request, response) => response.end(void reached.push(request.url ?? '')))
let address = ''
let desktop: Desktop
let window: AppWindow
const pages = new Map<string, string>()
const opened: string[] = []

beforeAll(async () => {
  // Port 0 lets the system pick a free port, so the address can be read only once the server
  // listens.
  await once(other.listen(0, '127.0.0.1'), 'listening')
  address = `http://127.0.0.1:${(other.address() as AddressInfo).port}`
  desktop = await startDesktop()
  const { schemes, shell } = desktop.platform
  vi.spyOn(shell, 'openAddress').mockImplementation(async url => opened.push(url) > 0)
  servePages(desktop.platform, {
    '/index.html': '<script>said = []; onmessage = e => said.push(e.data)</script><body>',
  })
  for (const scheme of ['zivel-preview', 'zivel-file']) {
    schemes.handle(scheme, ({ url }) => {
      return { status: 200, headers: { 'Content-Type': 'text/html' }, body: pages.get(url.pathname) }
    })
  }
  window = await desktop.open()
})
afterAll(async () => {
  await desktop.stop()
  other.close()
})

function show(name: string, html: string): Promise<unknown> {
  pages.set(`/${name}`, html)
  return window.page.run(`new Promise(resolve => {
    const frame = document.createElement('iframe')
    frame.sandbox = 'allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox allow-downloads'
    frame.src = port.loadable('zivel-preview://artifact/${name}')
    frame.onload = () => resolve()
    document.body.append(frame)
  })`)
}

test('by itself, a preview reaches no other program and brings no foreign page', async () => {
  const fetches = (url: string) => `<script>fetch('${url}', { mode: 'no-cors' })</script>`
  const goTo = (url: string) => `<script>location = ${url}</script>`
  // Base64 holds no quotes or angle brackets, so the page fits into an attribute or a script
  // string unescaped.
  const inData = (url: string) => `data:text/html;base64,${btoa(fetches(url))}`
  const lent = (url: string) => {
    pages.set('/att.html', fetches(url))
    return desktop.platform.schemes.lendFiles().rewrite('zivel-file://att/att.html')
  }
  // The name of an entry is also the path it aims at, so `/popup` in `reached` would point to
  // `popup`.
  const ways: Record<string, (url: string) => string> = {
    form: url => `<form id=f method=post action="${url}"></form><script>f.submit()</script>`,
    formInWindow: url => `<form id=f target=_blank action="${url}"></form><script>f.submit()</script>`,
    location: url => goTo(`'${url}'`),
    refresh: url => `<meta http-equiv=refresh content="0; url=${url}">`,
    link: url => `<a id=a href="${url}"></a><script>a.click()</script>`,
    linkInWindow: url => `<a id=a target=_blank href="${url}"></a><script>a.click()</script>`,
    download: url => `<a id=a download href="${url}"></a><script>a.click()</script>`,
    popup: url => `<script>open('${url}')</script>`,
    frame: url => `<iframe src="${url}"></iframe><object data="${url}"></object><embed src="${url}">`,
    frameThatLeaves: url => `<iframe srcdoc="${goTo(`'${url}'`)}"></iframe>`,
    // Written out plainly, the inner closing script tag would end the outer script too early.
    blobPage: url => goTo(`URL.createObjectURL(new Blob([atob('${btoa(fetches(url))}')], { type: 'text/html' }))`),
    blankWindow: url => `<script>open('')?.eval("fetch('${url}')")</script>`,
    dataFrame: url => `<iframe src="${inData(url)}"></iframe>`,
    dataPage: url => goTo(`'${inData(url)}'`),
    lentFrame: url => `<iframe src="${lent(url)}"></iframe>`,
    lentPage: url => goTo(`'${lent(url)}'`),
  }
  await Promise.all(Object.entries(ways).map(([name, way]) => show(name, way(`${address}/${name}`))))
  // Loaded after the others. Its https frame must trip `frame-src`, although the policy lets other
  // https content in; its form, which handles itself, must still get its submit event.
  await show(
    'last',
    `<iframe src="https://example.org/"></iframe>
    <form id=f><button id=b></button></form>
    <script>
      document.onsecuritypolicyviolation = event => parent.postMessage(event.effectiveDirective, '*')
      f.onsubmit = event => { event.preventDefault(); setTimeout(() => parent.postMessage('own form', '*'), 1000) }
      b.click()
    </script>`,
  )
  // The form reports a second late, which fixes the order of the two messages and gives stray
  // requests of the earlier pages time to arrive.
  await expect.poll(() => window.page.run('said')).toEqual(['frame-src', 'own form'])
  expect({ reached, opened }).toEqual({ reached: [], opened: [] })
})
