import koffi from 'koffi'
import type { Point, Rect } from '../../api'
import { areaOf, type Edges, gdi, type Handle, type Out, packed, user, written } from './library'

koffi.proto('bool EachWindow(intptr window, intptr value)')
const EnumWindows = user<(each: (window: Handle) => boolean, value: number) => boolean>(
  'bool EnumWindows(EachWindow *each, intptr value)',
)
const IsWindowVisible = user<(window: Handle) => boolean>('bool IsWindowVisible(intptr window)')
const IsIconic = user<(window: Handle) => boolean>('bool IsIconic(intptr window)')
const GetWindowTextW = user<(window: Handle, text: Buffer, size: number) => number>(
  'int GetWindowTextW(intptr window, _Out_ uint8 *text, int size)',
)
const GetClassNameW = user<(window: Handle, text: Buffer, size: number) => number>(
  'int GetClassNameW(intptr window, _Out_ uint8 *text, int size)',
)
const RealGetWindowClassW = user<(window: Handle, text: Buffer, size: number) => number>(
  'uint32 RealGetWindowClassW(intptr window, _Out_ uint8 *text, uint32 size)',
)
const GetGUIThreadInfo = user<(thread: number, info: Buffer) => boolean>(
  'bool GetGUIThreadInfo(uint32 thread, _Inout_ uint8 *info)',
)
const SendMessageTimeoutW = user<
  (window: Handle, what: number, size: number, text: Buffer, how: number, ms: number, length: Out<number>) => number
>(
  'intptr SendMessageTimeoutW(intptr window, uint32 what, uintptr size, _Out_ uint8 *text, uint32 how, uint32 ms, _Out_ uintptr *length)',
)
const GetWindowRect = user<(window: Handle, place: Partial<Edges>) => boolean>(
  'bool GetWindowRect(intptr window, _Out_ RECT *place)',
)
const GetWindowThreadProcessId = user<(window: Handle, process: Out<number>) => number>(
  'uint32 GetWindowThreadProcessId(intptr window, _Out_ uint32 *process)',
)
const GetWindowLongPtrW = user<(window: Handle, what: number) => number>(
  'intptr GetWindowLongPtrW(intptr window, int what)',
)
const SetWindowLongPtrW = user<(window: Handle, what: number, value: number) => number>(
  'intptr SetWindowLongPtrW(intptr window, int what, intptr value)',
)
const SetWindowPos = user<
  (window: Handle, after: Handle, x: number, y: number, width: number, height: number, flags: number) => boolean
>('bool SetWindowPos(intptr window, intptr after, int x, int y, int width, int height, uint32 flags)')
const ShowWindowAsync = user<(window: Handle, how: number) => boolean>('bool ShowWindowAsync(intptr window, int how)')
const SetForegroundWindow = user<(window: Handle) => boolean>('bool SetForegroundWindow(intptr window)')
const GetForegroundWindow = user<() => Handle>('intptr GetForegroundWindow()')
const WindowFromPoint = user<(point: bigint) => Handle>('intptr WindowFromPoint(int64 point)')
const GetAncestor = user<(window: Handle, which: number) => Handle>('intptr GetAncestor(intptr window, uint32 which)')
const GetWindow = user<(window: Handle, which: number) => Handle>('intptr GetWindow(intptr window, uint32 which)')
const FindWindowExW = user<(parent: Handle, after: Handle, kind: string, title: null) => Handle>(
  'intptr FindWindowExW(intptr parent, intptr after, str16 kind, str16 title)',
)
export const CreateRectRgn = gdi<(left: number, top: number, right: number, bottom: number) => Handle>(
  'intptr CreateRectRgn(int left, int top, int right, int bottom)',
)
const SetWindowRgn = user<(window: Handle, region: Handle, redraw: boolean) => number>(
  'int SetWindowRgn(intptr window, intptr region, bool redraw)',
)
const SetLayeredWindowAttributes = user<(window: Handle, colour: number, opacity: number, what: number) => boolean>(
  'bool SetLayeredWindowAttributes(intptr window, uint32 colour, uint8 opacity, uint32 what)',
)
const PostMessageW = user<(window: Handle, message: number, wide: number, long: number) => boolean>(
  'bool PostMessageW(intptr window, uint32 message, uintptr wide, intptr long)',
)

const [outermost, owner] = [2, 3]
const next = 2
const placing = { noSize: 1, noMove: 2, noOrder: 4, noActivate: 0x10, newFrame: 0x20, soon: 0x4000 }
const noActivate = placing.noActivate
const asItIs = placing.noSize | placing.noMove
const longs = { style: -16, moreStyle: -20 }

/** What can be added to a window's looks and behaviour, and taken away. */
export const styles = { titleBar: 0xc00000, resizable: 0x40000, popup: -0x80000000 }
export const moreStyles = { topmost: 8, clickThrough: 0x20, tool: 0x80, layered: 0x80000, noActivate: 0x8000000 }

/** All top-level windows, top-most first, hidden ones among them. */
export function allWindows(): Handle[] {
  const found: Handle[] = []
  EnumWindows(window => found.push(window) > 0, 0)
  return found
}

export const isVisible = IsWindowVisible
export const isMinimised = IsIconic
export const titleOf = (window: Handle): string => written((text, size) => GetWindowTextW(window, text, size))
export const classOf = (window: Handle): string => written((text, size) => GetClassNameW(window, text, size), 256)

/** Programs give the system's own controls new classes; this tells which one it is at heart. */
export const realClassOf = (window: Handle): string =>
  written((text, size) => RealGetWindowClassW(window, text, size), 256)

const [aText, unlessItHangs] = [0xd, 2]
const textBox = { severalLines: 4, secret: 0x20 }

/** What stands in a plain text box of one line, also of another program. Undefined for all else. */
export function enteredIn(window: Handle): string | undefined {
  if (realClassOf(window) !== 'Edit' || styleOf(window) & (textBox.severalLines | textBox.secret)) return undefined
  const length: Out<number> = [0]
  return written((text, size) => {
    SendMessageTimeoutW(window, aText, size, text, unlessItHangs, 200, length)
    return length[0]
  })
}

/** In pixels; null when the window has gone. */
export function placeOf(window: Handle): Rect | null {
  const edges: Partial<Edges> = {}
  return GetWindowRect(window, edges) ? areaOf(edges as Edges) : null
}

export function processOf(window: Handle): number {
  const id: Out<number> = [0]
  GetWindowThreadProcessId(window, id)
  return id[0]
}

export const threadOf = (window: Handle): number => GetWindowThreadProcessId(window, [0])

/** What has the keyboard among the windows of a thread, and whether a menu takes it for now. */
export function keyboardOf(thread: number): { focus: Handle; inMenu: boolean } {
  const info = Buffer.alloc(72) // GUITHREADINFO
  info.writeUInt32LE(info.length)
  GetGUIThreadInfo(thread, info)
  return { focus: Number(info.readBigUInt64LE(16)), inMenu: (info.readUInt32LE(4) & 4) > 0 }
}

/** The innermost menu that is open in a window and takes its keys; 0 when there is none. */
export function openMenu(window: Handle): Handle {
  const thread = threadOf(window)
  const isMenu = (other: Handle) => isVisible(other) && threadOf(other) === thread && classOf(other) === '#32768'
  return keyboardOf(thread).inMenu ? (allWindows().find(isMenu) ?? 0) : 0
}

/** The window that a dialog belongs to, through all in between; the window itself when it is none. */
export const ownerOf = (window: Handle): Handle => GetAncestor(window, owner)

/** The top-level window that a click there would reach. */
export const windowAt = (point: Point): Handle => GetAncestor(WindowFromPoint(packed(point)), outermost)

/** Whether a text box there has arrows for its number, which the wheel turns as well. */
export function hasArrows(point: Point): boolean {
  const box = WindowFromPoint(packed(point))
  return realClassOf(box) === 'Edit' && classOf(GetWindow(box, next)) === 'msctls_updown32'
}

export const frontWindow = GetForegroundWindow

/** Windows only lets a program do that which the user has just worked with. Answers whether it did. */
export const toFront = (window: Handle): boolean => SetForegroundWindow(window)

/** A window's program may hang, so none of these ways to show or hide it waits for the window. */
const ways = {
  hide: 0,
  maximise: 3,
  minimise: 6,
  restore: 9,
  show: 5,
  showQuietly: 8,
  minimiseQuietly: 7,
  restoreQuietly: 4,
}
export const display = (window: Handle, how: keyof typeof ways): boolean => ShowWindowAsync(window, ways[how])

/** In pixels. */
export const place = (window: Handle, { x, y, width, height }: Rect): boolean =>
  SetWindowPos(window, 0, x, y, width, height, placing.noOrder | noActivate | placing.soon)

/** Above its neighbours; `always`: above all windows that are not so themselves. The keyboard stays where it is. */
export const raise = (window: Handle, always = false): boolean =>
  SetWindowPos(window, always ? -1 : 0, 0, 0, 0, 0, asItIs | noActivate | placing.soon)

/** Changes bits of a window's style. */
export function restyle(window: Handle, which: keyof typeof longs, add: number, remove = 0): void {
  const now = GetWindowLongPtrW(window, longs[which])
  SetWindowLongPtrW(window, longs[which], (now & ~remove) | add)
  SetWindowPos(window, 0, 0, 0, 0, 0, asItIs | placing.noOrder | noActivate | placing.newFrame | placing.soon)
}

/** The first window of a class within another. */
export const partOf = (window: Handle, kind: string): Handle => FindWindowExW(window, 0, kind, null)

/** Leaves nothing of a window but this part, in pixels from its own corner. */
export const showOnly = (window: Handle, { x, y, width, height }: Rect): boolean =>
  SetWindowRgn(window, CreateRectRgn(x, y, x + width, y + height), true) !== 0

/** Gives clicks on it to what lies below. */
export function letClicksThrough(window: Handle, through: boolean): void {
  const { layered, clickThrough } = moreStyles
  restyle(window, 'moreStyle', through ? layered | clickThrough : 0, through ? 0 : layered | clickThrough)
  if (through) SetLayeredWindowAttributes(window, 0, 255, 2) // such a window isn't drawn before this
}

export const styleOf = (window: Handle): number => GetWindowLongPtrW(window, longs.style)

export const hasStyle = (window: Handle, style: number): boolean =>
  (GetWindowLongPtrW(window, longs.style) & style) === style

/** Whether it has any of these, which `moreStyles` names. */
export const hasAny = (window: Handle, ...more: number[]): boolean =>
  more.some(style => (GetWindowLongPtrW(window, longs.moreStyle) & style) === style)

/** As a click on its cross does: the program may ask first, or refuse. */
export const close = (window: Handle): boolean => PostMessageW(window, 0x10, 0, 0)
