import type { AppWindow, Point, Rect, Size, WindowEvents, WindowOptions } from '../api'
import type { BrowserPage } from '../browser-page'
import { Emitter, heldEvent } from '../emitter'
import { DrawnFrame } from './drawn-frame'
import type { Frame } from './frame'
import type { WindowServices } from './windows'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

const usualSize = { width: 1200, height: 800 }
const lateMs = 1000

/** A window of the main browser. The browser keeps its bounds, the frame its place on the screen. */
export class BrowserWindow extends Emitter<WindowEvents> implements AppWindow {
  destroyed = false
  visible = false
  focused = false
  /** The program closes it, or has let its user do so. */
  closing = false
  bounds: Rect
  normalBounds: Rect
  /** The bounds that the last events were about. */
  private told: Rect
  private readonly frame: Frame
  private readonly drawnFrame: DrawnFrame | null = null
  private readonly overlay: WindowOptions['overlay']
  /** An overlay that covers a display, where the browser leaves out its title bar only in full screen. */
  private readonly fillsScreen: boolean
  private settled = false
  /** What the page says. It does not always notice that its window was hidden, and then has no news when it is back. */
  private pageHasFocus = false
  private state: State = 'normal'
  private id: Promise<number> | null = null
  private refreshing: NodeJS.Timeout | null = null
  /** The browser has made the last change. */
  private changed: Promise<void> = Promise.resolve()

  constructor(
    readonly page: BrowserPage,
    private readonly services: WindowServices,
    options: WindowOptions,
  ) {
    super()
    const size = { ...usualSize, ...options.bounds }
    this.overlay = options.overlay
    this.bounds = { ...centred(size, services.screen.primary().workArea), ...size }
    this.normalBounds = this.bounds
    this.told = this.bounds
    page.window = this
    this.fillsScreen = options.overlay?.focusable === true && services.titleBar === 'system'
    this.frame = services.frames.expect(page.id, {
      overlay: options.overlay !== undefined,
      bare: !this.fillsScreen && (options.overlay !== undefined || services.titleBar === 'page'),
      size: services.screen.toPixels(this.bounds),
      changed: () => this.refreshSoon(),
    })
    if (services.titleBar === 'page' && !options.overlay) {
      this.drawnFrame = new DrawnFrame(this, page.line, options.minSize)
    }
    page.line.on('@moved', () => this.refreshSoon())
    page.line.on('@focused', focused => {
      if (services.headless) return
      this.pageHasFocus = focused
      if (focused && this.minimised) this.refreshSoon()
      this.setFocused(focused && this.visible)
    })
  }

  get contentBounds(): Rect {
    return this.bounds
  }

  get minimised(): boolean {
    return this.state === 'minimized'
  }

  get maximised(): boolean {
    return this.state === 'maximized'
  }

  get nativeHandle(): bigint | null {
    return this.frame.handle
  }

  /** The page has been drawn for the first time. */
  markReady(): void {
    this.settle()
    // An overlay that covers the screen must not do so before it is asked to, also where only the browser can hide it.
    if (this.overlay && !this.visible) this.hide()
    this.emit('ready')
  }

  show(o: { focus?: boolean; maximise?: boolean } = {}): void {
    this.settle() // an empty window is better than none
    if (o.maximise) this.state = 'maximized'
    if (!this.visible) {
      this.visible = true
      this.frame.show({ maximised: this.maximised })
      if (this.minimised) this.restore()
      if (this.maximised) this.maximise()
      if (this.fillsScreen) this.change({ windowState: 'fullscreen' })
      this.emit('shown')
      this.setFocused(this.pageHasFocus)
    }
    if (o.focus !== false) this.focus()
  }

  hide(): void {
    const seen = this.visible
    this.visible = false
    if (!this.overlay) this.settle()
    // Even a window that was never shown: where only the browser can hide it, it is on the screen from the start.
    if (!this.frame.hide() && !this.services.headless) this.change({ windowState: 'minimized' })
    // Overlays come and go within a moment, so they are drawn all the time.
    if (!this.overlay) void this.changed.then(() => this.visible || this.frame.rest())
    if (!seen) return
    this.setFocused(false)
    this.emit('hidden')
  }

  focus(): void {
    if (this.overlay && !this.overlay.focusable) return
    this.frame.focus()
    if (!this.overlay) this.page.bringToFront() // also when minimised
    if (this.services.headless) this.setFocused(true)
  }

  minimise(): void {
    this.change({ windowState: 'minimized' })
    if (this.services.headless) this.setFocused(false)
  }

  restore(): void {
    if (this.minimised) this.page.bringToFront()
    else this.change({ windowState: 'normal' })
  }

  maximise(): void {
    this.change({ windowState: 'maximized' })
  }

  raise(): void {
    this.frame.raise()
  }

  close(): void {
    if (this.mayClose()) this.destroy()
  }

  /** Asks the program, as it may want to hide the window instead. */
  mayClose(): boolean {
    const event = heldEvent()
    this.emit('close', event)
    if (!event.held) this.closing = true
    return !event.held
  }

  destroy(): void {
    this.closing = true
    // The browser takes its time, and an overlay that goes late takes the keyboard from the window that has it by then.
    if (this.overlay) this.frame.hide()
    this.services.browser.tell('Target.closeTarget', { targetId: this.page.targetId })
  }

  setBounds(bounds: Partial<Rect>): void {
    this.bounds = { ...this.bounds, ...bounds }
    this.normalBounds = this.bounds
    if (this.overlay) this.moveTo(this.bounds)
    else this.changeBounds(this.bounds)
  }

  async locate(): Promise<void> {
    await this.refresh().catch(() => {}) // the window has gone
  }

  moveTo(bounds: Rect): void {
    this.bounds = bounds
    if (!this.frame.place(this.services.screen.toPixels(bounds))) this.changeBounds(bounds)
  }

  setBackground(colour: string): void {
    this.page.setBackground(colour)
  }

  setTitleBar({ symbolColor, height }: { symbolColor: string; height: number }): void {
    this.drawnFrame?.change({ symbolColor, height })
  }

  setMouse(mouse: 'take' | 'pass'): void {
    this.frame.setMouse(mouse)
  }

  setSeen(seen: boolean): boolean {
    return this.frame.setSeen(seen)
  }

  /** The page's target has gone. */
  end(crashed: boolean): void {
    this.destroyed = true
    this.visible = false
    this.focused = false
    this.emit('closed', { crashed })
  }

  /** Until now the window stood outside the screen, as it cannot be drawn elsewhere without being seen. */
  private settle(): void {
    if (this.settled) return
    this.settled = true
    this.frame.settle()
    this.setBounds(this.bounds)
  }

  private changeBounds({ x, y, width, height }: Rect): void {
    this.change({ left: Math.round(x), top: Math.round(y), width: Math.round(width), height: Math.round(height) })
  }

  private change(bounds: { windowState?: State; left?: number; top?: number; width?: number; height?: number }): void {
    if (bounds.windowState) this.state = bounds.windowState
    this.changed = this.browserId()
      .then(windowId => this.services.browser.send('Browser.setWindowBounds', { windowId, bounds }))
      .then(
        () => this.refreshSoon(),
        () => {}, // the window has gone
      )
  }

  private browserId(): Promise<number> {
    this.id ??= this.page.prepared
      .then(() => this.services.browser.send('Browser.getWindowForTarget', { targetId: this.page.targetId }))
      .then(answer => answer.windowId)
    return this.id
  }

  /** Moving a window brings many events; the last one counts. */
  private refreshSoon(): void {
    this.refreshing ??= setTimeout(() => {
      this.refreshing = null
      void this.refresh().catch(() => {}) // the window has gone
    }, 30)
  }

  private async refresh(isLate = false): Promise<void> {
    const { bounds } = await this.services.browser.send('Browser.getWindowBounds', { windowId: await this.browserId() })
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds
    if (!this.visible) return // a hidden window forgets where it belongs
    this.state = windowState === 'fullscreen' ? 'maximized' : windowState
    this.drawnFrame?.change({ maximised: this.maximised })
    if (this.minimised) {
      // A busy browser is late to learn that its window is back, and then nothing else would tell.
      if (!isLate) setTimeout(() => void this.refresh(true).catch(() => {}), lateMs).unref()
      return
    }
    const before = this.told
    this.bounds = { x: left, y: top, width, height }
    this.told = this.bounds
    if (this.state === 'normal') this.normalBounds = this.bounds
    if (before.width !== width || before.height !== height) this.emit('resize')
    if (before.x !== left || before.y !== top) this.emit('move')
  }

  private setFocused(focused: boolean): void {
    if (focused === this.focused) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }
}

function centred({ width, height }: Size, { x, y, ...area }: Rect): Point {
  return {
    x: x + Math.max(0, Math.round((area.width - width) / 2)),
    y: y + Math.max(0, Math.round((area.height - height) / 2)),
  }
}
