/*
 * Keeps the state of an app's window in plain fields and tells listeners when it changes. Showing,
 * focusing and resizing stay within this object; only destroy() reaches the browser. The end comes
 * back from there: once the page has ended, its owner calls end(), which sends the last event.
 */
import type { AppWindow, Rect, WindowEvents, WindowOptions } from './api'
import type { Session } from './browser/devtools'
import { Emitter, heldEvent } from './emitter'
import type { BrowserPage } from './page'

/** A window of the main browser. */
export class BrowserWindow extends Emitter<WindowEvents> implements AppWindow {
  destroyed = false
  visible = false
  minimised = false
  maximised = false
  focused = false
  bounds: Rect
  nativeHandle: bigint | null = null

  constructor(
    readonly page: BrowserPage,
    private readonly browser: Session,
    options: WindowOptions,
  ) {
    super()
    this.bounds = { x: 0, y: 0, width: 1200, height: 800, ...options.bounds }
    page.window = this
  }

  get normalBounds(): Rect {
    return this.bounds
  }

  get contentBounds(): Rect {
    return this.bounds
  }

  show(o: { focus?: boolean; maximise?: boolean } = {}): void {
    // This comes before `shown`, so whoever hears that event already finds the window maximised.
    if (o.maximise) this.maximise()
    if (!this.visible) {
      this.visible = true
      this.emit('shown')
    }
    if (o.focus !== false) this.focus()
  }

  hide(): void {
    if (!this.visible) return
    this.visible = false
    // The focus goes first, so `blur` is heard before `hidden`.
    this.setFocused(false)
    this.emit('hidden')
  }

  focus(): void {
    this.restore()
    this.setFocused(true)
  }

  minimise(): void {
    this.minimised = true
    this.setFocused(false)
  }

  restore(): void {
    this.minimised = false
  }

  maximise(): void {
    this.maximised = true
    this.emit('resize')
  }

  raise(): void {}

  close(): void {
    // A listener can hold the event to keep the window open. It must do so while the event is
    // being sent, because `held` is read right after.
    const event = heldEvent()
    this.emit('close', event)
    if (!event.held) this.destroy()
  }

  destroy(): void {
    // This only asks. `destroyed` stays false until end() is called.
    this.browser.tell('Target.closeTarget', { targetId: this.page.targetId })
  }

  setBounds(bounds: Partial<Rect>): void {
    // Sides that aren't given stay: { width: 900 } leaves x, y and height alone.
    this.bounds = { ...this.bounds, ...bounds }
    this.emit('resize')
  }

  setBackground(_colour: string): void {}

  setTitleBar(): void {}

  setMouse(): void {}

  setOpacity(): void {}

  /** The page's target has gone. */
  end(): void {
    // The fields are set directly, so neither `blur` nor `hidden` is sent, and listeners to
    // `closed` find the final state.
    this.destroyed = true
    this.visible = false
    this.focused = false
    this.emit('closed')
  }

  private setFocused(focused: boolean): void {
    // Without a change there is no event, so repeated calls to focus() are heard once.
    if (focused === this.focused) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }
}
