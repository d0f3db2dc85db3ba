import koffi from 'koffi'
import type { Point } from '../../api'
import { bytesAt, type Handle, metric, user } from './library'
import { pointer } from './screen'

const SendInput = user<(count: number, events: Buffer, size: number) => number>(
  'uint32 SendInput(uint32 count, uint8 *events, int size)',
)
koffi.proto('intptr LookAtInput(int code, uintptr what, intptr about)')
const SetWindowsHookExW = user<(kind: number, look: unknown, module: Handle, thread: number) => Handle>(
  'intptr SetWindowsHookExW(int kind, LookAtInput *look, intptr module, uint32 thread)',
)
const CallNextHookEx = user<(hook: Handle, code: number, what: number, about: Handle) => number>(
  'intptr CallNextHookEx(intptr hook, int code, uintptr what, intptr about)',
)
const UnhookWindowsHookEx = user<(hook: Handle) => boolean>('bool UnhookWindowsHookEx(intptr hook)')

/** Goes with each event that we make, so that a hook can tell it from the user's. */
const ours = 0x54617672

const metrics = { buttonsSwapped: 23, left: 76, top: 77, width: 78, height: 79 }
const [mouse, keyboard] = [0, 1]
const [moves, placed, overAllMonitors] = [1, 0x8000, 0x4000]
const keyFlags = { extended: 1, up: 2, character: 4 }

/** An INPUT, ready to be sent. */
export type InputEvent = Buffer

/** `flags` as MOUSEEVENTF has them. `turn`: of the wheel, 120 for each notch. */
export function mouseEvent(flags: number, { x, y }: Point = { x: 0, y: 0 }, turn = 0): InputEvent {
  const event = Buffer.alloc(40)
  event.writeUInt32LE(mouse, 0)
  event.writeInt32LE(x, 8)
  event.writeInt32LE(y, 12)
  event.writeInt32LE(turn, 16)
  event.writeUInt32LE(flags, 20)
  event.writeUInt32LE(ours, 32)
  return event
}

/** Windows counts from 0 to 65535 over all monitors, and rounds down. */
export function moveEvent(to: Point): InputEvent {
  const share = (value: number, start: number, length: number) =>
    Math.floor(((value - metric(start)) * 65_536) / metric(length)) + 1
  const x = share(to.x, metrics.left, metrics.width)
  const y = share(to.y, metrics.top, metrics.height)
  return mouseEvent(moves | placed | overAllMonitors, { x, y })
}

/** `extended`: the key of that name beside the number pad, or on the right. */
export function keyEvent(key: number, scan: number, { up = false, extended = false } = {}): InputEvent {
  return keyboardEvent(key, scan, (up ? keyFlags.up : 0) | (extended ? keyFlags.extended : 0))
}

/** Half a character, where it takes two. No layout and no lock changes it. */
export function characterEvent(unit: number, up: boolean): InputEvent {
  return keyboardEvent(0, unit, keyFlags.character | (up ? keyFlags.up : 0))
}

function keyboardEvent(key: number, scan: number, flags: number): InputEvent {
  const event = Buffer.alloc(40)
  event.writeUInt32LE(keyboard, 0)
  event.writeUInt16LE(key, 8)
  event.writeUInt16LE(scan, 10)
  event.writeUInt32LE(flags, 12)
  event.writeUInt32LE(ours, 24)
  return event
}

/** Nothing of the user's comes in between. False when Windows refuses it, as on the lock screen. */
export const send = (...events: InputEvent[]): boolean =>
  SendInput(events.length, Buffer.concat(events), events[0]?.length ?? 0) === events.length

export const areButtonsSwapped = (): boolean => metric(metrics.buttonsSwapped) !== 0

const hooks = [
  { kind: 13, mark: 16, presses: [0x100, 0x104] }, // keys
  { kind: 14, mark: 24, presses: [0x201, 0x204, 0x207, 0x20a, 0x20b, 0x20e] }, // buttons and wheels
]
const pointerMoves = 0x200
const remembered = 100

/**
 * Answers a function that has `tell` called at each press, turn and move that is not ours, and itself answers how to end
 * that. For a thread that works off its messages: all input of the computer waits until it has looked.
 */
export function userInputWatch(tell: () => void): () => () => void {
  /** Where the pointer has been, last place first. Devices report it again while they lie still, or too late. */
  let places: string[] = []
  const lookers = hooks.map(({ kind, mark, presses }) => {
    const look = (code: number, what: number, about: Handle) => {
      if (code === 0 && (presses.includes(what) || what === pointerMoves)) {
        const event = bytesAt(about, mark + 8)
        const isOurs = event.readUInt32LE(mark) === ours
        const place = what === pointerMoves ? `${event.readInt32LE(0)} ${event.readInt32LE(4)}` : ''
        if (!isOurs && !places.includes(place)) tell()
        if (isOurs && place) places = [place, ...places].slice(0, remembered)
      }
      return CallNextHookEx(0, code, what, about)
    }
    return { kind, look: koffi.register(look, 'LookAtInput *') }
  })
  return () => {
    const { x, y } = pointer()
    places = [`${x} ${y}`]
    const set = lookers.map(({ kind, look }) => SetWindowsHookExW(kind, look, 0, 0))
    return () => set.forEach(UnhookWindowsHookEx)
  }
}
