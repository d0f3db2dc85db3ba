/*
 * Keeps a window's state in plain fields and raises the events that go with its changes. `close`
 * can be held back by a listener, whereas `destroy` and `crash` cannot; all three end in `end`,
 * which takes the page along and raises `closed`. Focus passes through `setFocused`, so repeated
 * calls raise no second event.
 */
import type { AppWindow, Rect, WindowEvents, WindowOptions } from '../api'
import { Emitter, heldEvent } from '../emitter'
import type { FakePage } from './page'

/** A window in memory. `close` is also what a click on its cross does. */
export class FakeWindow extends Emitter<WindowEvents> implements AppWindow {
  destroyed = false
  visible = false
  minimised = false
  maximised = false
  focused = false
  bounds: Rect
  seen = true
  mouse: 'take' | 'pass' = 'take'
  background: string
  titleBar = {}
  readonly nativeHandle = null

  constructor(
    readonly page: FakePage,
    readonly options: WindowOptions,
  ) {
    super()
    this.bounds = { x: 0, y: 0, width: 1200, height: 800, ...options.bounds }
    this.background = options.background
    // The page is made first, so it learns of its window here.
    page.window = this
  }

  get normalBounds(): Rect {
    // Maximising leaves `bounds` alone, so they are still the normal ones.
    return this.bounds
  }

  get contentBounds(): Rect {
    return this.bounds
  }

  show(o: { focus?: boolean; maximise?: boolean } = {}): void {
    if (o.maximise) this.maximised = true
    if (!this.visible) {
      this.visible = true
      this.emit('shown')
    }
    // Leaving `focus` out means yes. A window that is already visible raises no second `shown` but
    // still gets the focus.
    if (o.focus !== false) this.focus()
  }

  hide(): void {
    if (!this.visible) return
    this.visible = false
    // Before `hidden`, so listeners hear `blur` first if the window had the focus.
    this.setFocused(false)
    this.emit('hidden')
  }

  focus(): void {
    this.minimised = false
    this.setFocused(true)
  }

  minimise(): void {
    this.minimised = true
    this.setFocused(false)
  }

  restore(): void {
    this.minimised = false
    this.maximised = false
  }

  maximise(): void {
    this.maximised = true
  }

  raise(): void {}

  close(): void {
    const event = heldEvent()
    this.emit('close', event)
    if (!event.held) this.destroy()
  }

  destroy(): void {
    this.end(false)
  }

  /** As if its browser had crashed. */
  crash(): void {
    this.end(true)
  }

  private end(crashed: boolean): void {
    // Makes `closed` come once, even if a listener destroys the window again.
    if (this.destroyed) return
    this.destroyed = true
    this.visible = false
    // Set directly, so a window that ends raises no `blur`.
    this.focused = false
    // Before `closed`, so a listener that still sends to the page gets false.
    this.page.destroy()
    this.emit('closed', { crashed })
  }

  setBounds(bounds: Partial<Rect>): void {
    // Sides left out keep their value. A mere move raises `resize` too.
    this.bounds = { ...this.bounds, ...bounds }
    this.emit('resize')
  }

  async locate(): Promise<void> {}

  setBackground(colour: string): void {
    this.background = colour
  }

  setTitleBar(o: { color: string; symbolColor: string; height: number }): void {
    this.titleBar = o
  }

  setMouse(mouse: 'take' | 'pass'): void {
    this.mouse = mouse
  }

  setSeen(seen: boolean): boolean {
    this.seen = seen
    return true
  }

  private setFocused(focused: boolean): void {
    if (focused === this.focused) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }
}
