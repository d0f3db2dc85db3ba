import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Session } from '../browser/devtools'
import { findBrowser } from '../browser/find-browser.mjs'
import { keyNamed } from '../browser/input'
import { servePages, startDesktop } from '../headless.fixture'
import { facts } from '../index'

test('on a Mac the user sees a page as sharp as the display is, and Command with A, Z and Q does what it does everywhere', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sharp-'))
  const browserPath = join(folder, 'browser')
  writeFileSync(browserPath, `#!/bin/sh\nexec "${findBrowser()}" --force-device-scale-factor=2 "$@"`, { mode: 0o755 })
  vi.stubEnv('TAVRIN_BROWSER', browserPath)
  const { platform } = facts
  const desktop = await startDesktop()
  facts.platform = 'darwin'
  onTestFinished(async () => {
    facts.platform = platform
    vi.unstubAllEnvs()
    await desktop.stop()
    rmSync(folder, { recursive: true })
  })
  servePages(desktop.platform, { '/index.html': '<div id="box" style="width: 400px; height: 300px">' })
  const window = await desktop.open()
  const session: Session = Reflect.get(window.page, 'session')
  await session.send('Emulation.setUserAgentOverride', { userAgent: 'Chrome', platform: 'MacIntel' })
  await window.page.reload()

  const page = await desktop.platform.hidden.open({
    kind: 'reader',
    profile: { name: 'reader', proxy: 'app' },
    size: { width: 400, height: 300 },
    address: 'data:text/html,<input id="field" autofocus>',
  })
  page.resize({ width: 400, height: 300 }, 0.5)
  page.showIn(window.page)
  await window.page.run(`port.live(document.getElementById('box'), ${JSON.stringify(page.id)})`)
  await expect.poll(() => window.page.run('document.querySelector("canvas").width')).toBe(800)
  expect((await page.capture()).width).toBe(400)

  await window.page.run('document.querySelector("textarea").focus()')
  const press = async (name: string, modifiers = 0) => {
    const { key, code, keyCode, text } = keyNamed(name)
    const stroke = { key, code, windowsVirtualKeyCode: keyCode, modifiers }
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...stroke, ...(!modifiers && { text }) })
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...stroke })
  }
  const [command, shift] = [4, 8]
  const value = () => page.run('field.value')
  for (const letter of 'hey') await press(letter)
  await expect.poll(value).toBe('hey')
  await press('a', command)
  await press('x')
  await expect.poll(value).toBe('x')
  await press('z', command)
  await expect.poll(value).toBe('hey')
  await press('z', command + shift)
  await expect.poll(value).toBe('x')

  const asked = vi.fn(event => event.preventDefault())
  const off = desktop.platform.app.on('quitAsked', asked)
  await press('q', command)
  await expect.poll(() => asked.mock.calls.length).toBe(1)
  off()
})
