/*
 * Checks what `servePage` lets a page do, with one window and one local server shared by the
 * tests. Two tests draw the page in a hidden window and judge it by the share of red and blue in a
 * photograph; the other asks for the page's files directly and watches `isFresh`. In the first
 * test red marks what may be seen and blue what must not, while the server counts the connections
 * made to it.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { lacks } from '../../tests/lacks'
import { type RunningSlidesWindow, startSlidesWindow } from '../slides/window/window.fixture'
import { servePage } from './folder-page'
import { Workspace } from './workspace.fixture'

let running: RunningSlidesWindow
/** What pages must never reach. */
let site: Server
/**
 * Not set back between tests, so the zero expected below covers every connection since the server
 * began to listen.
 */
let reached = 0
beforeAll(async () => {
  running = await startSlidesWindow()
  site = createServer(socket => {
    // Counted as soon as a connection opens, before any TLS handshake. An `https` address
    // therefore counts although this server could never answer it.
    reached++
    socket.destroy()
  })
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve))
})
afterAll(async () => {
  site.close()
  await running.stop()
})

const plain = (background: string) => sharp({ create: { width: 40, height: 40, channels: 3, background } }).png()

/**
 * The page itself is passed as text and not written to disk; `path` says where it belongs.
 */
const serve = (space: Workspace, name: string, html = '') =>
  servePage({ html, path: space.path(name) }, [space.root], running)

/** The percent of a window that are red, and blue. */
async function coloursOf(address: string) {
  const size = { width: 1280, height: 1280 }
  const profile = { name: 'preview', proxy: 'system' } as const
  const drawn = await running.platform.hidden.open({ kind: 'preview', profile, size, stayOn: true })
  await drawn.load(address)
  const pixels = await sharp(await drawn.photograph({}))
    .removeAlpha()
    .raw()
    .toBuffer()
  drawn.destroy()
  const count = { red: 0, blue: 0 }
  for (let at = 0; at < pixels.length; at += 3) {
    // Each channel is only on or off, so white has all three and counts as neither colour.
    const [red, green, blue] = [...pixels.subarray(at, at + 3)].map(value => value > 128)
    if (red && !green && !blue) count.red++
    if (!red && !green && blue) count.blue++
  }
  // There are three bytes to a pixel, hence 300 and not 100: 409,600 red pixels among 4,915,200
  // bytes are 25 percent.
  const percent = (found: number) => (found / pixels.length) * 300
  return { red: percent(count.red), blue: percent(count.blue) }
}

test('a page of a stranger runs nothing, and reaches neither a server nor a file outside the open folders', async () => {
  const space = new Workspace({ 'in.png': await plain('red').toBuffer() })
  const outside = join(space.base, 'secret')
  mkdirSync(outside)
  const [secret, note] = [join(outside, 'key.png'), join(outside, 'note.html')]
  writeFileSync(secret, await plain('blue').toBuffer())
  writeFileSync(note, '<body style="background: blue">')
  // With the link, `way/key.png` looks like a path inside the open folder but ends outside it.
  if (!lacks.links) symlinkSync(outside, space.path('way'))
  const server = `https://127.0.0.1:${(site.address() as AddressInfo).port}`
  // After the server, the same blue picture in several spellings: plain path, file URL, a climb
  // with `..`, the link, and `..` percent-encoded. A check that compares only the written text
  // would miss some.
  const places = [
    server,
    secret,
    pathToFileURL(secret).href,
    '../secret/key.png',
    'way/key.png',
    '%2e%2e/secret/key.png',
  ]
  const pictures = places.flatMap(place => [
    `<img src="${place}" width=99 height=99>`,
    `<div style="height:99px; background:url('${place}')"></div>`,
    `<video poster="${place}"></video><input type=image src="${place}">`,
    `<svg><image href="${place}" width=99 height=99 /></svg>`,
  ])
  const frames = [server, note, pathToFileURL(note).href].map(
    place => `<iframe src="${place}"></iframe><embed src="${place}"><object data="${place}"></object>`,
  )
  const links = 'prefetch prerender preload modulepreload stylesheet icon manifest'.split(' ')
  // The pictures are tried again in an inner frame. Their quotes become `&quot;`, or the first one
  // would end `srcdoc` and the rest would go untested. Scripts paint the body blue, so running one
  // shows in the same count as a forbidden picture.
  const html = `<meta http-equiv=refresh content="0;url=${server}/refresh"><base href="/">
    <style>@import "${server}/import"; @font-face { font-family: f; src: url(${server}/font) } p { font-family: f }</style>
    ${links.map(rel => `<link rel="${rel}" as=image href="${server}/${rel}">`).join('')}
    <p>Words</p><img src="${space.path('in.png')}" width=200 height=200>
    <iframe srcdoc="${pictures.join('').replaceAll('"', '&quot;')}"></iframe>
    <script>document.body.style.background = 'blue'; fetch('${server}/fetch')</script>
    <img src=x onerror="document.body.style.background = 'blue'">
    ${[...frames, ...pictures].join('')}`
  const { red, blue } = await coloursOf(serve(space, 'a.html', html).address)
  // The picture inside the folder has to show. Without this, a page that stayed empty would pass
  // the next line.
  expect(red).toBeGreaterThan(0)
  expect([blue, reached]).toEqual([0, 0])
})

test('a page that is shown is fresh until a file that it names changes, or comes', async () => {
  const space = new Workspace({ 'page/a.css': 'a', 'page/other.css': '' })
  const { address, isFresh } = serve(space, 'page/index.html')
  const load = (name: string) => running.previews.answer(new URL(address).host, space.path(`page/${name}`))
  // `b.css` does not exist yet. It is asked for all the same, so that its coming can count later;
  // `other.css` is never asked for, and its change leaves the page fresh.
  await Promise.all([load('a.css'), load('b.css')])
  space.write('page/other.css', 'b')
  expect(await isFresh()).toBe(true)
  space.write('page/b.css', 'b')
  expect(await isFresh()).toBe(false)
  // Asking again takes in the new file, so the page is fresh until the next change.
  await load('b.css')
  expect(await isFresh()).toBe(true)
  space.write('page/a.css', 'b')
  expect(await isFresh()).toBe(false)
})

test('what is written for Word is seen as the sheet of paper that it will be', async () => {
  const html = '<p style="background: red; height: 900px">Dear Ada'
  const space = new Workspace()
  const { red } = await coloursOf(serve(space, 'letter.doc', html).address)
  // At full width the paragraph would cover 900 of 1280 rows, about 70 percent. With all its rows
  // in view, 25 to 45 percent means that it takes up roughly 36 to 64 percent of the width.
  expect(red).toBeGreaterThan(25)
  expect(red).toBeLessThan(45) // percent: there is a margin on both sides
})
