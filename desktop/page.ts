import { randomBytes } from 'node:crypto'
import type { Protocol } from 'devtools-protocol'
import { Packr } from 'msgpackr'
import type { WebSocket } from 'ws'
import { fromBrowser, toBrowser } from './addresses'
import type { AppWindow, MenuItem, Page, PageEvents, Picture, Pictures, Point } from './api'
import { bridgeScript } from './bridge-script'
import type { Session } from './browser/devtools'
import type { ByteExchange } from './byte-exchange'
import type { PageChannels } from './channels'
import { createCodec } from './codec'
import { Emitter } from './emitter'
import { Line } from './line'

interface PageOptions {
  kind: string
  /** Script text for a page of ours; foreign pages have none, and no line to the program. */
  bridge?: string
  titleBar: 'page' | 'system'
  /** Path of this run, under which lies what belongs to the user. */
  key: string
  channels: PageChannels
  exchange: ByteExchange
  pictures: Pictures
  log(...parts: unknown[]): void
}

/** What the page's port tells the layer itself, on channels that begin with an @. */
interface PortEvents {
  scriptsRan: void
  paintedFirst: void
  /** Size, place or state of the window changed. */
  moved: void
  focused: boolean
}

const codec = createCodec(Packr)
const editCommands = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'SelectAll',
}
const consoleLevels: Record<string, 'warning' | 'error'> = { warning: 'warning', error: 'error', assert: 'error' }

/** A page that the browser draws, driven through its DevTools session. */
export class BrowserPage extends Emitter<PageEvents> implements Page {
  readonly id = randomBytes(8).toString('hex')
  readonly kind: string
  readonly token = randomBytes(16).toString('hex')
  readonly port = new Emitter<PortEvents>()
  window: AppWindow | null = null
  destroyed = false
  address = ''
  title = ''
  loading = false
  canGoBack = false
  canGoForward = false
  zoomFactor = 1
  /** Resolves when the target may go on: the bridge is in place. */
  readonly prepared: Promise<void>
  /** Resolves when the page's target has gone, or its browser. */
  readonly ended: Promise<void>
  private markPrepared = () => {}
  private markEnded = () => {}
  private session: Session | null = null
  private line: Line | null = null
  private mainFrame = ''
  private failed = false

  constructor(private readonly options: PageOptions) {
    super()
    this.kind = options.kind
    this.prepared = new Promise(resolve => {
      this.markPrepared = resolve
    })
    this.ended = new Promise(resolve => {
      this.markEnded = resolve
    })
  }

  /** The browser's name for the page; its main frame has the same. */
  get targetId(): string {
    return this.mainFrame
  }

  /** Takes over the target while the browser still holds it back. */
  async attach(session: Session, target: Protocol.Target.TargetInfo): Promise<void> {
    this.session = session
    this.mainFrame = target.targetId
    this.listen(session)
    void session.ended.then(() => this.markDestroyed())
    const { bridge, titleBar, key } = this.options
    const settings = { token: this.token, key, platform: process.platform, titleBar }
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      bridge !== undefined &&
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: bridgeScript(bridge, settings) }),
    ])
    this.markPrepared()
  }

  /** The page's port has called. Every document has a socket of its own. */
  connect(socket: WebSocket): void {
    const beside = this.options.exchange.forPage()
    const line = new Line({
      codec,
      beside,
      write: bytes => socket.send(bytes),
      answer: (channel, args) => this.options.channels.answer(this, channel, args),
      hear: (channel, args) => {
        if (channel.startsWith('@')) this.hearPort(channel, args)
        else this.options.channels.hear(this, channel, args)
      },
    })
    this.line = line
    socket.on('message', data => line.receive(data as Buffer))
    socket.on('error', error => this.options.log('page socket:', error))
    socket.on('close', () => {
      beside.close()
      if (this.line === line) this.line = null
    })
  }

  send(channel: string, ...args: unknown[]): boolean {
    this.line?.send(channel, args)
    return this.line !== null
  }

  async load(address: string): Promise<void> {
    const { errorText } = await this.devtools().send('Page.navigate', { url: toBrowser(address, this.options.key) })
    if (errorText) throw new Error(errorText.replace('net::', ''))
    if (this.loading) await this.next('loaded')
  }

  async reload(): Promise<void> {
    await this.devtools().send('Page.reload')
    await this.next('loaded')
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
    const session = this.devtools()
    const world = o.isolated
      ? await session.send('Page.createIsolatedWorld', { frameId: this.mainFrame, worldName: 'layer' })
      : null
    const evaluation = session.send('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
      userGesture: o.gesture,
      contextId: world?.executionContextId,
      timeout: o.timeoutMs,
    })
    const { result, exceptionDetails } = await withTimeLimit(evaluation, o.timeoutMs)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async capture(): Promise<Picture> {
    const none = () => this.options.pictures.decode(new Uint8Array())
    if (!this.session) return none()
    const shot = this.session.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true })
    return shot.then(({ data }) => this.options.pictures.decode(Buffer.from(data, 'base64')), none)
  }

  edit(command: keyof typeof editCommands): void {
    this.session?.tell('Input.dispatchKeyEvent', { type: 'keyDown', commands: [editCommands[command]] })
  }

  async copyPictureAt(_x: number, _y: number): Promise<void> {}

  popupMenu(_items: MenuItem[], _at: Point): void {}

  bringToFront(): void {
    this.session?.tell('Page.bringToFront')
  }

  /** Shows where the page itself has drawn nothing yet. */
  setBackground(colour: string): void {
    const [r = 255, g = 255, b = 255] = colour.match(/[\da-f]{2}/gi)?.map(part => Number.parseInt(part, 16)) ?? []
    this.session?.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } })
  }

  private devtools(): Session {
    if (!this.session || this.destroyed) throw new Error('The page has gone')
    return this.session
  }

  private async go(steps: number): Promise<void> {
    const { currentIndex, entries } = await this.devtools().send('Page.getNavigationHistory')
    const entry = entries[currentIndex + steps]
    if (entry) this.session?.tell('Page.navigateToHistoryEntry', { entryId: entry.id })
  }

  private listen(session: Session): void {
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === this.mainFrame) this.setLoading(true)
    })
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.mainFrame) this.setLoading(false)
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.failed = frame.unreachableUrl !== undefined
      this.arrive(frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? ''), false)
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === this.mainFrame) this.arrive(url, true)
    })
    session.on('Page.loadEventFired', () => {
      if (!this.failed) this.emit('loaded')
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
  }

  private arrive(url: string, withinPage: boolean): void {
    this.address = fromBrowser(url, this.options.key)
    this.emit('navigated', { address: this.address, withinPage })
    const history = this.session?.send('Page.getNavigationHistory')
    history?.then(
      ({ currentIndex, entries }) => {
        this.canGoBack = currentIndex > 0
        this.canGoForward = currentIndex < entries.length - 1
      },
      () => {}, // the page went in the meantime
    )
  }

  private setLoading(loading: boolean): void {
    if (loading === this.loading) return
    this.loading = loading
    if (loading) this.emit('loadStarted')
    this.emit('loadingChanged', loading)
  }

  private hearPort(channel: string, args: unknown[]): void {
    if (channel === '@scripts-ran') this.port.emit('scriptsRan')
    if (channel === '@painted-first') this.port.emit('paintedFirst')
    if (channel === '@moved') this.port.emit('moved')
    if (channel === '@focused') this.port.emit('focused', args[0] === true)
    if (channel === '@bridge-failed') this.emit('bridgeFailed', new Error(String(args[0])))
  }

  private markDestroyed(): void {
    this.destroyed = true
    this.line?.close('The page has gone')
    this.line = null
    this.markEnded()
  }
}

function withTimeLimit<T>(promise: Promise<T>, limit: number | undefined): Promise<T> {
  if (limit === undefined) return promise
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`No result after ${limit} ms`)), limit)
    promise.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
