import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Caps, Platform, StartOptions } from './api'
import { RunningApp } from './app'
import { findBrowser, type LaunchOptions, launchBrowser, openAppWindow } from './browser/launch'
import { holdTargets } from './browser/targets'
import { ByteExchange } from './byte-exchange'
import { PageChannels } from './channels'
import { facts } from './facts'
import { missing } from './missing'
import { ServedSchemes } from './schemes'
import { LocalServer } from './server'
import { BrowserWindows } from './windows'

export * from './api'
export { facts } from './facts'
export { claimSingleCopy } from './single-copy'

const caps: Caps = {
  hide: 'minimise',
  titleBar: 'system',
  overlays: false,
  opacity: false,
  screenPictures: false,
  globalKeys: false,
  tray: false,
  notices: false,
  secrets: false,
  keepAwake: false,
}

/** Starts the browser first, as it takes the longest, and sets up everything else meanwhile. */
export async function startPlatform(options: StartOptions): Promise<Platform> {
  const path = findBrowser(options.browserPath)
  if (!path) {
    throw new Error('No browser found: install Chromium, Google Chrome or Microsoft Edge, or set TAVRIN_BROWSER')
  }
  const { log, headless = false } = options
  const profile = join(options.root, 'web')
  mkdirSync(profile, { recursive: true, mode: 0o700 })
  const server = new LocalServer(log)
  const serverPort = await server.listen()
  const launch: LaunchOptions = { path, profile, serverPort, headless, log }
  const browser = launchBrowser(launch)
  const root = browser.tools.root

  const channels: PageChannels = new PageChannels(() => windows.pages())
  const schemes = new ServedSchemes(server)
  const windows = new BrowserWindows({
    browser: root,
    server,
    channels,
    exchange: new ByteExchange(server),
    pictures: missing.pictures,
    titleBar: caps.titleBar,
    log,
    open: address =>
      headless ? root.send('Target.createTarget', { url: address, newWindow: true }) : openAppWindow(launch, address),
  })
  server.onSocket(token => {
    const page = windows.pages().find(entry => entry.token === token)
    return page ? socket => page.connect(socket) : null
  })
  const app = new RunningApp({ browser, windows: () => windows.all(), close: () => server.close() })

  await holdTargets(browser.tools, target => windows.adopt(target))
  facts.engineVersion = (await root.send('Browser.getVersion')).product
  return { ...missing, caps, app, windows, channels, schemes }
}
