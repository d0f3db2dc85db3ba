import type { Rect, Size } from '../api'

/** How a window gets on the screen and off it. The browser knows the page; this knows the window around it. */
export interface Frame {
  /** On Linux the id of the X11 window, on Windows its handle; null until there is one. */
  readonly handle: bigint | null
  /** The window leaves the place where it started unseen, and waits to be shown. */
  settle(): void
  show(o: { maximised: boolean }): void
  /** Answers false where a window can only be minimised. */
  hide(): boolean
  /** Its page is not drawn any more, until it is shown. The browser then refuses to move the window. */
  rest(): void
  raise(): void
  /** Brings the window forward and gives it the keyboard. */
  focus(): void
  setMouse(mouse: 'take' | 'pass'): void
  /** Of a window without title bar and edges. Answers false where it can't be done. */
  setSeen(seen: boolean): boolean
  /** In pixels, faster than the browser and to any size. Answers false where only the browser can do it. */
  place(bounds: Rect): boolean
}

export interface FrameOptions {
  overlay: boolean
  /** The page draws the title bar. */
  bare: boolean
  /** In pixels. Given before the page is laid out, so that it need not be done twice. */
  size: Size
  /** The window has changed its size, place or state. */
  changed(): void
}

export interface Frames {
  /** Called before the browser is asked for the window that starts at `launchAddress(id)`. */
  expect(id: string, options: FrameOptions): Frame
}

/** Without a display, or where nothing but the browser can move windows. */
export const plainFrames: Frames = {
  expect: () => ({
    handle: null,
    settle: () => {},
    show: () => {},
    hide: () => false,
    rest: () => {},
    raise: () => {},
    focus: () => {},
    setMouse: () => {},
    setSeen: () => false,
    place: () => false,
  }),
}
