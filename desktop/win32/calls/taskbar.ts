import koffi from 'koffi'
import type { Point } from '../../api'
import { type Handle, shell, user } from './library'
import { pointer } from './screen'

koffi.struct('NOTIFYICONDATAW', {
  size: 'uint32',
  window: 'intptr',
  id: 'uint32',
  flags: 'uint32',
  message: 'uint32',
  icon: 'intptr',
  tip: koffi.array('char16', 128),
  state: 'uint32',
  stateMask: 'uint32',
  text: koffi.array('char16', 256),
  version: 'uint32',
  title: koffi.array('char16', 64),
  kind: 'uint32',
  guid: koffi.array('uint8', 16),
  noticeIcon: 'intptr',
})
const Shell_NotifyIconW = shell<(what: number, icon: object) => boolean>(
  'bool Shell_NotifyIconW(uint32 what, NOTIFYICONDATAW *icon)',
)
const CreatePopupMenu = user<() => Handle>('intptr CreatePopupMenu()')
const AppendMenuW = user<(menu: Handle, flags: number, id: number, text: string | null) => boolean>(
  'bool AppendMenuW(intptr menu, uint32 flags, uintptr id, str16 text)',
)
const TrackPopupMenu = user<
  (menu: Handle, flags: number, x: number, y: number, unused: number, window: Handle, part: null) => number
>('int TrackPopupMenu(intptr menu, uint32 flags, int x, int y, int unused, intptr window, void *part)')
const DestroyMenu = user<(menu: Handle) => boolean>('bool DestroyMenu(intptr menu)')
const SetForegroundWindow = user<(window: Handle) => boolean>('bool SetForegroundWindow(intptr window)')

const orders = { add: 0, change: 1, remove: 2 }
const parts = { message: 1, icon: 2, tip: 4, notice: 16 }
const noticeKinds = { ownIcon: 4, silent: 16, largeIcon: 32 }

/** What Windows sends to the icon's window, in the message's second value. */
export const iconEvents = { click: 0x202, menu: 0x205, noticeGone: 0x403, noticeLate: 0x404, noticeClick: 0x405 }

const cut = (text: string, length: number) => (text.length > length ? `${text.slice(0, length - 1)}…` : text)

/** The program's icon beside the clock. `window` gets `message` for all that happens to it. */
export class TaskbarIcon {
  constructor(
    private readonly window: Handle,
    private readonly message: number,
  ) {}

  /** Anew also after the taskbar has started again. */
  put(icon: Handle, tip: string): boolean {
    const flags = parts.message | parts.icon | parts.tip
    const look = { icon, tip: cut(tip, 127) }
    return this.tell(orders.add, flags, look) || this.tell(orders.change, flags, look)
  }

  rename(tip: string): boolean {
    return this.tell(orders.change, parts.tip, { tip: cut(tip, 127) })
  }

  remove(): boolean {
    return this.tell(orders.remove, 0, {})
  }

  /** A notice that comes from the icon. A new one takes the place of the last. */
  notify({ title, text, icon, silent }: { title: string; text: string; icon: Handle; silent: boolean }): boolean {
    const { ownIcon, largeIcon, silent: quiet } = noticeKinds
    const kind = (icon ? ownIcon | largeIcon : 0) | (silent ? quiet : 0)
    // Without a text there is no notice.
    const words = { title: cut(title, 63), text: cut(text, 255) || ' ' }
    return this.tell(orders.change, parts.notice, { ...words, kind, noticeIcon: icon })
  }

  private tell(order: number, flags: number, more: object): boolean {
    const { window, message } = this
    const empty = { icon: 0, tip: '', state: 0, stateMask: 0, text: '', version: 0, title: '', kind: 0, noticeIcon: 0 }
    const size = koffi.sizeof('NOTIFYICONDATAW')
    const guid = new Uint8Array(16)
    return Shell_NotifyIconW(order, { size, window, id: 1, flags, message, guid, ...empty, ...more })
  }
}

export interface MenuLine {
  /** A line without one parts the others. */
  label?: string
  enabled?: boolean
}

/** Opens a menu at the pointer, and waits. Answers the position of the line that was chosen, or -1. */
export function chooseFromMenu(window: Handle, lines: MenuLine[], { x, y }: Point = pointer()): number {
  const [grey, separator, answerIt, rightButtonToo] = [1, 0x800, 0x100, 2]
  const menu = CreatePopupMenu()
  lines.forEach(({ label, enabled = true }, index) => {
    const text = label?.replaceAll('&', '&&') ?? null // one alone underlines the letter after it
    AppendMenuW(menu, text === null ? separator : enabled ? 0 : grey, index + 1, text)
  })
  SetForegroundWindow(window) // else the menu stays when the user clicks elsewhere
  const chosen = TrackPopupMenu(menu, answerIt | rightButtonToo, x, y, 0, window, null)
  DestroyMenu(menu)
  return chosen - 1
}
