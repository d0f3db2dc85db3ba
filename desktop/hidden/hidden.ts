import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { HiddenOptions, HiddenPages, Profile, ProfileOptions } from '../api'
import { closeBrowser, type LaunchOptions, launchBrowser, type RunningBrowser } from '../browser/launch'
import { turnAwayPopup } from '../browser/popups'
import { holdTargets, type Target } from '../browser/targets'
import type { PageServices } from '../browser-page'
import type { Relay } from '../net/relay'
import { BrowserHiddenPage } from './hidden-page'
import { Profiles } from './profiles'

interface HiddenServices extends Omit<PageServices, 'browser' | 'lastErrors' | 'titleBar' | 'failureOf'> {
  launch: Omit<LaunchOptions, 'headless' | 'switches'>
  /** Foreign pages see an ordinary browser. */
  userAgent(): Promise<string>
  /** The most pixels per unit that a screen may have on which live pictures are shown. */
  scale(): number
  /** The way for pages that follow the program's own proxy setting. */
  startRelay(): Promise<Relay>
}
interface Run {
  browser: RunningBrowser
  profiles: Profiles
  services: PageServices
}

interface Manner {
  /** How long it stays without pages. Starting it takes half a second; without pages it still takes 170 MB. */
  idleFor: number
  switches: string[]
  /** Its folder goes with it. */
  keepsNothing?: boolean
}

const usual: Manner = { idleFor: 5 * 60_000, switches: [] }
const likeCamera: Manner = { idleFor: 0, switches: ['--disable-frame-rate-limit'], keepsNothing: true }

/** What tells which pages were open. Nobody can see it or clear it, and it would outlive the chats that opened them. */
const visited = ['Default/History', 'Default/Sessions']

/**
 * Pages that nobody sees. A browser of their own draws them, as the hidden tabs of a visible one get no frames. It
 * starts with the first page.
 */
export class BrowserHiddenPages implements HiddenPages {
  private readonly known = new Set<BrowserHiddenPage>()
  private run: Promise<Run> | null = null
  /** The browser before is on its way out. Until it has gone, its profile is locked. */
  private leaving: Promise<unknown> | null = null
  private idle: NodeJS.Timeout | undefined
  private dark = false
  private readonly cameras = new Map<number, BrowserHiddenPages>()

  constructor(
    private readonly services: HiddenServices,
    private readonly manner = usual,
  ) {}

  async open({ camera, ...options }: HiddenOptions): Promise<BrowserHiddenPage> {
    if (camera !== undefined) return this.camera(camera).open(options)
    clearTimeout(this.idle)
    const { browser, profiles, services } = await this.start()
    const page = new BrowserHiddenPage(services, options)
    this.known.add(page)
    void page.ended.then(() => this.forget(page))
    const gone = Promise.race([page.next('gone'), page.ended, browser.tools.root.ended]).then(() => true)
    try {
      const browserContextId = await profiles.use(options.profile)
      // Only pages with a window of their own get frames, and only if its bars leave room. The page keeps its own size.
      const size = { width: options.size.width, height: Math.max(options.size.height, 240) }
      const target = { url: page.firstAddress, newWindow: true, browserContextId, ...size }
      await browser.tools.root.send('Target.createTarget', target)
      if (await Promise.race([gone, page.prepared])) throw new Error('The page went before it was there')
    } catch (error) {
      page.destroy()
      throw error
    }
    page.setDark(this.dark)
    if (options.address) page.load(options.address).catch(() => {}) // told as "loadFailed"
    return page
  }

  profile(options: ProfileOptions): Profile {
    return { clear: () => this.clear(options) }
  }

  setDark(dark: boolean): void {
    this.dark = dark
    for (const pages of [...this.known, ...this.cameras.values()]) pages.setDark(dark)
  }

  pages(): BrowserHiddenPage[] {
    return [...this.known]
  }

  /** Asked to close, the browser writes what pages have stored. */
  async close(): Promise<void> {
    await Promise.all([this.closeOwn(), ...[...this.cameras.values()].map(camera => camera.close())])
  }

  private async closeOwn(): Promise<void> {
    const run = await this.run?.catch(() => null)
    if (!run) return
    this.leaving = closeBrowser(run.browser)
    await this.leaving
  }

  private camera(number: number): BrowserHiddenPages {
    const { launch } = this.services
    const known = this.cameras.get(number)
    if (known) return known
    const services = { ...this.services, launch: { ...launch, profile: `${launch.profile}-${number}` } }
    const pages = new BrowserHiddenPages(services, likeCamera)
    pages.setDark(this.dark)
    this.cameras.set(number, pages)
    return pages
  }

  private async start(): Promise<Run> {
    await this.leaving
    this.run ??= this.launch().catch(error => {
      this.run = null // the next page tries again
      throw error
    })
    return this.run
  }

  private async launch(): Promise<Run> {
    const { launch, userAgent, scale, startRelay, ...pageServices } = this.services
    const relay = await startRelay()
    const switches = [
      '--mute-audio',
      '--disable-blink-features=AutomationControlled',
      `--user-agent=${await userAgent()}`,
      `--force-device-scale-factor=${scale()}`,
      '--disable-shared-workers', // several pages have one: nobody could tell whose answers it gets
      ...this.manner.switches,
    ]
    const browser = launchBrowser({ ...launch, headless: true, switches })
    const left = this.manner.keepsNothing ? [''] : visited
    browser.exited = browser.exited.finally(() =>
      Promise.all(left.map(name => removeFolder(join(launch.profile, name)))),
    )
    const { root } = browser.tools
    void root.ended.then(() => {
      relay.close()
      this.run = null
      this.leaving = browser.exited
    })
    root.on('Browser.downloadWillBegin', ({ frameId, url, suggestedFilename }) => {
      const page = this.pages().find(entry => entry.holds(frameId))
      page?.emit('downloadRefused', { name: suggestedFilename, address: url })
    })
    await holdTargets(browser.tools.root, target => this.adopt(target))
    return {
      browser,
      profiles: new Profiles(root, `http://127.0.0.1:${relay.port}`),
      services: {
        ...pageServices,
        browser: root,
        lastErrors: browser.lastErrors,
        titleBar: 'system',
        failureOf: relay.failureOf,
      },
    }
  }

  /** Takes over a target that the browser holds back: a page we asked for, or one that a page wants to open. */
  private async adopt({ session, info }: Target): Promise<void> {
    if (info.type !== 'page') return
    const page = this.pages().find(entry => entry.firstAddress === info.url)
    if (page) return page.attach(session, info)
    const opener = this.pages().find(entry => entry.targetId === info.openerId)
    await turnAwayPopup(session, address => opener?.popup(address))
  }

  private forget(page: BrowserHiddenPage): void {
    this.known.delete(page)
    clearTimeout(this.idle)
    if (this.known.size === 0) this.idle = setTimeout(() => void this.close(), this.manner.idleFor).unref()
  }

  private async clear(profile: ProfileOptions): Promise<void> {
    if (!profile.keep) return (await this.run)?.profiles.drop(profile.name)
    const page = await this.open({ kind: 'none', profile, size: { width: 100, height: 100 } })
    await page.clearStorage()
    page.destroy()
  }
}

/** On Windows, files stay locked for a moment after their program has ended. */
function removeFolder(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 }).catch(() => {})
}
