/*
 * Starts the platform once with a headless browser and a temporary folder, opens one window on a
 * page served from memory, and passes values both ways. The scheme's handler is set before the
 * window is created, since the window loads its page from it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type AppWindow, type Platform, startPlatform } from './index'

const bridge = `function bridge(port) {
  window.desk = { invoke: port.invoke, on: port.on }
}`
/**
 * The script uses `desk` right away, so the bridge must have run before it. Each entry of `heard`
 * is the list of arguments of one message.
 */
const html = `<title>Desk</title><script>
  heard = []
  desk.on('news', (...args) => heard.push(args))
</script>`

let root = ''
let platform: Platform
let window: AppWindow

beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'desktop-'))
  platform = await startPlatform({
    name: 'Desk',
    appId: 'desk',
    version: '1',
    icon: '',
    root,
    headless: true,
    log: console.error,
  })
  platform.schemes.handle('app', () => ({ status: 200, headers: { 'Content-Type': 'text/html' }, body: html }))
  window = await platform.windows.create({
    kind: 'main',
    address: 'app://zivel/index.html?dark=1',
    bridge,
    title: 'Desk',
    background: '#fff',
  })
}, 20_000)

afterAll(async () => {
  // Quitting ends in `process.exit`, which would take the test run with it. The call is caught and
  // waited for before the folder goes.
  const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
  platform.app.quit()
  await vi.waitFor(() => expect(exit).toHaveBeenCalled(), 5000)
  rmSync(root, { recursive: true, force: true, maxRetries: 5 })
})

test('a page calls the program and is called', async () => {
  platform.channels.handle('add', (_from, a: number, b: number) => a + b)
  expect(await window.page.run('desk.invoke("add", 2, 3)')).toBe(5)
  expect(window.page.send('news', { at: new Date(0) })).toBe(true)
  // `getTime` works only if the date arrives as a `Date`; as JSON it would be a string.
  expect(await window.page.run('heard[0][0].at.getTime()')).toBe(0)
  expect(window.page.address).toBe('app://zivel/index.html?dark=1')
})
