import { launchAddress, launchedId, toBrowser } from './addresses'
import type { AppWindow, Pictures, Point, Size, WindowOptions, Windows } from './api'
import type { Session } from './browser/devtools'
import type { Target } from './browser/targets'
import type { ByteExchange } from './byte-exchange'
import type { PageChannels } from './channels'
import type { Frames } from './frame'
import { BrowserPage } from './page'
import { end, type LocalServer } from './server'
import { BrowserWindow } from './window'

interface WindowServices {
  browser: Session
  frames: Frames
  headless: boolean
  centre(size: Size): Point
  server: LocalServer
  channels: PageChannels
  exchange: ByteExchange
  pictures: Pictures
  titleBar: 'page' | 'system'
  /** Makes the browser open a window at this address. */
  open(address: string): Promise<unknown>
  log(...parts: unknown[]): void
}

/** The program's windows: each one is opened by the browser, and tied to its page by the address it starts at. */
export class BrowserWindows implements Windows {
  private readonly windows = new Set<BrowserWindow>()
  private readonly launches = new Map<string, { page: BrowserPage; address: string }>()

  constructor(private readonly services: WindowServices) {
    services.server.route('app', '/@open/', async (_request, response, url) => {
      const launch = this.launches.get(launchedId(url.pathname) ?? '')
      if (!launch) return end(response, 404, 'Not found')
      await launch.page.prepared // else the page's scripts would run before its bridge
      response.writeHead(302, { Location: toBrowser(launch.address, services.server.key) }).end()
    })
  }

  async create(options: WindowOptions): Promise<AppWindow> {
    const { services } = this
    const page = new BrowserPage({ ...services, ...options, key: services.server.key })
    const window = new BrowserWindow(page, services, options)
    this.launches.set(page.id, { page, address: options.address })
    this.windows.add(window)
    void page.ended.then(() => {
      this.windows.delete(window)
      this.launches.delete(page.id)
      window.end()
    })
    const scriptsRan = page.port.next('scriptsRan')
    const painted = page.port.next('paintedFirst')
    await services.open(launchAddress(page.id))
    await Promise.race([scriptsRan, page.ended, services.browser.ended])
    if (window.destroyed) throw new Error('The window closed before its page was there')
    void painted.then(() => setImmediate(() => window.settle())) // not before the caller can listen
    return window
  }

  all(): AppWindow[] {
    return [...this.windows]
  }

  focused(): AppWindow | null {
    return this.all().find(window => window.focused) ?? null
  }

  pages(): BrowserPage[] {
    return [...this.windows].map(window => window.page)
  }

  /** Takes over a target that the browser holds back, when it is the page of one of our windows. */
  async adopt({ session, info }: Target): Promise<boolean> {
    const launch = this.launches.get(launchedId(info.url) ?? '')
    await launch?.page.attach(session, info)
    return launch !== undefined
  }
}
