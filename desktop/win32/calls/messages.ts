import koffi from 'koffi'
import { type Handle, kernel, type Out, sure, textAt, user } from './library'

/** Windows speaks to windows. One that is never seen hears all that concerns the program. */

interface Message {
  window: Handle
  message: number
  wide: number
  long: number
}
export type Hear = (message: Message) => number | undefined

koffi.proto('intptr HearMessage(intptr window, uint32 message, uintptr wide, intptr long)')
koffi.struct('WNDCLASSEXW', {
  size: 'uint32',
  style: 'uint32',
  hear: 'HearMessage *',
  classExtra: 'int',
  windowExtra: 'int',
  instance: 'intptr',
  icon: 'intptr',
  cursor: 'intptr',
  background: 'intptr',
  menu: 'str16',
  name: 'str16',
  smallIcon: 'intptr',
})
koffi.struct('MSG', {
  window: 'intptr',
  message: 'uint32',
  wide: 'uintptr',
  long: 'intptr',
  time: 'uint32',
  at: 'POINT',
  more: 'uint32',
})
const RegisterClassExW = user<(kind: object) => number>('uint16 RegisterClassExW(WNDCLASSEXW *kind)')
const CreateWindowExW = user<(...values: (number | string | null)[]) => Handle>(
  'intptr CreateWindowExW(uint32 more, str16 kind, str16 title, uint32 style, int x, int y, int width, int height, intptr parent, intptr menu, intptr instance, void *value)',
)
const DefWindowProcW = user<(window: Handle, message: number, wide: number, long: number) => number>(
  'intptr DefWindowProcW(intptr window, uint32 message, uintptr wide, intptr long)',
)
const GetMessageW = user<(message: Partial<Message>, window: Handle, first: number, last: number) => number>(
  'int GetMessageW(_Out_ MSG *message, intptr window, uint32 first, uint32 last)',
)
const PeekMessageW = user<
  (message: Partial<Message>, window: Handle, first: number, last: number, how: number) => boolean
>('bool PeekMessageW(_Out_ MSG *message, intptr window, uint32 first, uint32 last, uint32 how)')
const TranslateMessage = user<(message: Partial<Message>) => boolean>('bool TranslateMessage(MSG *message)')
const DispatchMessageW = user<(message: Partial<Message>) => number>('intptr DispatchMessageW(MSG *message)')
const PostMessageW = user<(window: Handle, message: number, wide: number, long: number) => boolean>(
  'bool PostMessageW(intptr window, uint32 message, uintptr wide, intptr long)',
)
const PostThreadMessageW = user<(thread: number, message: number, wide: number, long: number) => boolean>(
  'bool PostThreadMessageW(uint32 thread, uint32 message, uintptr wide, intptr long)',
)
const SendMessageTimeoutW = user<
  (window: Handle, message: number, wide: number, long: number, how: number, ms: number, answer: Out<number>) => number
>(
  'intptr SendMessageTimeoutW(intptr window, uint32 message, uintptr wide, intptr long, uint32 how, uint32 ms, _Out_ uintptr *answer)',
)
export const closeWindow = user<(window: Handle) => boolean>('bool DestroyWindow(intptr window)')
const PostQuitMessage = user<(code: number) => void>('void PostQuitMessage(int code)')
const RegisterWindowMessageW = user<(name: string) => number>('uint32 RegisterWindowMessageW(str16 name)')
const RegisterHotKey = user<(window: Handle, id: number, modifiers: number, key: number) => boolean>(
  'bool RegisterHotKey(intptr window, int id, uint32 modifiers, uint32 key)',
)
const UnregisterHotKey = user<(window: Handle, id: number) => boolean>('bool UnregisterHotKey(intptr window, int id)')
const GetModuleHandleW = kernel<(name: null) => Handle>('intptr GetModuleHandleW(str16 name)')

export const currentThread = kernel<() => number>('uint32 GetCurrentThreadId()')

/** What Windows says to a window. The last three are the program's own. */
export const said = {
  quit: 0x12,
  settingChanged: 0x1a,
  mayEnd: 0x11,
  ends: 0x16,
  displayChanged: 0x7e,
  hotKey: 0x312,
  asked: 0x8000,
  icon: 0x8001,
  closeAll: 0x8002,
}

/** Names a kind of window, and who hears what Windows tells those. `hear` answers nothing to leave a message to Windows. */
export function kindOfWindow(name: string, hear: Hear): void {
  const answer = (window: Handle, message: number, wide: number, long: number) =>
    hear({ window, message, wide, long }) ?? DefWindowProcW(window, message, wide, long)
  const none = { style: 0, classExtra: 0, windowExtra: 0, icon: 0, cursor: 0, background: 0, menu: null, smallIcon: 0 }
  const size = koffi.sizeof('WNDCLASSEXW')
  const instance = GetModuleHandleW(null)
  sure(RegisterClassExW({ ...none, size, instance, name, hear: koffi.register(answer, 'HearMessage *') }), name)
}

/**
 * Makes a window that is never shown, for the thread that calls. It is no mere "message window", as those hear neither of
 * the session's end nor of a new taskbar. Told to `closeAll`, it goes and ends `workMessages`.
 */
export function unseenWindow(name: string, hear: Hear): Handle {
  kindOfWindow(name, told => {
    const answer = hear(told)
    if (told.message !== said.closeAll) return answer
    closeWindow(told.window)
    PostQuitMessage(0)
    return 0
  })
  return makeWindow(name, 0x80)
}

/** Without a title bar, and not yet to be seen. `more` are its `moreStyles`. */
export function makeWindow(kind: string, more: number): Handle {
  const popup = 0x80000000
  return sure(CreateWindowExW(more, kind, kind, popup, 0, 0, 0, 0, 0, 0, GetModuleHandleW(null), null), kind)
}

/** Works off the thread's messages until it is told to quit. */
export function workMessages(): void {
  const message: Partial<Message> = {}
  while (GetMessageW(message, 0, 0, 0) > 0) {
    TranslateMessage(message)
    DispatchMessageW(message)
  }
}

/** Works off the messages that have come so far, in a thread that has other things to do. */
export function workMessagesSoFar(): void {
  const message: Partial<Message> = {}
  while (PeekMessageW(message, 0, 0, 0, 1)) DispatchMessageW(message)
}

const [unlessItHangs, longest] = [2, 1000]

/** Never waits for whoever gets it. */
export const post = (window: Handle, message: number): boolean => PostMessageW(window, message, 0, 0)

/** Ends a dialog that a thread shows. */
export const tellToQuit = (thread: number): boolean => PostThreadMessageW(thread, said.quit, 0, 0)

/** Waits until the thread has closed its windows. Windows would go on to speak to them, when nobody is there any more. */
export const closeAll = (window: Handle): number =>
  SendMessageTimeoutW(window, said.closeAll, 0, 0, unlessItHangs, longest, [0])

/** Hands on that the thread is to quit, to whoever waits for messages further out. */
export const quitToo = (): void => PostQuitMessage(0)

/** The number of a message that programs know by a name. */
export const messageNamed = RegisterWindowMessageW

/** The text that comes with `settingChanged`. */
export const settingNamed = (long: number): string => textAt(long)

/** Takes a key from all other programs. Answers false when one of them has it. For the window's own thread only. */
export const takeKey = (window: Handle, key: number): boolean => RegisterHotKey(window, key, 0, key)
export const giveKeyBack = (window: Handle, key: number): boolean => UnregisterHotKey(window, key)
