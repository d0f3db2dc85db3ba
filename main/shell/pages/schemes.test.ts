/*
 * Runs the scheme handlers, with the real stores behind them, against a fake platform and a
 * temporary folder made anew for each test. serve() wires them together and returns a load
 * function that asks for an address as a page would. What is kept in memory starts empty with each
 * serve() call, while files in the folder stay until the test ends, so a second call within a test
 * acts as a restart of the program.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, normalize } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { FakePlatform } from '../../../desktop/fake'
import { AttachmentStore } from '../data/attachments/attachment-store'
import { Artifacts } from './artifacts'
import { CapturePictures } from './capture-pictures'
import { Previews } from './previews'
import { serveSchemes } from './schemes'
import { SiteIcons } from './site-icons'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'schemes-'))
  mkdirSync(join(dir, 'cache/icons'), { recursive: true })
})
// Icons are written without being waited for, so the folder may still be in use here; maxRetries
// repeats a removal that fails for that.
afterEach(() => rmSync(dir, { recursive: true, force: true, maxRetries: 5 }))

function serve() {
  const platform = new FakePlatform()
  const [attachments, captures] = [new AttachmentStore(dir), new CapturePictures()]
  const [previews, siteIcons] = [new Previews(platform.schemes), new SiteIcons(dir, platform.net)]
  serveSchemes({ platform, appDir: '/app', attachments, captures, previews, siteIcons })
  return { platform, previews, captures, load: (address: string) => platform.schemes.load(address) }
}

const name = '0123456789abcdef0123456789abcdef.mp4'

// A string is the file that must be served, a number the status of a refusal. An escaped slash
// survives URL parsing and is decoded only afterwards: ..%2f..%2fetc/hosts becomes /etc/hosts once
// joined to /app/renderer, which is outside the folder. ..%2frenderer leads back to the folder
// itself, and that is refused too.
test.each([
  ['app://zivel/', '/app/renderer/index.html'],
  ['app://zivel/assets/a.js?v=1', '/app/renderer/assets/a.js'],
  ['app://zivel/..%2f..%2fetc/hosts', 403],
  ['app://zivel/..%2frenderer', 403],
  ['zivel-preview://assets/mermaid.js', '/app/preview/mermaid.js'],
  ['zivel-preview://assets/..%2fmain/start.js', 403],
  ['zivel-preview://elsewhere/a.js', 404],
  ['zivel-file://att/..%2fsettings.json', 403],
  ['zivel-file://att/noextension', 403],
])('%s', async (address, found) => {
  const { status, body } = await serve().load(address)
  // normalize gives the expected path the separators of the system the test runs on.
  expect(status === 200 && typeof body === 'object' && 'file' in body ? body.file : status).toBe(
    typeof found === 'string' ? normalize(found) : found,
  )
})

test('the browser keeps no copy of stored files; captures and previews are there only for a while', async () => {
  const { load, previews, captures } = serve()
  const artifacts = new Artifacts(previews)
  const { headers, body } = await load(`zivel-file://att/${name}`)
  expect([headers, body]).toEqual([
    { 'Content-Type': 'video/mp4', 'Cache-Control': 'no-store' },
    { file: join(dir, 'attachments', name) },
  ])
  captures.register('1', Promise.resolve(Uint8Array.of(1)))
  captures.register('2', Promise.reject(new Error('no picture')))
  expect([(await load('app://zivel/__capture/1')).body, (await load('app://zivel/__capture/2')).status]).toEqual([
    Uint8Array.of(1),
    404,
  ])
  // Ids a0 to a40 are one page too many, so the first must have given way. The query ?r=2 plays no
  // part in finding a page.
  for (let i = 0; i < 41; i++) artifacts.set(`a${i}`, `page ${i}`)
  expect((await load('zivel-preview://artifact/a40?r=2')).body).toBe('page 40')
  expect((await load('zivel-preview://artifact/a0')).body).toContain('预览内容已过期')
  // The same id under another host is another page. Once taken back it is a plain 404, as only the
  // host "artifact" gets the page about expired content.
  const takeBack = previews.add('anim', 'a40', 'moving')
  expect((await load('zivel-preview://anim/a40')).body).toBe('moving')
  takeBack()
  expect((await load('zivel-preview://anim/a40')).status).toBe(404)
})

test('a picture from the web is kept, a failure to load it is not', async () => {
  const { load, platform } = serve()
  const answers = [new Response('busy', { status: 503 }), new Response('GIF89a')]
  // Replacing fetch after serve() works because the handlers look it up on platform.net at each
  // request.
  platform.net.fetch = async () => answers.shift() ?? new Response()
  const kept = async () => (await load('https://a.example/b.gif')).headers?.['Cache-Control']
  expect([await kept(), await kept()]).toEqual(['no-store', 'max-age=3600'])
})

test('the icon of a site is fetched once, and a site without one is left alone for days', async () => {
  const { load, platform } = serve()
  const icon = Buffer.from('GIF89a, an icon')
  const asked: string[] = []
  platform.net.fetch = async address => {
    asked.push(address)
    return new Response(address.includes('www.site.example') || address.includes('www.two.org') ? icon : '<html>')
  }
  // None of these passes as a public name: two have no dot, and the address ends in a label of one
  // character.
  for (const host of ['localhost', '10.0.0.1', 'intranet']) await load(`zivel-icon://${host}/`)
  expect(asked).toEqual([])
  const loads = await Promise.all(['two.org', 'two.org', 'site.example.org'].map(host => load(`zivel-icon://${host}/`)))
  expect(loads.map(answer => answer.headers?.['Content-Type'])).toEqual(['image/gif', 'image/gif', 'image/png'])
  await expect.poll(() => readdirSync(join(dir, 'cache/icons')).sort()).toEqual(['site.example.org', 'two.org'])

  // A new start with an empty memory: both answers, the icon and the miss, must come from disk.
  const next = serve()
  next.platform.net.fetch = platform.net.fetch
  asked.length = 0
  expect((await next.load('zivel-icon://two.org/')).body).toEqual(icon)
  await next.load('zivel-icon://site.example.org/')
  expect(asked).toEqual([])
  // One second after 1970 is far more than 72 hours ago, so the miss no longer counts. The damaged
  // file matches no picture signature and doesn't count either.
  utimesSync(join(dir, 'cache/icons/site.example.org'), 1, 1)
  writeFileSync(join(dir, 'cache/icons/two.org'), 'damaged')
  const later = serve()
  later.platform.net.fetch = platform.net.fetch
  for (const host of ['site.example.org', 'two.org']) await later.load(`zivel-icon://${host}/`)
  expect(asked).toHaveLength(3)
  const stored = () => ['two.org', 'site.example.org'].map(host => readFileSync(join(dir, 'cache/icons', host)).length)
  await expect.poll(stored).toEqual([icon.length, 0])
  // The file for a miss was empty before and is empty again, so only its newer time shows that it
  // was rewritten.
  await expect.poll(() => statSync(join(dir, 'cache/icons/site.example.org')).mtimeMs).toBeGreaterThan(1000)
})
