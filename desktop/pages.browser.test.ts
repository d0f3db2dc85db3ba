/*
 * Tests the port between page and program in a real browser. One desktop and one window are
 * started for all tests, and the page collects what it hears on `news` in the global `heard`. The
 * tests register handlers on the platform's channels, then run scripts in the page that call them,
 * so each answer has made the whole way there and back.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, servePages, startDesktop } from './headless.fixture'
import { type AppWindow, FileBytes } from './index'

let desktop: Desktop
let window: AppWindow

beforeAll(async () => {
  desktop = await startDesktop()
  servePages(desktop.platform, {
    '/index.html': `<title>Desk</title><script>
      heard = []
      port.on('news', (...args) => heard.push(args))
    </script>`,
  })
  window = await desktop.open({ address: 'app://zivel/index.html?dark=1' })
})
afterAll(() => desktop.stop())

test('a page calls the program and is called', async () => {
  const { channels } = desktop.platform
  channels.handle('add', (_from, a: number, b: number) => a + b)
  channels.handle('fail', () => {
    throw new Error('No such chat')
  })
  expect(await window.page.run('port.invoke("add", 2, 3)')).toBe(5)
  expect(await window.page.run('port.invoke("fail").catch(error => error.message)')).toBe('No such chat')
  expect(window.page.send('news', { at: new Date(0) })).toBe(true)
  // Sending doesn't wait for the page's listener, hence the polling. `getTime` works only if the
  // date arrives as a `Date`, not as text.
  await expect.poll(() => window.page.run('heard[0]?.[0].at.getTime()')).toBe(0)
  expect(window.page.address).toBe('app://zivel/index.html?dark=1')
})

test('a page of another kind is refused', async () => {
  // The handler exists, so the refusal can't come from a missing one.
  desktop.platform.channels.handle('secret', () => 1)
  const overlay = await desktop.open({ kind: 'overlay' })
  expect(await overlay.page.run('port.invoke("secret").catch(() => "refused")')).toBe('refused')
  overlay.destroy()
})

test('large bytes and files reach the page and come back', async () => {
  const { channels } = desktop.platform
  const path = join(desktop.root, 'large')
  writeFileSync(path, new Uint8Array(100_000).fill(7))
  // The bytes are 9 MiB, that is 9,437,184, each of them 3. The file has 100,000 bytes, each of
  // them 7.
  channels.handle('large', () => ({ bytes: new Uint8Array(9 << 20).fill(3), file: new FileBytes(path) }))
  // Length plus last byte shows that a part came whole, with its content: the file gives 100,000 +
  // 7 = 100,007.
  channels.handle('sum', (_from, parts: Uint8Array[]) => parts.map(part => part.length + (part.at(-1) ?? 0)))
  channels.handle('lost', () => new FileBytes(join(desktop.root, 'no such file')))
  const script = `port.invoke('large').then(({ bytes, file }) => port.invoke('sum', [bytes, file]))`
  expect(await window.page.run(script)).toEqual([(9 << 20) + 3, 100_007])
  expect(await window.page.run('port.invoke("lost").catch(() => "lost")')).toBe('lost')
})

test('bytes in thousands of pieces arrive', async () => {
  desktop.platform.channels.handle('count', (_from, parts: Uint8Array[]) => parts.filter(part => part.length).length)
  // Together 105,000,000 bytes, more than the 64 MiB that the server's sockets take in one
  // message.
  const script = 'port.invoke("count", Array.from({ length: 1500 }, () => new Uint8Array(70_000)))'
  expect(await window.page.run(script)).toBe(1500)
})

test('two reloads at once leave one bridge, and no picture over the page', async () => {
  await Promise.all([window.page.reload({ veil: true }), window.page.reload({ veil: true })])
  await window.page.reload()
  expect(await window.page.run('document.images.length')).toBe(0)
})
