import { readFile } from 'node:fs/promises'
import type { Point, Rect } from '../api'
import type { Frame, FrameOptions, Frames } from '../windows/frame'
import { numbersOf, type X11 } from './x11'

/** Far outside every screen. */
const away = { x: -30_000, y: 0 }
/** Flags of `_MOTIF_WM_HINTS`: of the values that follow, only the one for decorations counts. It says none. */
const noDecorations = [2, 0, 0, 0, 0]

/** Where the focus goes when its window goes. */
const toParent = 2
/** The kind of program that speaks for its user, who has just asked for the window. */
const pager = 2

/**
 * The browser cannot open a window unseen. But about 85 ms lie between a window's creation and its appearance: time to
 * take it from the window manager and to move it away, until its page has been drawn. When this process is busy, the
 * window manager is faster. It then lets go of the window in its own time, and undoes what we did meanwhile.
 */
export function createX11Frames(x11: X11, profile: string): Frames {
  const { client, atom, mask } = x11
  const expected = new Map<string, X11Frame>()
  const frames = new Map<number, X11Frame>()

  /** Ties a new window to whoever expects it, once its class names the address that it was opened with. */
  async function recognise(window: number): Promise<void> {
    const name = String(await x11.property(window, atom.WM_CLASS))
    const id = /@open_(\w+)/.exec(name)?.[1] ?? ''
    const frame = expected.get(id)
    if (frame) {
      expected.delete(id)
      frames.set(window, frame)
      frame.appear(window)
    } else if (name.includes(profile) && String(await x11.property(window, atom.WM_WINDOW_ROLE)) === 'browser') {
      hold(x11, window) // a pop-up: its address goes elsewhere, and the window closes at once
    } else await keepDialogInFront(window)
  }

  /**
   * The dialogs for files ignore which window they were told to stand over, and fall behind it at the next click. What
   * their process was told says that it is one.
   */
  async function keepDialogInFront(window: number): Promise<void> {
    const pid = await x11.property(window, atom._NET_WM_PID)
    const command = pid.length < 4 ? '' : await readFile(`/proc/${pid.readUInt32LE()}/cmdline`, 'utf8').catch(() => '')
    const over = Number(/\0--attach=(\d+)/.exec(command)?.[1])
    if (frames.has(over)) client.ChangeProperty(0, window, atom.WM_TRANSIENT_FOR, client.atoms.WINDOW ?? 33, 32, [over])
  }

  client.on('event', event => {
    const frame = frames.get(event.wid)
    if (event.name === 'CreateNotify' && !event.overrideRedirect && (event.width ?? 0) > 10) {
      client.ChangeWindowAttributes(event.wid, { eventMask: mask.PropertyChange | mask.StructureNotify })
      void recognise(event.wid) // its class may have come before we could listen
    } else if (event.name === 'PropertyNotify') {
      if (frame && event.atom === atom._MOTIF_WM_HINTS) void frame.keepBare()
      else if (event.atom === atom._NET_WM_STATE) {
        frame?.options.changed() // minimised, or back, in the same place
        void frame?.keepResting()
      } else if (!frame && (event.atom === atom.WM_CLASS || event.atom === atom._NET_WM_PID)) void recognise(event.wid)
    } else if (event.name === 'ConfigureNotify') {
      frame?.options.changed()
      frames.get(event.aboveSibling ?? 0)?.stayOnTop()
    } else if (event.name === 'UnmapNotify' || event.name === 'ReparentNotify') frame?.putBack()
    else if (event.name === 'DestroyNotify') frames.delete(event.wid)
  })

  return {
    expect: (id, options) => {
      const frame = new X11Frame(x11, options)
      expected.set(id, frame)
      return frame
    },
  }
}

/** Takes a window from the window manager, which would place and show it. */
function hold(x11: X11, window: number, place: Point | Rect = away): void {
  x11.client.ChangeWindowAttributes(window, { overrideRedirect: true })
  x11.client.ConfigureWindow(window, place)
  x11.client.UnmapWindow(window) // if the window manager has it already, only this makes it let go
}

class X11Frame implements Frame {
  private window: number | null = null
  private shown = false
  private resting = false
  private bounds: Point | Rect = away
  /** The keyboard was given to it since it was last shown. */
  private focused = false

  constructor(
    private readonly x11: X11,
    readonly options: FrameOptions,
  ) {}

  get handle(): bigint | null {
    return this.window === null ? null : BigInt(this.window)
  }

  appear(window: number): void {
    this.window = window
    const { width, height } = this.options.size
    hold(this.x11, window, { ...away, width: Math.round(width), height: Math.round(height) })
    void this.keepBare()
  }

  settle(): void {
    if (this.window === null) return
    this.x11.client.UnmapWindow(this.window)
    if (!this.options.overlay) this.x11.client.ChangeWindowAttributes(this.window, { overrideRedirect: false })
  }

  show({ maximised }: { maximised: boolean }): void {
    this.shown = true
    this.resting = false
    if (this.window === null) return
    const { client, atom } = this.x11
    // Hidden windows forget it. Said before the window appears, it never shows in the smaller size.
    this.setStates(maximised ? [atom._NET_WM_STATE_MAXIMIZED_HORZ, atom._NET_WM_STATE_MAXIMIZED_VERT] : [])
    client.MapWindow(this.window)
    if (this.options.overlay) this.raise()
  }

  hide(): boolean {
    this.shown = false
    this.focused = false
    if (this.window === null) return true
    const { client, root, mask } = this.x11
    client.UnmapWindow(this.window)
    // A minimised window is unmapped already. Window managers then learn from this message that it has gone for good.
    const event = { name: 'UnmapNotify', event: root, wid: this.window, fromConfigure: false }
    client.SendEvent(root, false, mask.SubstructureRedirect | mask.SubstructureNotify, event)
    return true
  }

  rest(): void {
    this.resting = true
    void this.keepResting()
  }

  raise(): void {
    if (this.window !== null) this.x11.client.ConfigureWindow(this.window, { stackMode: 0 })
  }

  focus(): void {
    const { client, root, atom } = this.x11
    if (this.window === null) return
    this.focused = true
    // No window manager looks after overlays. It moves the focus of all other windows, for a pager without asking back.
    if (this.options.overlay) client.SetInputFocus(this.window, toParent)
    else client.SendClientMessage(root, this.window, atom._NET_ACTIVE_WINDOW, 32, [pager, 0, 0])
  }

  setMouse(mouse: 'take' | 'pass'): void {
    this.cutOut('Input', mouse === 'pass')
  }

  setSeen(seen: boolean): boolean {
    return this.cutOut('Bounding', !seen)
  }

  /** Leaves nothing of the window for the eyes or for the mouse, or gives it all back. */
  private cutOut(kind: 'Input' | 'Bounding', isOut: boolean): boolean {
    const { shape } = this.x11
    if (this.window === null || !shape) return false
    if (isOut) shape.Rectangles(shape.Op.Set, shape.Kind[kind], this.window, 0, 0, [])
    else shape.Mask(shape.Op.Set, shape.Kind[kind], this.window, 0, 0, 0)
    return true
  }

  place({ x, y, width, height }: Rect): boolean {
    this.bounds = { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) }
    if (this.window !== null) this.x11.client.ConfigureWindow(this.window, this.bounds)
    return true
  }

  /** A window manager that lets go of an overlay takes it off the screen, and leaves it where it had put it. */
  putBack(): void {
    if (!this.options.overlay || this.window === null) return
    this.x11.client.ConfigureWindow(this.window, this.bounds)
    if (!this.shown) return
    this.show({ maximised: false })
    if (this.focused) this.focus()
  }

  /** Another window was put above this one. */
  stayOnTop(): void {
    if (this.options.overlay && this.shown) this.raise()
  }

  /** The browser goes by what is written there. Window managers delete it when they let go of the window. */
  async keepResting(): Promise<void> {
    if (this.window === null || !this.resting) return
    const hidden = this.x11.atom._NET_WM_STATE_HIDDEN
    const states = await numbersOf(this.x11, this.window, this.x11.atom._NET_WM_STATE)
    if (this.resting && !states.includes(hidden)) this.setStates([hidden])
  }

  private setStates(states: number[]): void {
    const { client, atom } = this.x11
    if (this.window === null) return
    client.ChangeProperty(0, this.window, atom._NET_WM_STATE, client.atoms.ATOM ?? 4, 32, states)
  }

  /** The browser writes its own wish some time after the window's creation. */
  async keepBare(): Promise<void> {
    const { client, atom } = this.x11
    if (this.window === null || !this.options.bare) return
    const hints = await this.x11.property(this.window, atom._MOTIF_WM_HINTS)
    if (hints.length >= 12 && hints.readUInt32LE(8) === 0) return
    client.ChangeProperty(0, this.window, atom._MOTIF_WM_HINTS, atom._MOTIF_WM_HINTS, 32, noDecorations)
  }
}
