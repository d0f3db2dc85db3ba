import type { HiddenPages, Off, Page, ProfileOptions, Size } from '../../../desktop'
import type { BrowserTabState } from '../../../shared/browser'
import { log } from '../../shell'
import dots from '../in-page/dots?bundle'
import { BrowserTab } from './tab'

/** Where a tab is shown. */
interface Placement {
  convId: string
  viewer: Page
  /** In the viewer's own pixels. */
  size: Size
}

/** What the window is told. */
interface TabNews {
  changed(state: BrowserTabState): void
  reveal(convId: string): void
}

/** All tabs share it, and it outlives the program: whoever has signed in stays so. */
const profile: ProfileOptions = {
  name: 'tavrin-browser',
  keep: true,
  proxy: 'system',
  allow: ['clipboard-sanitized-write', 'pointerLock'],
}

/** No picture tells the model, nor whoever gets the chat's files, what only the page may know. */
const showDots = (on: boolean) => `(() => { ${dots}\nreturn layer.showDots(${on}) })()`
const forPictures = { before: showDots(true), after: showDots(false) }

/** Pages are laid out for this size, and drawn smaller where the panel is narrower. */
const baseSize = { width: 1000, height: 760 }
const leastZoom = 0.7
const leastSide = 20

/** Each page takes some 25 MB at least, and may keep a core busy. */
const mostTabs = 6

/** So long a page goes on that nobody needs: it may keep a place in a queue. */
const pausesAfter = 5 * 60_000

/** The tabs of the built-in browser: at most one for each conversation, and one of them in view. */
export class BrowserTabs {
  /** The one that was used last is the last. */
  private readonly tabs = new Map<string, BrowserTab>()
  /** Of tabs that were closed to make room: they come back with the page that they had. */
  private readonly resting = new Map<string, BrowserTabState>()
  /** Conversations whose turns work in their tab. */
  private readonly busy = new Set<string>()
  private readonly opening = new Map<string, Promise<BrowserTab>>()
  private readonly pauseTimers = new WeakMap<BrowserTab, NodeJS.Timeout>()
  private placement: Placement | null = null
  private shown: { tab: BrowserTab; viewer: Page; off: Off } | null = null

  constructor(
    private readonly hidden: HiddenPages,
    private readonly news: TabNews,
  ) {}

  find(convId: string): BrowserTab | undefined {
    return this.tabs.get(convId)
  }

  /** What there is to see of the conversation's tab, even while it rests. */
  stateOf(convId: string): BrowserTabState | undefined {
    return this.tabs.get(convId)?.state ?? this.resting.get(convId)
  }

  /** A turn works in the tab, and needs it until the conversation is quiet. */
  startWork(convId: string): void {
    this.busy.add(convId)
  }

  endWork(convId: string): void {
    const tab = this.tabs.get(convId)
    if (this.busy.delete(convId) && tab) this.pauseLater(tab)
    tab?.endWork()
    this.makeRoom()
  }

  /** The conversation's tab; a new one when it has none. */
  async open(convId: string): Promise<BrowserTab> {
    const tab = this.tabs.get(convId)
    if (tab) {
      this.tabs.delete(convId)
      this.tabs.set(convId, tab)
      tab.page.resume()
      this.pauseLater(tab)
    }
    const known = tab ?? this.opening.get(convId)
    if (known) return known
    const opened = this.create(convId).finally(() => this.opening.delete(convId))
    this.opening.set(convId, opened)
    return opened
  }

  /** Asks the window to open its panel. */
  reveal(convId: string): void {
    this.news.reveal(convId)
  }

  /** Null hides all. A hidden tab keeps its size, so that nothing moves under the model's hands. */
  async place(wanted: Placement | null): Promise<void> {
    const placement = wanted && wanted.size.width > leastSide && wanted.size.height > leastSide ? wanted : null
    this.placement = placement
    if (!placement) return this.hide()
    const tab = await this.open(placement.convId)
    if (this.placement === placement) this.show(tab, placement)
  }

  /** The conversation is gone: nobody could reach its page any more, nor stop what it plays. */
  async closeOf(convId: string): Promise<void> {
    await Promise.allSettled([this.opening.get(convId)])
    this.resting.delete(convId)
    const tab = this.tabs.get(convId)
    if (tab) this.close(tab)
  }

  async closeAll(): Promise<void> {
    await this.place(null)
    await Promise.allSettled(this.opening.values())
    for (const tab of this.tabs.values()) this.close(tab)
    this.resting.clear()
  }

  /** Forgets sign-ins, cookies and the cache. */
  async clearData(): Promise<void> {
    await this.closeAll()
    await this.hidden.profile(profile).clear()
  }

  private async create(convId: string): Promise<BrowserTab> {
    const page = await this.hidden.open({ kind: 'tab', profile, size: baseSize, popups: 'sameTab', forPictures })
    const tab = new BrowserTab(convId, page, this.news.changed)
    page.on('gone', ({ reason }) => {
      log('browser: page gone', convId, reason)
      this.close(tab)
    })
    this.tabs.set(convId, tab)
    this.pauseLater(tab)
    const before = this.resting.get(convId)
    this.resting.delete(convId)
    this.makeRoom()
    if (before?.url) await tab.load(before.url).catch(() => {}) // the page says what is wrong
    this.news.changed(tab.state)
    return tab
  }

  /** Closes those that nobody has used for longest, nor needs now. What the user has written goes last: it doesn't come back. */
  private makeRoom(): void {
    const idle = [...this.tabs.values()]
      .filter(tab => !this.isNeeded(tab))
      .sort((one, other) => Number(one.holdsWork) - Number(other.holdsWork))
    for (const tab of idle.slice(0, Math.max(0, this.tabs.size - mostTabs))) {
      const rest = { ...tab.state, pageId: '', loading: false, canBack: false, canForward: false }
      this.close(tab)
      this.resting.set(tab.convId, rest)
      this.news.changed(rest)
    }
  }

  private isNeeded({ convId, held }: BrowserTab): boolean {
    return held || this.busy.has(convId) || this.placement?.convId === convId || this.opening.has(convId)
  }

  /** After its last use. */
  private pauseLater(tab: BrowserTab): void {
    clearTimeout(this.pauseTimers.get(tab))
    const pause = () => this.isNeeded(tab) || tab.page.pause()
    this.pauseTimers.set(tab, setTimeout(pause, pausesAfter).unref())
  }

  private close(tab: BrowserTab): void {
    if (this.shown?.tab === tab) this.hide()
    clearTimeout(this.pauseTimers.get(tab))
    if (this.tabs.get(tab.convId) === tab) this.tabs.delete(tab.convId)
    tab.close()
  }

  private show(tab: BrowserTab, { viewer, size }: Placement): void {
    const width = Math.round(size.width * viewer.zoomFactor)
    const height = Math.round(size.height * viewer.zoomFactor)
    tab.page.resize({ width, height }, Math.min(1, Math.max(leastZoom, width / baseSize.width)))
    if (this.shown?.tab === tab && this.shown.viewer === viewer) return
    this.hide()
    tab.page.showIn(viewer)
    tab.questions.watched = true
    // A viewer that is loaded anew no longer knows that it has asked for the picture.
    this.shown = { tab, viewer, off: viewer.on('loadStarted', () => void this.place(null)) }
  }

  private hide(): void {
    if (!this.shown) return
    const { tab, off } = this.shown
    off()
    tab.page.showIn(null)
    tab.questions.watched = false
    this.pauseLater(tab)
    this.shown = null
  }
}
