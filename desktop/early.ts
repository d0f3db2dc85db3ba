/**
 * The part of the platform that a program needs in its first milliseconds. The browser takes longest to start, so it goes
 * first, and all other code is read meanwhile. Whatever is imported here delays every start.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { StartOptions } from './api'
import { findBrowser, noBrowser } from './browser/find-browser.mjs'
import { type LaunchOptions, launchBrowser, type RunningBrowser } from './browser/launch'
import { type Door, openDoor } from './wire/door'

export { facts } from './system/facts'
export { occupy } from './system/occupied-folder.mjs'
export { refusedFile } from './system/refused-file.mjs'
export { claimSingleCopy } from './system/single-copy'

/** To be handed to `startPlatform`. */
export interface StartedBrowser {
  launch: LaunchOptions
  running: RunningBrowser
  doors: { server: Door; relay: Door }
}

/** What a browser brings along for browsing takes time at its start, and has no business in our windows. */
const lean = [
  '--disable-extensions',
  '--disable-component-extensions-with-background-pages',
  '--disable-default-apps',
  '--disable-field-trial-config',
  // A process less to start. Elsewhere that process has a sandbox, which is worth the time.
  ...(process.platform === 'linux' ? ['--enable-features=NetworkServiceInProcess2'] : []),
]

export async function startBrowser(options: StartOptions): Promise<StartedBrowser> {
  const { name, root, log, headless = false } = options
  const path = findBrowser()
  if (!path) throw new Error(noBrowser)
  const profile = join(root, 'web')
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  const [server, relay] = await Promise.all([openDoor(), openDoor()])
  const switches = [`--proxy-server=http://127.0.0.1:${relay.port}`, `--class=${name}`, ...lean]
  const launch = { path, profile, serverPort: server.port, headless, log, switches }
  return { launch, running: launchBrowser(launch), doors: { server, relay } }
}
