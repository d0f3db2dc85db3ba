import { randomBytes } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { AppWindow, MenuItem, MenuPlace, Page, PageEvents, Picture, Pictures, Point } from './api'
import type { Session } from './browser/devtools'
import type { ChooseFiles } from './browser/file-chooser'
import { Emitter } from './emitter'
import portScript from './in-page/port?bundle'
import { appOrigin, fromBrowser, toBrowser } from './wire/addresses'
import type { ByteExchange } from './wire/byte-exchange'
import type { PageChannels } from './wire/channels'
import { PageLine } from './wire/page-line'
import type { PortSettings } from './wire/port-settings'

export interface PageServices {
  /** The browser that draws the page. */
  browser: Session
  /** Path of this run, under which lies what belongs to the user. */
  key: string
  titleBar: 'page' | 'system'
  channels: PageChannels
  exchange: ByteExchange
  pictures: Pictures
  /** What file fields open over a window. Null where the desktop has no dialogs. */
  fileDialogs: ((over: AppWindow | null) => ChooseFiles) | null
  /** The last lines that the browser complained in. */
  lastErrors(): string
  /** Why a host could not be reached, when the browser only knows that its proxy did not get there. */
  failureOf?(host: string): string | undefined
  log(...parts: unknown[]): void
}
interface PageOptions {
  kind: string
  title?: string
  /** Script text for a page of ours; foreign pages have none, and no line to the program. */
  bridge?: string
  /** Overlays have no title bar at all. */
  overlay?: object
}

const editCommands = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'SelectAll',
}
/** A page that hangs is never drawn. */
const captureWithin = 20_000
const consoleLevels: Record<string, 'warning' | 'error'> = { warning: 'warning', error: 'error', assert: 'error' }

/** A page that the browser draws, driven through its DevTools session. */
export class BrowserPage extends Emitter<PageEvents> implements Page {
  readonly id = randomBytes(8).toString('hex')
  readonly kind: string
  /** Proves to the server that a socket comes from this page. */
  readonly token = randomBytes(16).toString('hex')
  readonly line: PageLine
  /** By this address a hidden page is found among the browser's targets. It is no place that the page has been to. */
  readonly firstAddress = `about:blank#${this.id}`
  window: AppWindow | null = null
  destroyed = false
  address = ''
  title = ''
  loading = false
  canGoBack = false
  canGoForward = false
  zoomFactor = 1
  /** The browser's name for the page; its main frame has the same. */
  targetId = ''
  /** Resolves when the page's target may go on: its bridge is in place. */
  readonly prepared: Promise<void>
  /** Resolves when the page has gone, or its browser. */
  readonly ended: Promise<void>
  private markPrepared = () => {}
  private markEnded = () => {}
  protected session: Session | null = null
  private menuTarget: Session | null = null
  private bridge = ''
  private veiled: Promise<void> = Promise.resolve()
  private failed = false

  constructor(
    protected readonly services: PageServices,
    private readonly options: PageOptions,
  ) {
    super()
    this.kind = options.kind
    this.prepared = new Promise(resolve => {
      this.markPrepared = resolve
    })
    this.ended = new Promise(resolve => {
      this.markEnded = resolve
    })
    const answers = { '@path': (place: string) => this.pathOf(place), '@bytes': (src: string) => this.bytesOf(src) }
    this.line = new PageLine({ ...services, page: this, answers })
    this.line.on('@bridge-failed', text => this.emit('bridgeFailed', new Error(text)))
    this.line.on('@zoomed', factor => {
      this.zoomFactor = factor
    })
    this.line.watchPulse(() => this.emit('unresponsive'))
    this.line.on('@context-menu', place => this.askForMenu(place, this.session))
  }

  /** Takes over the target while the browser still holds it back. */
  async attach(session: Session, { targetId }: Protocol.Target.TargetInfo): Promise<void> {
    this.session = session
    this.targetId = targetId
    this.listen(session)
    void session.ended.then(() => this.end())
    await Promise.all([session.send('Page.enable'), session.send('Runtime.enable'), this.setBridge(null)])
    this.markPrepared()
  }

  send(channel: string, ...args: unknown[]): boolean {
    return this.line.send(channel, ...args)
  }

  async load(address: string, o: { early?: boolean } = {}): Promise<void> {
    const { errorText } = await this.devtools().send('Page.navigate', { url: toBrowser(address, this.services.key) })
    if (errorText) throw new Error(this.trueCode(errorText.replace('net::', ''), address))
    if (this.loading && !o.early) await this.settled()
  }

  async reload(o: { veil?: boolean } = {}): Promise<void> {
    if (!o.veil) return this.reloadNow(false)
    // One after the other: what scripts a page was given while it loads, the browser may forget.
    const veiled = this.veiled.then(() => this.reloadNow(true))
    this.veiled = veiled.catch(() => {})
    return veiled
  }

  private async reloadNow(veil: boolean): Promise<void> {
    const session = this.devtools()
    this.line.send('@leaving')
    const shot = veil
      ? await session.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true }).catch(() => null)
      : null
    if (shot) await this.setBridge(`data:image/png;base64,${shot.data}`)
    const loaded = this.next('loaded')
    await session.send('Page.reload')
    await loaded
    if (shot) await this.setBridge(null)
  }

  back(): void {
    void this.go(-1)
  }

  forward(): void {
    void this.go(1)
  }

  stop(): void {
    this.session?.tell('Page.stopLoading')
  }

  async run(script: string, o: { isolated?: boolean; gesture?: boolean; timeoutMs?: number } = {}): Promise<unknown> {
    const { result, exceptionDetails } = await withTimeLimit(this.evaluate(script, o), o.timeoutMs)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async capture(): Promise<Picture> {
    return this.services.pictures.decode(await this.screenshot({ format: 'png', optimizeForSpeed: true }))
  }

  protected screenshot(request: Protocol.Page.CaptureScreenshotRequest): Promise<Uint8Array> {
    const shot = this.session?.send('Page.captureScreenshot', request)
    return withTimeLimit(shot ?? Promise.reject(), captureWithin).then(
      ({ data }) => Buffer.from(data, 'base64'),
      () => new Uint8Array(), // the page has gone, or hangs
    )
  }

  edit(command: keyof typeof editCommands): void {
    const target = this.menuTarget ?? this.session
    target?.tell('Input.dispatchKeyEvent', { type: 'keyDown', commands: [editCommands[command]] })
  }

  /** The user wants a menu. What he picks from it may have to happen in a frame. */
  askForMenu(place: MenuPlace, target: Session | null): void {
    this.menuTarget = target
    this.emit('contextMenu', place)
  }

  async copyPictureAt(x: number, y: number): Promise<void> {
    this.line.send('@copy-picture', x, y)
  }

  popupMenu(items: MenuItem[], at: Point): void {
    this.line.showMenu(items, at)
  }

  bringToFront(): void {
    this.session?.tell('Page.bringToFront')
  }

  /** Shows where the page itself has drawn nothing yet. */
  setBackground(colour: string): void {
    const [r = 255, g = 255, b = 255] = colour.match(/[\da-f]{2}/gi)?.map(part => Number.parseInt(part, 16)) ?? []
    this.session?.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } })
  }

  setDark(dark: boolean): void {
    const features = [{ name: 'prefers-color-scheme', value: dark ? 'dark' : 'light' }]
    this.session?.tell('Emulation.setEmulatedMedia', { features })
  }

  protected devtools(): Session {
    if (!this.session || this.destroyed) throw new Error('The page has gone')
    return this.session
  }

  private async evaluate(script: string, o: Parameters<Page['run']>[1] = {}) {
    const session = this.devtools()
    const world = o.isolated
      ? await session.send('Page.createIsolatedWorld', { frameId: this.targetId, worldName: 'runtime' })
      : null
    return session.send('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
      userGesture: o.gesture,
      contextId: world?.executionContextId,
      timeout: o.timeoutMs,
    })
  }

  /** The next document of the page gets this script, with a picture that covers it at first, if any. */
  private async setBridge(veil: string | null): Promise<void> {
    const { bridge, overlay, title = '' } = this.options
    if (bridge === undefined) return
    const { key } = this.services
    const titleBar = overlay ? 'system' : this.services.titleBar
    const settings: PortSettings = { token: this.token, key, platform: process.platform, titleBar, title, veil }
    const script = { source: bridgeScript(bridge, settings) }
    const { identifier } = await this.devtools().send('Page.addScriptToEvaluateOnNewDocument', script)
    const before = this.bridge // another reload may have set one meanwhile
    this.bridge = identifier
    if (before) await this.devtools().send('Page.removeScriptToEvaluateOnNewDocument', { identifier: before })
  }

  private async go(steps: number): Promise<void> {
    const entry = await this.historyEntry(steps)
    if (entry) this.session?.tell('Page.navigateToHistoryEntry', { entryId: entry.id })
  }

  /** So many steps from the page that is shown. While one document gives way to the next, the browser refuses to tell. */
  private async historyEntry(steps: number): Promise<Protocol.Page.NavigationEntry | undefined> {
    for (let tries = 0; tries < 100 && !this.destroyed; tries++) {
      const history = await this.session?.send('Page.getNavigationHistory').catch(() => null)
      const entry = history?.entries[history.currentIndex + steps]
      if (history) return entry?.url === this.firstAddress ? undefined : entry
      await wait(30)
    }
    return undefined
  }

  /** The page has put a file at this place of its window. Files that it made itself have no path. */
  private async pathOf(place: string): Promise<string> {
    const expression = `window[${JSON.stringify(place)}]`
    const { result } = await this.devtools().send('Runtime.evaluate', { expression })
    if (!result.objectId) return ''
    return (await this.devtools().send('DOM.getFileInfo', { objectId: result.objectId })).path
  }

  /** What the page has loaded, also from sites that keep it from reading it. */
  private async bytesOf(src: string): Promise<Uint8Array> {
    const resource = { frameId: this.targetId, url: src }
    const { content, base64Encoded } = await this.devtools().send('Page.getResourceContent', resource)
    return Buffer.from(content, base64Encoded ? 'base64' : 'utf8')
  }

  private listen(session: Session): void {
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === this.targetId) this.setLoading(true)
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.targetId) this.setLoading(false)
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.failed = frame.unreachableUrl !== undefined
      this.arrive(frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? ''), false)
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === this.targetId) this.arrive(url, true)
    })
    session.on('Page.loadEventFired', () => {
      if (this.failed) void this.tellFailure(session)
      else this.emit('loaded')
    })
    session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
      const place = stackTrace?.callFrames[0]
      this.emit('console', {
        level: consoleLevels[type] ?? 'info',
        text: args.map(arg => arg.value ?? arg.description ?? arg.type).join(' '),
        source: place?.url ?? '',
        line: (place?.lineNumber ?? -1) + 1,
      })
    })
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text, url, lineNumber } }) => {
      this.emit('console', {
        level: 'error',
        text: exception?.description ?? text,
        source: url ?? '',
        line: lineNumber + 1,
      })
    })
    const { browser } = this.services
    const offs = [
      browser.on('Target.targetInfoChanged', ({ targetInfo: { targetId, title } }) => {
        if (targetId === this.targetId && this.options.bridge !== undefined) this.setTitle(title) // others tell their own
      }),
      browser.on('Target.targetCrashed', ({ targetId, status }) => {
        if (targetId === this.targetId) this.emit('gone', { reason: this.crashReason(status) })
      }),
    ]
    void session.ended.then(() => {
      for (const off of offs) off()
    })
  }

  /** The load that runs now has come to its end. */
  private settled(): Promise<void> {
    return new Promise((resolve, reject) => {
      const offs = [
        this.on('loaded', () => end()),
        // The page may have been loaded just before anybody listened. Why a load failed is told a moment later.
        this.on('loadingChanged', loading => loading || this.failed || end()),
        this.on('loadFailed', ({ code }) => end(new Error(code))),
        this.on('gone', ({ reason }) => end(new Error(`The page has ${reason}`))),
      ]
      const end = (error?: Error) => {
        for (const off of offs) off()
        if (error) reject(error)
        else resolve()
      }
      void this.ended.then(() => end(new Error('The page has gone')))
    })
  }

  /** The browser shows a page of its own then, which names the failure. */
  private async tellFailure(session: Session): Promise<void> {
    const { address } = this
    const expression = 'document.querySelector(".error-code")?.textContent'
    const answer = await session.send('Runtime.evaluate', { expression }).catch(() => null)
    const code = this.trueCode(String(answer?.result.value ?? 'ERR_FAILED'), address)
    this.emit('loadFailed', { code, text: code, address })
  }

  private trueCode(code: string, address: string): string {
    const throughProxy = /^ERR_(TUNNEL_CONNECTION_FAILED|EMPTY_RESPONSE)$/.test(code)
    return (throughProxy && this.services.failureOf?.(new URL(address).hostname)) || code
  }

  /** A page that ran out of memory looks like any crash; only the browser's error output tells. */
  private crashReason(status: string): PageEvents['gone']['reason'] {
    if (status === 'killed') return 'killed'
    return /javascript OOM/i.test(this.services.lastErrors()) ? 'oom' : 'crashed'
  }

  private arrive(url: string, withinPage: boolean): void {
    this.address = url === this.firstAddress ? '' : fromBrowser(url, this.services.key)
    this.emit('navigated', { address: this.address, withinPage })
    void Promise.all([this.historyEntry(-1), this.historyEntry(1)]).then(([before, after]) => {
      this.canGoBack = before !== undefined
      this.canGoForward = after !== undefined
      this.emit('historyChanged')
    })
  }

  protected setTitle(title: string): void {
    if (title === this.title) return
    this.title = title
    this.emit('titleChanged', title)
  }

  private setLoading(loading: boolean): void {
    if (loading === this.loading) return
    this.loading = loading
    if (loading) this.emit('loadStarted')
    this.emit('loadingChanged', loading)
  }

  protected end(): void {
    this.destroyed = true
    this.line.close()
    this.markEnded()
  }
}

export function withTimeLimit<T>(promise: Promise<T>, limit: number | undefined): Promise<T> {
  if (limit === undefined) return promise
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`No result after ${limit} ms`)), limit)
    promise.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

/**
 * The text that runs before any script of a page of ours. It ends at once in frames and in foreign pages, so neither
 * the token nor the port ever gets there. `bridge` is a script that leaves a function of that name.
 */
const bridgeScript = (bridge: string, settings: PortSettings) => `(() => {
if (self !== top || location.origin !== ${JSON.stringify(appOrigin)}) return
${portScript}
${bridge}
layer.start(bridge, ${JSON.stringify(settings)})
})()`
