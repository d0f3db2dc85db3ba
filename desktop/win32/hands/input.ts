/*
 * Sends keys, buttons, wheel turns and characters to Windows, and reports when the user steps in.
 * Two things notice the user: a thread that hears input, and a timer that compares the pointer
 * with the places we put it. Both end in the same notice, which stops the timer and reports once
 * until watching is begun again. What is pressed is remembered until it is lifted, so that all of
 * it can be let go together.
 */
import type { Point } from '../../api'
import type { Buttons } from '../../hands/mouse'
import {
  areButtonsSwapped,
  characterEvent,
  type InputEvent,
  keyEvent,
  mouseEvent,
  moveEvent,
  send,
} from '../calls/input'
import { isDown, placeOfKey } from '../calls/keyboard'
import { pointer } from '../calls/screen'
import { CallThread } from '../threads/thread'
import { extended } from './keys'
import type { Watching } from './watching'
import watching from './watching?thread'

type Kind = 'key' | 'button'

/** What SendInput calls them. */
const buttons = new Map([
  [1, { down: 0x2, up: 0x4, key: 0x01 }],
  [2, { down: 0x20, up: 0x40, key: 0x04 }],
  [3, { down: 0x8, up: 0x10, key: 0x02 }],
])
const pointerLookMs = 40
const [upright, across] = [0x800, 0x1000]
/**
 * Buttons 4 to 7 are wheel turns: up, down, left and right. 120 is one notch.
 */
const wheels = new Map([
  [4, { flags: upright, turn: 120 }],
  [5, { flags: upright, turn: -120 }],
  [6, { flags: across, turn: -120 }],
  [7, { flags: across, turn: 120 }],
])
const modifiers = [0xa0, 0xa1, 0xa2, 0xa3 | extended, 0xa4, 0xa5 | extended, 0x5b | extended, 0x5c | extended]

/** Makes input, and tells the user's from it. */
export class Input implements Buttons {
  private readonly held = { key: new Set<number>(), button: new Set<number>() }
  private readonly watcher = new CallThread<Watching, 'user'>(watching, () => this.noticeUser())
  private looking: NodeJS.Timeout | null = null
  /** Where we have put the pointer, last place first. */
  private places: string[] = []
  /** The next look may find it elsewhere: a move of ours can end at the edge of a screen. */
  private movedIt = false

  constructor(private readonly onUser: () => void) {
    this.liftLeftovers()
  }

  pointer = async (): Promise<Point> => pointer()

  async moveTo(to: Point): Promise<void> {
    this.putAt(to)
    this.send(moveEvent(to))
  }

  /**
   * The present place is recorded first, or a pointer at rest would pass for the user's.
   */
  async watch(): Promise<void> {
    if (this.looking) return
    this.putAt(pointer())
    this.looking = setInterval(() => this.lookAtPointer(), pointerLookMs)
    await this.watcher.call('watch')
  }

  /**
   * With swapped buttons 1 becomes 3 and 3 becomes 1; 2 and the wheel's numbers stay.
   */
  pressFor = async (meant: number): Promise<number> => (areButtonsSwapped() ? ([0, 3, 2, 1][meant] ?? meant) : meant)

  /**
   * A key already held isn't pressed again. It counts as held once sending has worked, so a
   * blocked press leaves nothing to lift.
   */
  down(kind: Kind, code: number): void {
    if (this.held[kind].has(code)) return
    this.send(eventFor(kind, code, 'down'))
    this.held[kind].add(code)
  }

  /**
   * Forgotten before it is sent, and sent even if we don't hold it: lifting leftovers needs that.
   */
  up(kind: Kind, code: number): void {
    this.held[kind].delete(code)
    this.send(eventFor(kind, code, 'up'))
  }

  /**
   * Down and up go in one call, so that no other input comes between them.
   */
  async click(code: number): Promise<void> {
    const wheel = wheels.get(code)
    if (wheel) this.send(mouseEvent(wheel.flags, undefined, wheel.turn))
    else this.send(eventFor('button', code, 'down'), eventFor('button', code, 'up'))
  }

  /** A character as such, whatever keys the user has. */
  write(character: string): void {
    // Splits into UTF-16 units, as Windows takes them: 🙂 becomes 0xD83D and 0xDE42, thus four
    // events.
    const units = character.split('').map(unit => unit.charCodeAt(0))
    this.send(...units.flatMap(unit => [characterEvent(unit, false), characterEvent(unit, true)]))
  }

  letGo(): void {
    // Buttons go first, so a drag ends while its modifier keys are still down.
    for (const kind of ['button', 'key'] as const) for (const code of this.held[kind]) this.up(kind, code)
  }

  /** Over the windows of administrators, Windows tells nobody else of the mouse. */
  private lookAtPointer(): void {
    const place = pointer()
    if (this.movedIt) this.putAt(place)
    else if (!this.places.includes(written(place))) this.noticeUser()
    this.movedIt = false
  }

  private putAt(place: Point): void {
    this.places = [written(place), ...this.places].slice(0, 100)
    this.movedIt = true
  }

  private noticeUser(): void {
    // Whoever notices second finds no timer and stays silent.
    if (!this.looking) return
    clearInterval(this.looking)
    this.looking = null
    this.onUser()
  }

  private send(...events: InputEvent[]): void {
    if (!send(...events)) throw new Error('blocked')
  }

  /** What a killed predecessor held stays down by itself. */
  private liftLeftovers(): void {
    for (const [code, { key }] of buttons) if (isDown(key)) this.up('button', code)
    for (const key of modifiers) if (isDown(key & 0xff)) this.up('key', key)
  }
}

const written = ({ x, y }: Point) => `${x} ${y}`

function eventFor(kind: Kind, code: number, way: 'down' | 'up'): InputEvent {
  if (kind === 'button') return mouseEvent(buttons.get(code)?.[way] ?? 0)
  const key = code & 0xff
  // The low byte is the key, the bit above it the extended flag: 0x1a3 gives key 0xa3, extended.
  return keyEvent(key, placeOfKey(key), { up: way === 'up', extended: (code & extended) > 0 })
}
