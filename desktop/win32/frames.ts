import type { Rect } from '../api'
import type { Frame, FrameOptions, Frames } from '../windows/frame'
import type { Handle } from './calls/library'
import { processes } from './calls/processes'
import * as windows from './calls/windows'

const browserWindow = 'Chrome_WidgetWin_1'
/** The part of a browser's window that shows the page. The rest is the title bar and the edges. */
const pagePart = 'Chrome_RenderWidgetHostHWND'
/** Far outside every screen. */
const away = { x: -30_000, y: 0 }

const lookEvery = 15
const foundWithin = 10_000

/**
 * The browser cannot open a window unseen, and does not say which one it has opened. So while one is expected we look for
 * it often, and move it away until its page has been drawn.
 */
export function createFrames(isBrowser = isOurChild): Frames {
  let expected: { id: string; since: number; frame: WindowsFrame }[] = []
  let known = new Set<Handle>()
  let looking: NodeJS.Timeout | undefined

  function look(): void {
    for (const window of windows.allWindows().filter(one => !known.has(one))) {
      known.add(window)
      const isOne = windows.classOf(window) === browserWindow && windows.hasStyle(window, windows.styles.titleBar)
      if (!isOne || !isBrowser(windows.processOf(window))) continue
      // Until the page has a title, its address stands there.
      const title = windows.titleOf(window)
      const found = expected.find(({ id }) => title.includes(id)) ?? expected[0]
      expected = expected.filter(entry => entry !== found)
      found?.frame.appear(window)
    }
    expected = expected.filter(({ since }) => Date.now() - since < foundWithin)
    if (expected.length > 0) return
    clearInterval(looking)
    looking = undefined
  }

  return {
    expect(id, options) {
      const frame = new WindowsFrame(options)
      if (!looking) known = new Set(windows.allWindows())
      looking ??= setInterval(look, lookEvery)
      expected.push({ id, since: Date.now(), frame })
      return frame
    },
  }
}

const isOurChild = (id: number) => processes().some(entry => entry.id === id && entry.parent === process.pid)

class WindowsFrame implements Frame {
  private window: Handle = 0
  private shown = false
  private resting = false
  private bounds: Rect = { ...away, width: 0, height: 0 }

  constructor(private readonly options: FrameOptions) {}

  get handle(): bigint | null {
    return this.window ? BigInt(this.window) : null
  }

  appear(window: Handle): void {
    this.window = window
    const { overlay, size } = this.options
    if (overlay) windows.restyle(window, 'moreStyle', windows.moreStyles.tool) // not in the taskbar
    if (!this.shown) windows.place(window, { ...away, width: Math.round(size.width), height: Math.round(size.height) })
  }

  settle(): void {
    if (this.window) windows.display(this.window, 'hide')
  }

  show(): void {
    this.shown = true
    if (!this.window) return
    windows.display(this.window, this.resting ? 'restoreQuietly' : 'showQuietly')
    this.resting = false
    if (this.options.overlay) this.raise()
  }

  hide(): boolean {
    this.shown = false
    return this.window !== 0 && windows.display(this.window, 'hide')
  }

  /** A browser draws a page whose window is hidden, unless it was minimised as well. */
  rest(): void {
    if (!this.window) return
    this.resting = true
    windows.display(this.window, 'minimiseQuietly')
    windows.display(this.window, 'hide')
  }

  raise(): void {
    if (this.window) windows.raise(this.window, this.options.overlay)
  }

  focus(): void {
    if (this.window) windows.toFront(this.window)
  }

  setMouse(mouse: 'take' | 'pass'): void {
    if (this.window) windows.letClicksThrough(this.window, mouse === 'pass')
  }

  setSeen(seen: boolean): boolean {
    if (!this.window) return false
    return seen ? this.place(this.bounds) : windows.showOnly(this.window, { x: 0, y: 0, width: 0, height: 0 })
  }

  place(bounds: Rect): boolean {
    this.bounds = bounds
    if (!this.window) return false
    const { overlay, bare } = this.options
    return overlay && bare ? this.placePage(bounds) : windows.place(this.window, bounds)
  }

  /** Puts the page there, and lets nothing else of the window be seen. */
  private placePage(bounds: Rect): boolean {
    const outer = windows.placeOf(this.window)
    const inner = windows.placeOf(windows.partOf(this.window, pagePart)) ?? outer
    if (!outer || !inner) return false
    const [left, top] = [inner.x - outer.x, inner.y - outer.y]
    const placed = windows.place(this.window, {
      x: bounds.x - left,
      y: bounds.y - top,
      width: bounds.width + outer.width - inner.width,
      height: bounds.height + outer.height - inner.height,
    })
    const { width, height } = bounds
    return placed && windows.showOnly(this.window, { x: left, y: top, width, height })
  }
}
