import { readlink } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { Point } from '../../api'
import type { HelperWindow } from '../../hands/protocol'
import { call, type Done, numbersOf, type X11 } from '../x11'
import { isGlass, outlineOf } from './outline'

interface Resources {
  QueryClientIds(wanted: { client: number; mask: number }[], done: Done<{ value: number[] }[]>): void
}

/** A child of the root. The window manager's frames have a program's window inside; menus stand for themselves. */
interface TopLevel {
  frame: number
  win: HelperWindow
  /** The window that it is a dialog or a menu of. */
  owner: number | undefined
}

const viewable = 2
const inputOnly = 2
const iconic = 3
const followsPointer = 1
const processId = 2
/** The kind of program that speaks for the user. */
const pager = 2
const alreadyGrabbed = 1

const middleOf = ({ x, y, w, h }: HelperWindow): Point => ({ x: Math.round(x + w / 2), y: Math.round(y + h / 2) })

/** The windows on the screen, with the menus and tooltips that no window manager lists. */
export class TopLevels {
  /** A window of ours that is never shown. */
  private unseen: number | undefined

  private constructor(
    private readonly x11: X11,
    private readonly resources: Resources | null,
  ) {}

  static async open(x11: X11): Promise<TopLevels> {
    return new TopLevels(x11, await call<Resources>(done => x11.client.require('res', done)).catch(() => null))
  }

  async list(): Promise<HelperWindow[]> {
    return (await this.all()).map(({ win }) => win)
  }

  async at(point: Point): Promise<HelperWindow | undefined> {
    const frame = await this.frameAt(point)
    return (await this.all()).find(top => top.frame === frame)?.win
  }

  async front(): Promise<HelperWindow | undefined> {
    const frame = await this.focusedFrame()
    const all = await this.all()
    const win = all.find(top => top.frame === frame && !top.win.ghost)?.win
    if (!win) return undefined
    const taker = await this.takerOfKeys(win, all)
    if (taker) return taker
    // A lock screen covers everything and takes all keys, but leaves the focus where it was.
    const above = await this.frameAt(middleOf(win))
    const cover = all.find(top => top.frame === above && top.win.popup)?.win
    return cover && cover.cls !== win.cls && cover.w >= win.w && cover.h >= win.h ? cover : win
  }

  async focus(window: number): Promise<boolean> {
    const { client, root, atom } = this.x11
    client.SendClientMessage(root, window, atom._NET_ACTIVE_WINDOW, 32, [pager, 0, 0])
    let isFront = false
    for (const end = Date.now() + 1200; Date.now() < end; ) {
      isFront = (await this.front())?.hwnd === window
      if (isFront && (await this.isUnfolded(window))) return true
      await wait(20)
    }
    return isFront
  }

  /**
   * Some window managers let a minimised window fly to its place as a mere title bar. It has the focus by then, but a
   * press on where it will be misses it.
   */
  private async isUnfolded(window: number): Promise<boolean> {
    const heightOf = async (id: number) =>
      (await call<{ height: number }>(done => this.x11.client.GetGeometry(id, done))).height
    const frame = await this.frameOf(window)
    if (frame === undefined) return false
    const [outer, inner] = await Promise.all([heightOf(frame), heightOf(window)])
    return outer >= inner
  }

  /** Answers a quick test of whether the app that has the keyboard now still has it. */
  async keyboardKeeper(): Promise<() => Promise<boolean>> {
    let focus = await this.focused()
    const first = await this.front()
    return async () => {
      const [before, grabbed] = [focus, await this.isKeyboardGrabbed()]
      focus = await this.focused()
      if (focus === before && !grabbed) return true
      const now = await this.front()
      return now?.cls === first?.cls && now?.pid === first?.pid
    }
  }

  /** A launcher, or a menu of the desktop, grabs the keyboard and leaves the focus where it was. */
  private async takerOfKeys(focused: HelperWindow, all: TopLevel[]): Promise<HelperWindow | undefined> {
    if (!(await this.isKeyboardGrabbed())) return undefined
    for (const { frame, win } of all.filter(({ win }) => win.popup && !win.ghost)) {
      if ((await this.frameAt(middleOf(win))) === frame) return win.cls === focused.cls ? undefined : win
    }
    return undefined
  }

  /** A grab for a window that is not shown always fails, and the server tells why. */
  private async isKeyboardGrabbed(): Promise<boolean> {
    const { client, root } = this.x11
    if (this.unseen === undefined) client.CreateWindow((this.unseen = client.AllocID()), root, 0, 0, 1, 1)
    const { unseen } = this
    return (await call<number>(done => client.GrabKeyboard(unseen, 0, 0, 1, 1, done))) === alreadyGrabbed
  }

  /** Top-most first. */
  private async all(): Promise<TopLevel[]> {
    const { root, atom } = this.x11
    const [{ children }, managed] = await Promise.all([
      this.tree(root),
      numbersOf(this.x11, root, atom._NET_CLIENT_LIST),
    ])
    const frames = await Promise.all(managed.map(window => this.frameOf(window)))
    const described = children.reverse().map(
      frame => this.describe(frame, managed[frames.indexOf(frame)]).catch(() => null), // it has just gone
    )
    const all = (await Promise.all(described)).filter(top => top !== null)
    return all.map(top => ({ ...top, win: { ...top.win, cls: this.mainWindowOf(top, all).win.cls } }))
  }

  private async describe(frame: number, managed: number | undefined): Promise<TopLevel | null> {
    const { client, atom, property } = this.x11
    const { mapState, klass } = await call<{ mapState: number; klass: number }>(done =>
      client.GetWindowAttributes(frame, done),
    )
    if (!managed && mapState !== viewable) return null
    const hwnd = managed ?? frame
    const [outline, names, title, oldTitle, [state], [owner], states, [type], glass, pid] = await Promise.all([
      outlineOf(this.x11, frame, hwnd),
      property(hwnd, atom.WM_CLASS),
      property(hwnd, atom._NET_WM_NAME),
      property(hwnd, atom.WM_NAME),
      numbersOf(this.x11, hwnd, atom.WM_STATE),
      numbersOf(this.x11, hwnd, atom.WM_TRANSIENT_FOR),
      numbersOf(this.x11, hwnd, atom._NET_WM_STATE),
      numbersOf(this.x11, hwnd, atom._NET_WM_WINDOW_TYPE),
      isGlass(this.x11, hwnd),
      this.processOf(hwnd),
    ])
    const isNormal = !owner && (!type || type === atom._NET_WM_WINDOW_TYPE_NORMAL)
    const win: HelperWindow = {
      hwnd,
      pid,
      exe: await readlink(`/proc/${pid}/exe`).catch(() => ''), // another user's, or on another computer
      cls: String(names).split('\0')[1] ?? '',
      title: String(title) || oldTitle.toString('latin1'),
      desc: '',
      ...outline,
      min: mapState !== viewable || (managed !== undefined && state === iconic),
      ghost: klass === inputOnly || (!managed && (outline.x + outline.w <= 0 || outline.y + outline.h <= 0)),
      admin: 0,
      ...(!managed && { popup: true }),
      ...(glass && { glass }),
      ...(managed && !isNormal && !states.includes(atom._NET_WM_STATE_MODAL) && { aside: true }),
    }
    return { frame, win, owner }
  }

  /** Dialogs and menus often have another class than their app, or none. Only a window of their own program counts. */
  private mainWindowOf(top: TopLevel, all: TopLevel[]): TopLevel {
    const programOf = ({ win }: TopLevel) => win.hwnd & ~this.x11.client.display.resource_mask
    const others = all.filter(other => other !== top && programOf(other) === programOf(top))
    const owner =
      others.find(({ win }) => win.hwnd === top.owner) ??
      (top.win.popup ? others.find(({ win }) => !win.popup && !win.min) : undefined)
    return owner ? this.mainWindowOf(owner, others) : top
  }

  async processOf(window: number): Promise<number> {
    const wanted = [{ client: window, mask: processId }]
    const { resources } = this
    const known = resources && (await call<{ value: number[] }[]>(done => resources.QueryClientIds(wanted, done)))
    return known?.[0]?.value[0] ?? (await numbersOf(this.x11, window, this.x11.atom._NET_WM_PID))[0] ?? 0
  }

  private async focused(): Promise<number> {
    return (await call<{ focus: number }>(done => this.x11.client.GetInputFocus(done))).focus
  }

  private async focusedFrame(): Promise<number | undefined> {
    const { client, root } = this.x11
    const focus = await this.focused()
    if (focus !== followsPointer && focus !== root) return this.frameOf(focus)
    const { rootX, rootY } = await call<{ rootX: number; rootY: number }>(done => client.QueryPointer(root, done))
    return this.frameAt({ x: rootX, y: rootY })
  }

  /** The server knows best: it minds holes in windows, and windows that let clicks pass. */
  private async frameAt({ x, y }: Point): Promise<number> {
    const { client, root } = this.x11
    return (await call<{ child: number }>(done => client.TranslateCoordinates(root, root, x, y, done))).child
  }

  private async frameOf(window: number): Promise<number | undefined> {
    const tree = await this.tree(window).catch(() => null) // it has just gone
    if (!tree) return undefined
    return tree.parent === this.x11.root ? window : this.frameOf(tree.parent)
  }

  private tree(window: number) {
    return call<{ parent: number; children: number[] }>(done => this.x11.client.QueryTree(window, done))
  }
}
