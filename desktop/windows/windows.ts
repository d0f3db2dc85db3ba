import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { AppWindow, WindowOptions, Windows } from '../api'
import type { Session } from '../browser/devtools'
import { guardFrames } from '../browser/frames'
import { guardPage } from '../browser/guards'
import { turnAwayPopup } from '../browser/popups'
import type { Target } from '../browser/targets'
import { BrowserPage, type PageServices } from '../browser-page'
import type { KnownScreen } from '../system/screen'
import { appOrigin, launchAddress, launchedId, toBrowser } from '../wire/addresses'
import { end, type LocalServer } from '../wire/server'
import type { Frames } from './frame'
import type { FrameReport } from './frame-report'
import type { MainBrowser } from './main-browser'
import { BrowserWindow } from './window'

export interface WindowServices extends PageServices {
  server: LocalServer
  frames: Frames
  screen: KnownScreen
  headless: boolean
  mainBrowser: MainBrowser
  windowClosed(): void
  /** An address that leads out of the program. */
  handOn(address: string): void
  handOnFile(path: string): void
  /** The user has clicked the browser's icon while it showed no window. */
  activated(): void
  quit(): void
}

/** A browser that is told to end by somebody else closes its pages first, and its own line so much later at most. */
const followsWithin = 1000

/** The program's windows. Each is opened by the browser, and tied to its page by the address that it starts at. */
export class BrowserWindows implements Windows {
  private readonly windows = new Set<BrowserWindow>()
  private readonly launches = new Map<string, { window: BrowserWindow; options: WindowOptions }>()

  private dark = false

  constructor(private readonly services: Omit<WindowServices, 'browser' | 'lastErrors'>) {
    services.server.route('app', '/@open/', async (_request, response, url) => {
      const launch = this.launches.get(launchedId(url.pathname) ?? '')
      if (!launch) return end(response, 404, 'Not found')
      await launch.window.page.prepared // else the page's scripts would run before its bridge
      response.writeHead(302, { Location: toBrowser(launch.options.address, services.key) }).end()
    })
  }

  async create(options: WindowOptions): Promise<AppWindow> {
    const { tools, lastErrors } = await this.services.mainBrowser.ready()
    const services = { ...this.services, browser: tools.root, lastErrors }
    const page = new BrowserPage(services, options)
    const window = new BrowserWindow(page, services, options)
    this.launches.set(page.id, { window, options })
    this.windows.add(window)
    const gone = Promise.race([page.ended, services.browser.ended])
    let opened = false
    void gone.then(async () => {
      const followed = services.browser.ended.then(() => true)
      const crashed = !window.closing && (await Promise.race([followed, wait(followsWithin, false)]))
      this.windows.delete(window)
      this.launches.delete(page.id)
      window.end(crashed)
      if (crashed || !opened) return
      services.windowClosed()
      // On a Mac the program goes on without a window, for as long as its icon in the Dock is there.
      void services.browser.ended.then(() => this.windows.size === 0 && services.quit())
    })
    page.line.on('@pointer', point => services.screen.setPointer(point))
    page.line.on('@open', address => services.handOn(address))
    page.line.on('@quit', () => services.quit())
    const scriptsRan = page.line.next('@scripts-ran')
    const painted = page.line.next('@painted-first')
    await services.mainBrowser.openWindow(launchAddress(page.id))
    const failed = Promise.race([page.next('gone'), gone]).then(() => true)
    if (await Promise.race([failed, scriptsRan])) {
      window.destroy()
      throw new Error('The window went before its page was there')
    }
    opened = true
    void painted.then(() => setImmediate(() => window.markReady())) // not before the caller can listen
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

  setDark(dark: boolean): void {
    this.dark = dark
    for (const page of this.pages()) page.setDark(dark)
  }

  /** Takes over a target that the browser holds back: the page of one of our windows, or one that nobody here wants. */
  async adopt({ session, info }: Target): Promise<void> {
    if (info.type !== 'page') return
    const { headless, handOn, quit, fileDialogs, screen } = this.services
    const launch = this.launches.get(launchedId(info.url) ?? '')
    if (!launch) return this.turnAway(session, info)
    const { window, options } = launch
    const { page } = window
    const hearFrame = (report: FrameReport, frame: Session) => {
      if ('open' in report) handOn(report.open)
      else if ('quit' in report) quit()
      else page.askForMenu(report.menu, frame)
    }
    // All at once, as the user waits for the window. The browser keeps the order.
    const attached = page.attach(session, info)
    page.setBackground(options.background)
    page.setDark(this.dark)
    const guarded = guardPage(session, {
      mainFrame: info.targetId,
      stays: address => address.startsWith(`${appOrigin}/`) || address.startsWith('blob:') || address === 'about:blank',
      handOn,
      mayClose: () => window.mayClose(),
      unattended: headless,
    })
    const choose = headless ? undefined : fileDialogs?.(window)
    // Without a display the browser makes one up, and an older one can't tell.
    const asked = headless ? undefined : screen.openedPage(session).catch(() => {})
    await Promise.all([attached, guarded, guardFrames(session, hearFrame, choose), asked])
  }

  /**
   * A page of ours wants to open it, or the system: on a Mac it hands files and addresses to the browser that is running,
   * and the icon in the Dock is the browser's, which opens an empty tab when it has no window.
   */
  private async turnAway(session: Session, { url, openerId }: Target['info']): Promise<void> {
    const { handOn, handOnFile, activated } = this.services
    const isEmpty = /^\w+:\/\/newtab\//.test(url)
    if (openerId || !(isEmpty || url.startsWith('file:'))) return turnAwayPopup(session, handOn)
    session.tell('Page.close')
    if (isEmpty) activated()
    else handOnFile(fileURLToPath(url))
  }
}
