import type {
  Answer,
  Caps,
  Clipboard,
  Dialogs,
  Display,
  GlobalKeys,
  HiddenOptions,
  HiddenPages,
  Net,
  Notices,
  Off,
  Picture,
  Platform,
  Power,
  ProfileOptions,
  Rect,
  Schemes,
  Screen,
  Secrets,
  Shell,
  Theme,
  Tray,
  TrayIcon,
  WindowOptions,
  Windows,
} from '../api'
import { Emitter } from '../emitter'
import { missing } from '../system/missing'
import { PageChannels } from '../wire/channels'
import { FakeApp } from './app'
import { FakePage } from './page'
import { FakePictures, picture } from './pictures'
import { FakeWindow } from './window'

export { FakePage } from './page'
export { picture } from './pictures'
export { FakeWindow } from './window'

/**
 * The whole desktop runtime in memory, for tests of the rest of the program. What the program does to the desktop can
 * be read from it; what the user or the system does is called on it.
 */
export class FakePlatform implements Platform {
  readonly caps: Caps
  readonly pictures = new FakePictures()
  /**
   * The pages are read through a function because `windows` is not set yet when this field is.
   */
  readonly channels = new PageChannels(() => this.windows.all().map(window => window.page))
  /**
   * Gets the whole platform and looks up `channels` and `app` only when a window is created, as
   * `app` does not exist yet here.
   */
  readonly windows = new FakeWindows(this)
  readonly app = new FakeApp(() => this.windows.all())
  readonly hidden = new FakeHiddenPages(this)
  readonly schemes = new FakeSchemes()
  readonly net = new FakeNet()
  readonly proxyForPrograms = 'http://127.0.0.1:9'
  readonly shell = new FakeShell()
  readonly dialogs = new FakeDialogs()
  readonly tray = new FakeTray()
  readonly notices = new FakeNotices()
  readonly clipboard = new FakeClipboard()
  readonly screen = new FakeScreen()
  readonly keys = new FakeKeys()
  readonly light = missing.light
  readonly power = new FakePower()
  readonly secrets = new FakeSecrets()
  readonly theme = new FakeTheme()

  constructor(caps: Partial<Caps> = {}) {
    // A test names just what differs: `{ tray: false }` leaves every other ability as listed in
    // `everything`.
    this.caps = { ...everything, ...caps }
  }

  /** A page of that kind, in a window of its own, for tests that only need somebody who asks. */
  async page(kind = 'main'): Promise<FakePage> {
    const options = { kind, address: 'app://zivel/index.html', bridge: '', title: '', background: '' }
    return (await this.windows.create(options)).page
  }
}

const everything: Caps = {
  hide: 'full',
  titleBar: 'page',
  overlays: true,
  screenPictures: true,
  globalKeys: true,
  tray: true,
  notices: true,
  secrets: true,
  keepAwake: true,
}

class FakeWindows implements Windows {
  private readonly windows: FakeWindow[] = []

  constructor(private readonly platform: FakePlatform) {}

  async create(options: WindowOptions): Promise<FakeWindow> {
    const { channels, app } = this.platform
    // The page starts with a picture of 0 by 0, so `capture` answers an empty one until a test
    // sets `picture`.
    const window = new FakeWindow(
      new FakePage(options.kind, options.address, channels, picture({ width: 0, height: 0 })),
      options,
    )
    this.windows.push(window)
    // A window raises this once in its life, so `indexOf` finds it. It must leave the list before
    // the app is told, since the app counts the windows that remain.
    window.on('closed', ({ crashed }) => {
      this.windows.splice(this.windows.indexOf(window), 1)
      // After a crash the app is not told, so losing the last window that way does not raise
      // `allWindowsClosed`.
      if (!crashed) app.windowClosed()
    })
    // Put off so that the caller gets the window first and can still listen for `ready`.
    setImmediate(() => window.emit('ready'))
    return window
  }

  all(): FakeWindow[] {
    // A copy, because destroying windows while going through the list takes them out of the
    // original.
    return [...this.windows]
  }

  focused(): FakeWindow | null {
    return this.windows.find(window => window.focused) ?? null
  }
}

class FakeHiddenPages implements HiddenPages {
  /**
   * Pages stay listed after they are destroyed, so a test can still read what was done to them.
   */
  readonly pages: FakePage[] = []
  readonly cleared: string[] = []

  constructor(private readonly platform: FakePlatform) {}

  async open(options: HiddenOptions): Promise<FakePage> {
    const page = new FakePage(
      options.kind,
      options.address ?? 'about:blank',
      this.platform.channels,
      picture(options.size),
    )
    this.pages.push(page)
    return page
  }

  profile({ name }: ProfileOptions) {
    return {
      clear: async () => {
        // Nothing is stored for a profile; clearing it leaves its name here for tests to find.
        this.cleared.push(name)
      },
    }
  }
}

class FakeSchemes implements Schemes {
  private readonly handlers = new Map<string, Parameters<Schemes['handle']>[1]>()

  handle(scheme: string, fn: Parameters<Schemes['handle']>[1]): void {
    // A second handler for the same scheme takes the place of the first.
    this.handlers.set(scheme, fn)
  }

  /** As if a page loaded the address. */
  async load(address: string): Promise<Answer> {
    const url = new URL(address)
    // `protocol` ends with a colon, which the registered names lack: `app:` is looked up as `app`.
    const handler = this.handlers.get(url.protocol.slice(0, -1))
    return handler ? handler({ url, headers: {} }) : { status: 404 }
  }

  lendFiles() {
    return { rewrite: (html: string) => html, end: () => {} }
  }
}

class FakeNet implements Net {
  route: Parameters<Net['setProxy']>[0] = { mode: 'system' }
  /** Tests may answer requests themselves; the real network serves their services on this computer. */
  fetch: Net['fetch'] = (url, o) => fetch(url, o as RequestInit)

  setProxy(route: Parameters<Net['setProxy']>[0]): void {
    // Kept for tests to read; `fetch` and `webSocket` do not follow it.
    this.route = route
  }

  async webSocket(url: string, protocols?: string[]): Promise<WebSocket> {
    // Answers at once, while the socket is still connecting, so the caller has to wait for its
    // `open` event.
    return new WebSocket(url, protocols)
  }

  addressesOf(): string[] {
    return []
  }
}

class FakeShell implements Shell {
  /** Addresses and paths that were opened, shown in their folder or thrown away. */
  readonly opened: string[] = []
  readonly shown: string[] = []
  readonly trashed: string[] = []

  async openAddress(url: string): Promise<boolean> {
    const known = /^(https?|mailto):/i.test(url)
    if (known) this.opened.push(url)
    return known
  }

  async openPath(path: string): Promise<string> {
    this.opened.push(path)
    return ''
  }

  showInFolder(path: string): void {
    this.shown.push(path)
  }

  async trash(path: string): Promise<void> {
    this.trashed.push(path)
  }

  async readShortcut(): Promise<string | null> {
    return null
  }

  async programIcon(): Promise<string | null> {
    return null
  }
}

/** Each dialog takes the next of `answers`; without one it is cancelled. */
class FakeDialogs implements Dialogs {
  readonly answers: unknown[] = []
  readonly asked: { title: string }[] = []

  openFiles: Dialogs['openFiles'] = async (_over, o) => this.next(o, [])
  openFolders: Dialogs['openFolders'] = async (_over, o) => this.next(o, [])
  save: Dialogs['save'] = async (_over, o) => this.next(o, null)
  ask: Dialogs['ask'] = async (_over, o) => this.next(o, o.cancel)

  /**
   * Records the question, then takes the oldest answer. `cancelled` is what the dialog gives when
   * the user backs out: an empty list, null, or for `ask` the number in `cancel`.
   */
  private next<T>(question: { title: string }, cancelled: T): T {
    this.asked.push(question)
    // Tests the length and not the answer, so that a null or 0 put there on purpose is handed out
    // too.
    return this.answers.length > 0 ? (this.answers.shift() as T) : cancelled
  }
}

class FakeTray implements Tray {
  /** The icon that the user sees now. Its menu is clicked by calling an item's `click`. */
  icon: Parameters<Tray['create']>[0] | null = null

  create(o: Parameters<Tray['create']>[0]): TrayIcon {
    this.icon = o
    return {
      set: changes => {
        // After `destroy` there is no icon, and a late change must not bring one back. The icon is
        // replaced and not altered, so one that a test read earlier keeps its old values.
        if (this.icon) this.icon = { ...this.icon, ...changes }
      },
      destroy: () => {
        this.icon = null
      },
    }
  }
}

class FakeNotices implements Notices {
  readonly shown: Parameters<Notices['show']>[0][] = []

  async show(o: Parameters<Notices['show']>[0]): Promise<boolean> {
    this.shown.push(o)
    return true
  }
}

class FakeClipboard implements Clipboard {
  text = ''
  picture: Picture | null = null

  async writeText(text: string): Promise<void> {
    this.text = text
  }

  async readText(): Promise<string> {
    return this.text
  }

  async writePicture(copied: Picture): Promise<void> {
    this.picture = copied
  }
}

const firstDisplay: Display = {
  id: '1',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
  scale: 1,
}

/** Tests set the displays and the pointer, and raise `changed` with `emit`. The first display is the primary one. */
class FakeScreen extends Emitter<{ changed: void }> implements Screen {
  all: Display[] = [firstDisplay]
  at = { x: 0, y: 0 }

  displays = () => this.all
  /**
   * Falls back to the built-in display, so there is a primary one even when a test empties `all`.
   */
  primary = () => this.all[0] ?? firstDisplay
  /**
   * Finds the display that contains the point; a point outside all of them gets the primary one,
   * with no distance measured.
   */
  nearest: Screen['nearest'] = point =>
    this.all.find(
      ({ bounds }) => within(bounds.x, bounds.width, point.x) && within(bounds.y, bounds.height, point.y),
    ) ?? this.primary()
  pointer = async () => this.at
  /**
   * The scale is that of the display holding the area's top left corner. At scale 2, an area of
   * 100 by 50 at 10, 20 becomes 200 by 100 at 20, 40.
   */
  toPixels = (area: Rect) => {
    const { scale } = this.nearest(area)
    return { x: area.x * scale, y: area.y * scale, width: area.width * scale, height: area.height * scale }
  }
  fromPixels: Screen['fromPixels'] = point => {
    const { scale } = this.primary()
    return { x: point.x / scale, y: point.y / scale }
  }
  /**
   * One blank picture for each display, in pixels: 1920 by 1080 at scale 1.5 gives 2880 by 1620.
   */
  capture = async () =>
    new Map(this.all.map(display => [display.id, picture(this.toPixels(display.bounds))] as [string, Picture]))
}

/**
 * The end is left out, so displays side by side share no point: with a width of 1920, x 1919 is on
 * the first and 1920 on the next.
 */
function within(start: number, length: number, value: number): boolean {
  return value >= start && value < start + length
}

class FakeKeys implements GlobalKeys {
  private readonly taken = new Set<() => void>()

  async take(_key: 'Escape', fn: () => void): Promise<() => Promise<void>> {
    this.taken.add(fn)
    return async () => void this.taken.delete(fn)
  }

  /** As if the user pressed Escape anywhere. Answers whether somebody had taken it. */
  press(): boolean {
    // A set keeps the order of adding, so the last entry is the latest taker, and it alone is
    // called.
    const fn = [...this.taken].at(-1)
    fn?.()
    return fn !== undefined
  }
}

/** Tests raise `resumed` with `emit`. */
class FakePower extends Emitter<{ resumed: void }> implements Power {
  /** Why the computer is kept awake now. */
  readonly reasons = new Set<string>()

  keepAwake(reason: string): Off {
    this.reasons.add(reason)
    return () => this.reasons.delete(reason)
  }
}

/** Turns the bytes around: enough to see that a text was sealed and by whom it was opened. */
class FakeSecrets implements Secrets {
  available = true
  unread = false

  async prepare(): Promise<boolean> {
    return this.available
  }

  seal(text: string): Uint8Array {
    // Bytes are turned around and not characters, so text beyond ASCII comes back whole.
    return new TextEncoder().encode(`sealed:${text}`).reverse()
  }

  open(bytes: Uint8Array): string {
    // `reverse` works in place; without the copy, the caller's bytes would be changed and could
    // not be opened a second time.
    const text = new TextDecoder().decode(bytes.slice().reverse())
    if (!text.startsWith('sealed:')) throw new Error('Not sealed here')
    return text.slice('sealed:'.length)
  }
}

class FakeTheme extends Emitter<{ changed: boolean }> implements Theme {
  systemDark = false
  theme: 'light' | 'dark' | 'system' = 'system'

  set(theme: 'light' | 'dark' | 'system'): void {
    this.theme = theme
    // Tells whether the outcome is dark, on every call, even if nothing changed. With `system`
    // that is `systemDark`, which tests set beforehand, as setting it raises nothing itself.
    this.emit('changed', theme === 'dark' || (theme === 'system' && this.systemDark))
  }
}
