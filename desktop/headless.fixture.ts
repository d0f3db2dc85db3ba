/*
 * Starts the platform in a temporary folder of its own and gives tests a handle on it. Pages have
 * to be served before a window opens, as windows load their address from the `app` scheme. `stop`
 * comes last, because it quits the platform and then removes the folder.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { type AppWindow, type Platform, type StartOptions, startPlatform, type WindowOptions } from './index'

/** Gives the page's port to its scripts, for tests to call. */
const bridge = 'function bridge(port) { window.port = port }'

export interface Desktop {
  platform: Platform
  root: string
  open(options?: Partial<WindowOptions>): Promise<AppWindow>
  stop(): Promise<void>
}

/** The real platform on a folder of its own, without a display unless told otherwise. */
export async function startDesktop(options: Partial<StartOptions> = {}): Promise<Desktop> {
  const root = mkdtempSync(join(tmpdir(), 'desktop-'))
  const settings = { name: 'Desk', appId: 'desk', version: '1', icon: '', root, headless: true, log: console.error }
  const platform = await startPlatform({ ...settings, ...options })
  return {
    platform,
    root,
    open: more =>
      platform.windows.create({
        kind: 'main',
        address: 'app://zivel/index.html',
        bridge,
        title: 'Desk',
        background: '#ffffff',
        ...more,
      }),
    stop: async () => {
      // Quitting ends in `process.exit`, which would take the test run with it. The mock also
      // shows when the quit has come to its end.
      const exit = vi.spyOn(process, 'exit').mockReturnValue(undefined as never)
      platform.app.quit()
      await vi.waitFor(() => expect(exit).toHaveBeenCalled(), 10_000)
      await rm(root, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
    },
  }
}

/** Serves the given pages of the program. */
export function servePages(platform: Platform, pages: Record<string, string>): void {
  platform.schemes.handle('app', ({ url }) => {
    // Goes by the path alone, without the query. An empty page still counts as served.
    const body = pages[url.pathname]
    return { status: body === undefined ? 404 : 200, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body }
  })
}
