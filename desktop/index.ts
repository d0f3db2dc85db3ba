import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Caps, Platform, StartOptions } from './api'
import { RunningApp } from './app'
import { findBrowser, type LaunchOptions, launchBrowser, openAppWindow } from './browser/launch'
import { holdTargets } from './browser/targets'
import { ByteExchange } from './byte-exchange'
import { PageChannels } from './channels'
import { facts } from './facts'
import { plainFrames } from './frame'
import { createX11Frames } from './linux/frames'
import { connectX11 } from './linux/x11'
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

  const x11 = headless ? null : await connectX11()
  const frames = x11 ? createX11Frames(x11, profile) : plainFrames

  const channels: PageChannels = new PageChannels(() => windows.pages())
  const schemes = new ServedSchemes(server)
  const windows = new BrowserWindows({
    browser: root,
    server,
    channels,
    exchange: new ByteExchange(server),
    pictures: missing.pictures,
    titleBar: caps.titleBar,
    frames,
    headless,
    centre: size => ({ x: Math.max(0, (1600 - size.width) / 2), y: Math.max(0, (1000 - size.height) / 2) }),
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
