import { join } from 'node:path'
import type { Caps, Platform, StartOptions } from './api'
import { RunningApp } from './app'
import { darwin } from './darwin'
import { type StartedBrowser, startBrowser } from './early'
import { BrowserHiddenPages } from './hidden/hidden'
import { linux } from './linux'
import { startRelay } from './net/relay'
import { Routes } from './net/routes'
import { plainDisplay } from './system/display'
import { facts } from './system/facts'
import { fileFieldDialogs, oneAtATime } from './system/file-dialogs'
import { missing } from './system/missing'
import { pictures } from './system/pictures'
import { type DesktopCaps, startServices } from './system/services'
import { win32 } from './win32'
import { MainBrowser } from './windows/main-browser'
import { BrowserWindows } from './windows/windows'
import { fromBrowser } from './wire/addresses'
import { ByteExchange } from './wire/byte-exchange'
import { PageChannels } from './wire/channels'
import { ServedSchemes } from './wire/schemes'
import { LocalServer } from './wire/server'

export * from './api'
export type * from './hands/protocol'
export { trust } from './net/trust'
export { facts } from './system/facts'
export { MissingProgram } from './system/missing-program'
export { claimSingleCopy } from './system/single-copy'
export { startOrTell } from './system/start-or-tell'

const system = { linux, darwin, win32 }[facts.platform]
/** The same dialogs as the platform's, for a program that could not start the platform. */
export const dialogs = oneAtATime(system.dialogs)
/** Pixels per unit of a Mac's sharp displays. The others have one, and a window may go from one to the other. */
const retina = 2
/** Hosts that the browser calls on its own account. */
const browserServices = ['clients2.google.com', 'update.googleapis.com', 'accounts.google.com']

export const commandLineOf = (id: number) => system.commandLineOf(id)

/** Whose valid signature a program bears. Empty where there is none, or where the system knows of none. */
export const signerOf = async (path: string): Promise<string> => (await system.signerOf?.(path)) ?? ''

/** Has a process end with all that it starts, also when this one is killed. Null where the system does not do that for us. */
export const holdProcess = (id: number) => system.holdProcess?.(id) ?? null

/**
 * For what a program writes. On Linux, Node's own are sockets, which no program can open as /dev/stdout. Null where those
 * have to do.
 */
export const openPipe = () => system.openPipe?.() ?? null

/** Sets everything up while the browser starts. `early` is a browser that was started before this code was read. */
export async function startPlatform(options: StartOptions, early?: StartedBrowser): Promise<Platform> {
  const { launch, running, doors } = early ?? (await startBrowser(options))
  const { path, profile, serverPort, headless, log } = launch
  const { isOwnPeer } = system
  const routes = new Routes(system.readProxy)
  const server = new LocalServer(doors.server, isOwnPeer, log)
  const ownPorts = new Set([serverPort])
  const relay = await startRelay({ door: doors.relay, routes, ownPorts, refused: browserServices, isOwnPeer })
  const browser: MainBrowser = new MainBrowser(running, launch, target => appWindows.adopt(target))
  const starting = startServices(system, routes, { ...options, browser: path }, () => appWindows.pages())
  const own = headless ? null : await system.openDisplay(profile, pictures)
  const display = own ?? plainDisplay()

  const caps: Omit<Caps, keyof DesktopCaps> = {
    hide: own ? 'full' : 'minimise',
    titleBar: display.titleBar,
    overlays: own !== null,
    screenPictures: display.seesAll,
    globalKeys: display.seesAll,
  }
  const channels: PageChannels = new PageChannels(() => appWindows.pages())
  const schemes = new ServedSchemes(server)
  const fileDialogs = system.hasDialogs?.() === false ? null : fileFieldDialogs(dialogs, options.name)
  const pageServices = { key: server.key, channels, exchange: new ByteExchange(server), pictures, fileDialogs, log }
  const appWindows = new BrowserWindows({
    ...pageServices,
    ...display,
    mainBrowser: browser,
    server,
    headless,
    handOn: address => {
      // Addresses of ours mean nothing elsewhere, and some hold the key.
      const foreign = fromBrowser(address, server.key) === address
      if (foreign) void starting.then(({ shell }) => shell.openAddress(address))
    },
    handOnFile: path => void starting.then(({ shell }) => shell.openPath(path)),
    windowClosed: () => app.windowClosed(),
    activated: () => app.emit('activated'),
    quit: () => app.quit(),
  })
  server.onSocket(token => {
    const page = [...appWindows.pages(), ...hidden.pages()].find(entry => entry.token === token)
    return page ? socket => page.line.connect(socket) : null
  })
  const app: RunningApp = new RunningApp({
    browser: () => browser.current,
    windows: () => appWindows.all(),
    log,
    close: () => {
      server.close()
      relay.close()
    },
  })

  // Not waited for: the program puts itself together meanwhile. The first window tells of a browser that did not start.
  const askVersion = () => browser.ready().then(({ tools }) => tools.root.send('Browser.getVersion'))
  const version = askVersion()
  version.then(
    ({ product }) => {
      facts.engineVersion = product
    },
    () => {},
  )
  const hidden = new BrowserHiddenPages({
    ...pageServices,
    launch: { path, profile: join(options.root, 'web2'), serverPort, log },
    userAgent: async () => (await version.catch(askVersion)).userAgent.replace('Headless', ''),
    scale: () => (facts.platform === 'darwin' ? retina : display.screen.primary().scale),
    startRelay: () => startRelay({ routes, ownPorts, isOwnPeer }),
  })
  app.on('quitting', ({ wait }) => wait(hidden.close()))
  system.onSessionEnd?.(() => app.endWithSystem())
  const services = await starting
  for (const pages of [appWindows, hidden]) {
    pages.setDark(services.theme.dark)
    services.theme.on('changed', dark => pages.setDark(dark))
  }
  return {
    ...missing,
    ...services,
    caps: { ...caps, ...services.caps },
    app,
    proxyForPrograms: `http://127.0.0.1:${relay.port}`,
    dialogs,
    windows: appWindows,
    hidden,
    channels,
    schemes,
    screen: display.screen,
    keys: display.keys,
    light: display.light ?? missing.light,
  }
}
