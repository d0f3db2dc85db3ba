/*
 * Runs scripts inside the app window to check what pages get from the scheme handlers and what is
 * refused. The tests share one desktop, one window and the file `letters.txt`, which the
 * `zivel-file` handler set up in `beforeAll` serves. Some tests register further handlers on the
 * same desktop, and these stay in place for the tests after them.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, servePages, startDesktop } from '../headless.fixture'
import type { AppWindow } from '../index'

let desktop: Desktop
let window: AppWindow
/**
 * The async wrapper lets a script use `await` and `return`; what it returns becomes the result in
 * the test.
 */
const run = (script: string) => window.page.run(`(async () => { ${script} })()`)

beforeAll(async () => {
  desktop = await startDesktop()
  const { platform, root } = desktop
  servePages(platform, { '/index.html': '<title>Desk</title>', '/__capture/1': 'screen' })
  writeFileSync(join(root, 'letters.txt'), 'abcdefghij')
  // Answers 200 with a file path even when there is no such file. The 404 comes later, when
  // sending fails to open it.
  const file = ({ url }: { url: URL }) => ({
    status: 200,
    headers: { 'Content-Type': 'text/plain' },
    body: { file: join(root, url.pathname) },
  })
  platform.schemes.handle('zivel-file', file)
  window = await desktop.open()
})
afterAll(() => desktop.stop())

test('stored files come whole and in parts', async () => {
  const load = `const load = async (path, headers) => {
    const response = await fetch(port.loadable('zivel-file://att/' + path), { headers })
    return [response.status, await response.text(), response.headers.get('Content-Range')]
  }`
  const loads = await run(`${load}; return [
    await load('letters.txt'),
    await load('letters.txt', { Range: 'bytes=2-4' }),
    await load('letters.txt', { Range: 'bytes=10-' }),
    await load('none.txt'),
  ]`)
  // The file has ten bytes at positions 0 to 9. Both ends of a range count, so 2-4 gives three
  // letters, while a range from 10 begins past the end and gets 416 with the size.
  expect(loads).toEqual([
    [200, 'abcdefghij', null],
    [206, 'cde', 'bytes 2-4/10'],
    [416, '', 'bytes */10'],
    [404, 'Not found', null],
  ])
})

test('what belongs to the user is found under the key only, and never becomes a page', async () => {
  expect(await run(`return (await fetch('/__capture/1')).status`)).toBe(404)
  // `%5F` is an underscore that URL parsing leaves encoded, so this passes only if the path is
  // decoded before it is checked.
  expect(await run(`return (await fetch('/%5F%5Fcapture/1')).status`)).toBe(404)
  expect(await run(`return (await fetch(port.loadable('app://zivel/__capture/1'))).text()`)).toBe('screen')
  // A frame whose document cannot be read counts as empty text. The check therefore holds whether
  // the browser or the server refuses the frame.
  const framed = `const frame = document.createElement('iframe')
    frame.src = port.loadable('zivel-file://att/letters.txt')
    document.body.append(frame)
    await new Promise(resolve => { frame.onload = resolve })
    return frame.contentDocument?.body.textContent ?? ''`
  expect(await run(framed)).not.toContain('abc')
})

test('our pages load nothing from elsewhere themselves, and get by way of us what they ask for', async () => {
  // A generator can be read once, so the handler calls this anew for each request. Its body is
  // streamed as it comes, without range handling.
  async function* body() {
    yield Buffer.from('from the web')
  }
  const asked: unknown[] = []
  for (const scheme of ['http', 'https']) {
    desktop.platform.schemes.handle(scheme, ({ url, headers }) => {
      asked.push([url.href, headers.range])
      return { status: 200, body: body() }
    })
  }
  // The listener must be there before the image is requested, or the violation could be missed.
  // The paths with `..` try to climb from a stored file to the https handler.
  const answers = await run(`
    const refused = new Promise(resolve => addEventListener('securitypolicyviolation', e => resolve(e.blockedURI)))
    new Image().src = 'https://stranger.example/a.png'
    for (const up of ['../..', '../../..']) await fetch(port.loadable('zivel-file://a/' + up + '/https/stranger.example/c'))
    const address = port.fromWeb('https://stranger.example/b.png?d=1')
    const text = await (await fetch(address, { headers: { Range: 'bytes=0-' } })).text()
    return [await refused, text, port.stored(address)]`)
  const [picture, other] = ['https://stranger.example/b.png?d=1', 'https://stranger.example/a.png']
  expect(answers).toEqual([other, 'from the web', picture])
  // A single entry shows that neither the image nor the climbing paths came to a handler, and that
  // the Range header was passed on.
  expect(asked).toEqual([[picture, 'bytes=0-']])
})

test('a model-written page reaches what it was lent, but neither bridge nor files nor other programs', async () => {
  const lent = desktop.platform.schemes.lendFiles()
  const page = lent.rewrite(`<script type="module">
    const text = address => fetch(address).then(response => response.text(), () => 'refused')
    const answers = [
      typeof port,
      await text('zivel-file://att/letters.txt'),
      await text('http://app.zivel.localhost/index.html'),
      await text('http://127.0.0.1:9/'),
    ]
    parent.postMessage(answers, '*')
  </script>`)
  desktop.platform.schemes.handle('zivel-preview', () => ({
    status: 200,
    headers: { 'Content-Type': 'text/html' },
    body: page,
  }))
  // Without `allow-same-origin` the frame has an opaque origin and can answer by message only. The
  // listener is added before the frame, so that the answer is not missed.
  const answers = await run(`const frame = document.createElement('iframe')
    frame.sandbox = 'allow-scripts'
    frame.src = port.loadable('zivel-preview://artifact/1')
    const answered = new Promise(resolve => addEventListener('message', event => resolve(event.data), { once: true }))
    document.body.append(frame)
    return answered`)
  expect(answers).toEqual(['undefined', 'abcdefghij', 'refused', 'refused'])
  lent.end()
  // The path is fixed when the files are lent, so `rewrite` still gives the old address; ending
  // the loan removed its route.
  const address = lent.rewrite('zivel-file://att/letters.txt')
  expect(await run(`return (await fetch('${address}', { mode: 'no-cors' }).catch(() => ({ status: 0 }))).status`)).toBe(
    0,
  )
})
