import { type AppWindow, facts, type Platform, type Rect } from '../../../desktop'
import { applicationNews } from '../../../shared/channels/application'
import { within } from '../../../shared/pacing/within'
import type { Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { SettingsStore } from '../data/settings/settings-store'
import { log } from '../log'
import type { MediaSources } from '../media/media-source'
import { tellPage } from '../pages/requests'
import { tellUser } from '../pages/tell-user'
import { Signal } from '../signal'
import type { Work } from '../work'
import { firstTime, type Notifier } from './notices'
import { pageMenu } from './page-menu'
import type { Quitting } from './quitting'
import { savePage } from './save-page'
import type { Tray } from './tray'
import {
  centred,
  handoffFrom,
  readWindowState,
  smallestWindow,
  type WindowState,
  windowBounds,
  writeWindowState,
} from './window-state'

export interface MainWindowServices {
  platform: Platform
  dataDir: string
  settings: SettingsStore
  work: Work
  quitting: Quitting
  tray: Tray
  notices: Notifier
  media: MediaSources
  /** Script text that gives the page its bridge. */
  bridge: string
}

/** Names the conversation that the window begins with. */
const openArgument = '--tavrin-open='

/** The one window that the user works in: where it opens, what closing it means, and how it comes back from a crash. */
export class MainWindow {
  /** Null while it is closed. */
  current: AppWindow | null = null
  readonly closed = new Signal<[]>()
  private tellOpened = () => {}
  /** Resolves with the first time. */
  readonly opened = new Promise<void>(resolve => {
    this.tellOpened = resolve
  })
  private opening: Promise<void> | null = null
  private readonly pageCrashes = new Crashes()
  private readonly browserCrashes = new Crashes()
  /** It was started hidden and had been left maximised. */
  private maximiseLater = false

  constructor(private readonly services: MainWindowServices) {
    services.platform.app.on('quitAsked', () => {
      if (this.current) void this.saveLastState(this.current)
    })
  }

  /** Resolves when the window is on the screen, or waits in the tray. `args` are those that the program started with. */
  open(args: string[] = []): Promise<void> {
    // A second start may ask for the window while it is still being made.
    this.opening ??= this.create(args)
      .then(this.tellOpened)
      .finally(() => {
        this.opening = null
      })
    return this.opening
  }

  /** Brings it back from wherever it is, and opens a conversation in it. */
  show(convId?: string): void {
    const window = this.current
    if (!window) return
    if (window.visible) window.focus()
    else window.show({ maximise: this.maximiseLater })
    this.maximiseLater = false
    if (convId) tellPage(window.page, applicationNews.onOpenConv, convId)
  }

  private async create(args: string[]): Promise<void> {
    const { platform, settings, dataDir, bridge, tray } = this.services
    const state = readWindowState(dataDir)
    const dark = isDark(settings.current.theme, platform)
    const displays = platform.screen.displays()
    const { bounds, handoff } = this.placeFor(state, args)
    const chat = args.find(arg => arg.startsWith(openArgument))?.slice(openArgument.length)
    const query = [dark && 'dark=1', handoff && `handoff=${handoff}`, chat && `chat=${encodeURIComponent(chat)}`]
      .filter(Boolean)
      .join('&')
    const window = await platform.windows.create({
      kind: 'main',
      address: `app://zivel/index.html${query && `?${query}`}`,
      bridge,
      title: 'Tavrin',
      background: dark ? '#262624' : '#FAF9F5',
      bounds,
      minSize: smallestWindow,
    })
    log('window: page loaded')
    // On a Mac, only an open window tells of the displays.
    if (platform.screen.displays() !== displays) {
      const found = this.placeFor(state, args).bounds
      window.setBounds({ ...centred(found, platform.screen.primary()), ...found })
    }
    this.current = window
    this.watch(window)
    log(`show window: ${await readyToShow(window)}`)
    if (window.visible || window.destroyed) return // a second start was faster, or a crash
    if (args.includes('--tavrin-hidden') && platform.caps.tray) {
      this.maximiseLater = state.maximized === true
      tray.hide(window)
    } else window.show({ maximise: state.maximized })
  }

  private placeFor(state: WindowState, args: string[]): { bounds: Partial<Rect>; handoff: string | null } {
    const { screen } = this.services.platform
    const bounds = windowBounds(state, screen.displays(), screen.primary())
    if (facts.platform !== 'win32' || !args.some(arg => arg.startsWith('--from-setup=')))
      return { bounds, handoff: null }
    const known = bounds.x === undefined ? centred(bounds, screen.primary()) : bounds
    return { bounds: known, handoff: handoffFrom(args, known, screen) }
  }

  private watch(window: AppWindow): void {
    let saving: NodeJS.Timeout | undefined
    const saveSoon = () => {
      clearTimeout(saving)
      saving = setTimeout(() => this.saveState(window), 500)
    }
    window.on('resize', saveSoon)
    window.on('move', saveSoon)
    window.on('shown', () => this.services.tray.windowShown())
    window.on('close', event => {
      event.preventDefault()
      void this.saveLastState(window)
      if (!this.staysOpen(window)) void savePage(window.page).then(() => window.destroy())
    })
    window.on('closed', ({ crashed }) => {
      clearTimeout(saving)
      if (this.current === window) this.current = null
      log('window:', crashed ? 'gone with its browser' : 'closed')
      if (!crashed) return this.closed.emit()
      this.saveState(window)
      void this.comeBack(this.services.tray.hiddenSince !== null)
    })
    this.watchPage(window)
  }

  /** What closing the window does instead of closing it, if anything. */
  private staysOpen(window: AppWindow): boolean {
    const { quitting, tray, notices, work, settings } = this.services
    if (quitting.begun) return false
    if (facts.platform === 'darwin') {
      // The program goes on without a window there. But only the page can store answers, and begin scheduled tasks.
      const planned = work.count('scheduled') + work.count('wakeUps') > 0
      const stays = work.count('running') > 0 || (planned && settings.current.background?.tray !== false)
      if (stays) void window.locate().then(() => window.hide()) // a hidden one can't tell where it belongs
      return stays
    }
    if (tray.staysOnClose) {
      tray.hide(window)
      notices.tellOfTray()
      return true
    }
    if (work.count('running') === 0 && !this.tellsOfPlans()) return false
    void quitting.ask()
    return true
  }

  /** Without a tray the end of the window is the end of what is planned, too. Who has read that once knows it. */
  private tellsOfPlans(): boolean {
    const { work, platform, dataDir } = this.services
    const planned = work.count('scheduled') + work.count('wakeUps')
    return planned > 0 && !platform.caps.tray && firstTime(dataDir, 'plans-told')
  }

  private watchPage(window: AppWindow): void {
    const { page } = window
    const { platform, media } = this.services
    page.on('loadFailed', failure => log('page: not loaded', failure))
    page.on('unresponsive', () => log('page: unresponsive'))
    page.on('bridgeFailed', error => log('page: bridge failed', error))
    page.on('console', ({ level, text, source, line }) => {
      if (level !== 'info') log(`[renderer ${level}] ${text} (${source}:${line})`)
    })
    page.on('contextMenu', place => {
      const items = pageMenu(page, place, { platform, media })
      if (items.length > 0) page.popupMenu(items, place)
    })
    page.on('gone', ({ reason }) => {
      log('page: gone', reason)
      if (reason === 'clean' || !this.pageCrashes.forgives()) return
      setTimeout(() => {
        if (!window.destroyed) page.reload().catch(error => log('page: not reloaded', error))
      }, 300)
    })
  }

  /** Answers that run go on meanwhile, and the new page finds them. `hidden`: the window was in the tray. */
  private async comeBack(hidden: boolean): Promise<void> {
    const { quitting, platform } = this.services
    await this.opening?.catch(() => {}) // the window may have gone before it was shown
    while (!quitting.begun && this.browserCrashes.forgives()) {
      try {
        return await this.open(hidden ? ['--tavrin-hidden'] : [])
      } catch (error) {
        log('window: not opened again', error)
      }
    }
    if (quitting.begun) return
    await tellUser(
      { platform, mainWindow: () => null },
      translate('Tavrin 的窗口一再崩溃，只好退出'),
      translate('显示窗口的浏览器在一分钟内崩溃了四次。还没写完的回答，下次打开 Tavrin 时可以接着做。'),
    )
    quitting.fail()
  }

  /** On a Mac, nothing has told where it was moved to. */
  private async saveLastState(window: AppWindow): Promise<void> {
    this.saveState(window)
    await window.locate()
    this.saveState(window)
  }

  private saveState(window: AppWindow): void {
    const maximized = window.maximised || this.maximiseLater
    writeWindowState(this.services.dataDir, { ...window.normalBounds, maximized })
  }
}

function isDark(theme: Settings['theme'], { theme: system }: Pick<Platform, 'theme'>): boolean {
  return theme === 'dark' || (theme === 'system' && system.systemDark)
}

/** Resolves with the second frame of the page's content. Its first paint alone is an empty sheet. */
const contentDrawn = `new Promise(resolve => {
  const look = () => {
    if (document.getElementById('root')?.hasChildNodes()) requestAnimationFrame(() => requestAnimationFrame(() => resolve()))
    else requestAnimationFrame(look)
  }
  look()
})`

/** An empty window is worse than a late one, but one that never shows is worst. Answers what was waited for. */
async function readyToShow({ page }: AppWindow): Promise<string> {
  const drawn = page.run(contentDrawn).then(
    () => 'drawn',
    () => 'page failed',
  )
  return within(3000, drawn, () => 'waited long enough')
}

const forgiven = 3

/** What goes on crashing is given up: within a minute it is brought back three times. */
class Crashes {
  private times: number[] = []

  /** Counts one more. */
  forgives(now = Date.now()): boolean {
    this.times = [...this.times.filter(time => time >= now - 60_000), now]
    return this.times.length <= forgiven
  }
}
