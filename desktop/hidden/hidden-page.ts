import type { Protocol } from 'devtools-protocol'
import type { HiddenOptions, HiddenPage, Page, PageSource, Rect, Size } from '../api'
import type { Session } from '../browser/devtools'
import { answerFileFields, type ChooseFiles } from '../browser/file-chooser'
import { keyNamed, Mouse, sendKey } from '../browser/input'
import { BrowserPage, type PageServices, withTimeLimit } from '../browser-page'
import foreignScript from '../in-page/foreign?bundle'
import { fromBrowser, toBrowser } from '../wire/addresses'
import { LivePicture } from './live'
import type { MouseInput } from './live-input'
import { PageSources } from './sources'

/** A page that answers nothing for so long is caught in a script. */
const caughtAfter = 1000
/** On a busy computer, a frame may be late to prepare for a picture. */
const preparesWithin = 3000

const framesIn = ({ frame, childFrames = [] }: Protocol.Page.FrameTree): Protocol.Page.Frame[] => [
  frame,
  ...childFrames.flatMap(framesIn),
]

/** A page of the hidden browser. Nobody sees it, unless its picture is shown in a page of a window. */
export class BrowserHiddenPage extends BrowserPage implements HiddenPage {
  answers: HiddenPage['answers']
  /** In the page's own pixels. */
  size: Size
  private readonly frames = new Set<string>()
  private readonly live = new LivePicture(this)
  private readonly origins = new PageSources(url => fromBrowser(url, this.services.key))
  /** The address that a page which may not leave was given. */
  private given = ''
  private pointer?: Mouse
  private lastShot: Promise<unknown> = Promise.resolve()
  private resizedMeanwhile = false
  private paused = false

  constructor(
    services: PageServices,
    private readonly hidden: HiddenOptions,
  ) {
    super(services, hidden)
    this.size = hidden.size
  }

  override async attach(session: Session, info: Protocol.Target.TargetInfo): Promise<void> {
    this.session = session
    this.frames.add(info.targetId)
    session.on('Page.frameAttached', ({ frameId }) => this.frames.add(frameId))
    session.on('Page.frameDetached', ({ frameId }) => this.frames.delete(frameId))
    session.on('Page.javascriptDialogOpening', async ({ type, message, defaultPrompt }) => {
      const question = { kind: type, text: message, ...(defaultPrompt && { offered: defaultPrompt }) }
      const left = new AbortController()
      const off = session.on('Page.javascriptDialogClosed', () => left.abort())
      const answer = this.answers ? await this.answers(question, left.signal).catch(() => false) : true
      off()
      if (left.signal.aborted) return // the answer would go to whatever the next page asks
      const promptText = typeof answer === 'string' ? answer : defaultPrompt
      session.tell('Page.handleJavaScriptDialog', { accept: answer !== false, promptText })
    })
    void session.ended.then(() => this.lose())
    this.setSize(1)
    if (this.hidden.transparent) {
      session.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } })
    }
    await Promise.all([
      this.refuseRequests(session),
      super.attach(session, info),
      answerFileFields(session, this.chooseFiles),
      this.hidden.bridge === undefined && this.watchForeignPage(session),
    ])
  }

  override async load(address: string, o?: { early?: boolean }): Promise<void> {
    this.given = toBrowser(address, this.services.key)
    if (this.address) await this.breakFree()
    return super.load(address, o)
  }

  override async reload(o?: { veil?: boolean }): Promise<void> {
    await this.breakFree()
    return super.reload(o)
  }

  get sources(): PageSource[] {
    return this.origins.list
  }

  get answersForm(): boolean {
    return this.origins.answersForm
  }

  destroy(): void {
    this.services.browser.tell('Target.closeTarget', { targetId: this.targetId })
    this.end()
  }

  resize(size: Size, zoom = 1): void {
    this.size = { width: Math.round(size.width / zoom), height: Math.round(size.height / zoom) }
    this.zoomFactor = zoom
    this.resizedMeanwhile = true
    this.setSize(zoom)
    this.live.fit(size)
  }

  photograph({ area, scale = 1, jpeg }: { area?: Rect; scale?: number; jpeg?: number }): Promise<Uint8Array> {
    const clip = area && { ...area, scale: scale / ((this.hidden.scale ?? 1) * this.zoomFactor) }
    return this.screenshot({ format: jpeg ? 'jpeg' : 'png', quality: jpeg, clip })
  }

  /** One after the other: after a picture, the browser gives the page the size again that it had before. */
  protected override screenshot(request: Protocol.Page.CaptureScreenshotRequest): Promise<Uint8Array> {
    const shot = this.lastShot.then(() => this.stillShot(request))
    this.lastShot = shot
    return shot
  }

  /** In a picture that was taken while the size changed, nothing is where it stands. */
  private async stillShot(request: Protocol.Page.CaptureScreenshotRequest): Promise<Uint8Array> {
    this.resizedMeanwhile = false
    const picture = await this.preparedShot(request)
    void this.live.restart() // on a sharp display, the user may have been sent this one, which has fewer pixels
    if (!this.resizedMeanwhile) return picture
    this.setSize(this.zoomFactor)
    return this.stillShot(request)
  }

  private async preparedShot(request: Protocol.Page.CaptureScreenshotRequest): Promise<Uint8Array> {
    const { forPictures } = this.hidden
    if (!forPictures) return super.screenshot(request)
    this.live.stands = true // the user goes on seeing the page as it is
    await this.runInFrames(forPictures.before, preparesWithin)
    const picture = await super.screenshot(request)
    await this.runInFrames(forPictures.after, caughtAfter)
    this.live.stands = false
    return picture
  }

  /** Apart from the page's own scripts. A frame that is caught in one holds up nobody. */
  private async runInFrames(script: string, longestMs: number): Promise<void> {
    const runIn = async (session: Session) => {
      const { frameTree } = await session.send('Page.getFrameTree')
      const inFrame = async ({ id: frameId }: Protocol.Page.Frame) => {
        const world = await session.send('Page.createIsolatedWorld', { frameId, worldName: 'runtime' })
        const contextId = world.executionContextId
        await session.send('Runtime.evaluate', { expression: script, awaitPromise: true, contextId })
      }
      await Promise.allSettled(framesIn(frameTree).map(inFrame))
    }
    const all = Promise.allSettled([this.session ?? [], this.origins.sessions].flat().map(runIn))
    await withTimeLimit(all, longestMs).catch(() => {})
  }

  mouse(event: MouseInput): Promise<void> {
    this.live.takePress() // what follows is no longer the user's doing
    return this.sendMouse(event)
  }

  /** Also sends the page what the user does in the live picture. */
  sendMouse(event: MouseInput): Promise<void> {
    this.pointer ??= new Mouse(this.devtools())
    return this.pointer.send(event)
  }

  async key(name: string): Promise<void> {
    this.live.takePress()
    const key = keyNamed(name)
    await sendKey(this.devtools(), key, 'down')
    await sendKey(this.devtools(), key, 'up')
  }

  async insertText(text: string): Promise<void> {
    await this.devtools().send('Input.insertText', { text })
  }

  showIn(viewer: Page | null): void {
    if (this.session) this.live.showIn(viewer instanceof BrowserPage ? viewer : null, this.session)
  }

  pause(): void {
    if (this.paused) return
    this.paused = true
    this.session?.tell('Emulation.setFocusEmulationEnabled', { enabled: false }) // what is in view can't be paused
    this.session?.tell('Page.setWebLifecycleState', { state: 'frozen' })
  }

  resume(): void {
    if (!this.paused) return
    this.paused = false
    this.session?.tell('Page.setWebLifecycleState', { state: 'active' })
    this.session?.tell('Emulation.setFocusEmulationEnabled', { enabled: true }) // in view again, it gets frames
  }

  /** Whether a frame of that id belongs to the page. */
  holds(frameId: string): boolean {
    return this.frames.has(frameId)
  }

  /** The page wanted a window of its own. */
  popup(address: string): void {
    if (this.hidden.popups !== 'sameTab' || !/^https?:/.test(address)) return
    this.load(address).catch(() => {}) // told as "loadFailed"
  }

  /** Empties the whole profile that the page lives in. */
  async clearStorage(): Promise<void> {
    const session = this.devtools()
    await session.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' })
    await session.send('Storage.clearCookies')
    await session.send('Network.clearBrowserCache')
  }

  /** The page's target has gone without being asked to: with the browser, or because the page closed itself. */
  private lose(): void {
    if (this.destroyed) return
    this.end()
    this.emit('gone', { reason: this.services.browser.hasEnded ? 'crashed' : 'clean' })
  }

  /** Only the user hands files to a page: a field that the program pressed, or the page itself, opens nothing. */
  private readonly chooseFiles: ChooseFiles = async wish => {
    const window = this.live.takePress()
    if (!window) this.emit('filesRefused')
    return (window && this.services.fileDialogs?.(window)(wish)) ?? []
  }

  private async watchForeignPage(session: Session): Promise<void> {
    const source = `${foreignScript}\nlayer.start(title => tellTitle(title))`
    session.on('Runtime.bindingCalled', ({ name, payload }) => name === 'tellTitle' && this.setTitle(payload))
    await Promise.all([
      this.origins.watch(session, this.targetId),
      session.send('Runtime.addBinding', { name: 'tellTitle', executionContextName: 'runtime' }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: 'runtime' }),
    ])
  }

  /** The next page of the same site would wait for ever behind a script that does not end. */
  private breakFree(): Promise<unknown> {
    return this.run('0', { timeoutMs: caughtAfter }).catch(() => this.session?.tell('Runtime.terminateExecution'))
  }

  private setSize(zoom: number): void {
    const deviceScaleFactor = (this.hidden.scale ?? 1) * zoom
    this.session?.tell('Emulation.setDeviceMetricsOverride', { ...this.size, deviceScaleFactor, mobile: false })
  }

  private async refuseRequests(session: Session): Promise<void> {
    const { images = true, stayOn } = this.hidden
    const patterns: Protocol.Fetch.RequestPattern[] = []
    if (!images) patterns.push({ resourceType: 'Image' })
    if (stayOn) patterns.push({ resourceType: 'Document' })
    if (patterns.length === 0) return
    session.on('Fetch.requestPaused', ({ requestId, request, frameId, resourceType }) => {
      const stays = frameId !== this.targetId || request.url === this.given
      const refused = resourceType === 'Image' || !stays
      if (refused) session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      else session.tell('Fetch.continueRequest', { requestId })
    })
    await session.send('Fetch.enable', { patterns })
  }
}
