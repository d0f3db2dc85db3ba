/*
 * Runs a visible browser on a virtual display, with `linux.openDisplay` answering null, and checks
 * that the window's place can still be learnt by asking for it.
 */
import { execFileSync } from 'node:child_process'
import { expect, onTestFinished, test, vi } from 'vitest'
import { servePages, startDesktop } from '../headless.fixture'
import { linux } from '../linux'
import { TestSession } from '../linux/session.fixture'

test('on a Mac, an open window tells of the displays, and where it was moved to when it is asked', async () => {
  const session = new TestSession()
  vi.stubEnv('DISPLAY', await session.startDisplay('2400x1400x24'))
  await session.startWindowManager()
  vi.spyOn(linux, 'openDisplay').mockResolvedValue(null)
  const desktop = await startDesktop({ headless: false })
  // The desktop stops first, as its browser draws on the display that the session ends.
  onTestFinished(async () => {
    await desktop.stop()
    await session.close()
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
  })
  servePages(desktop.platform, { '/index.html': '<title>Desk</title>' })
  const window = await desktop.open({ bounds: { x: 1500, y: 700, width: 800, height: 600 } })
  expect(desktop.platform.screen.primary().bounds).toEqual({ x: 0, y: 0, width: 2400, height: 1400 })

  window.show()
  // `bounds` holds what was last read, so each poll asks the browser again before it looks.
  const located = async () => {
    await window.locate()
    return [window.bounds.x, window.bounds.y]
  }
  await expect.poll(located).toEqual([1500, 700])
  // Moves the window from outside the program.
  execFileSync('xdotool', ['search', '--onlyvisible', '--name', '^Desk$', 'windowmove', '1000', '300'])
  await expect.poll(located).toEqual([1000, 300])
})
