import { setTimeout as wait } from 'node:timers/promises'
import { call, type Done, type X11 } from '../x11'
import { caughtUp } from './caught-up'
import type { Input } from './input'
import { Keymap, type Stroke } from './keymap'
import { symbolOfCharacter, symbolOfKey } from './keysyms'
import type { TopLevels } from './top-levels'

interface Xkb {
  UseCoreKbd: number
  GetState(device: number, done: Done<Locks>): void
  LatchLockState(device: number, mask: number, locked: number, setGroup: boolean, group: number, ...latches: 0[]): void
}

interface Locks {
  lockedMods: number
  /** Which of the user's layouts is on. */
  lockedGroup: number
}

const capsLock = 2
/** The lowest code, which no keyboard has. */
const noKey = 8
const betweenCharactersMs = 4
const betweenPressesMs = 30

export class Keyboard {
  private readonly keymap: Keymap

  private constructor(
    private readonly x11: X11,
    private readonly xkb: Xkb,
    private readonly input: Input,
    private readonly windows: TopLevels,
  ) {
    this.keymap = new Keymap(x11)
  }

  static async open(x11: X11, input: Input, windows: TopLevels): Promise<Keyboard> {
    return new Keyboard(x11, await call<Xkb>(done => x11.client.require('xkb', done)), input, windows)
  }

  async down(keys: string[]): Promise<void> {
    for (const code of await this.codesOf(keys)) this.input.down('key', code)
  }

  async up(keys: string[]): Promise<void> {
    for (const code of (await this.codesOf(keys)).reverse()) this.input.up('key', code)
  }

  async press(keys: string[], presses: number, signal: AbortSignal): Promise<void> {
    const codes = await this.codesOf(keys)
    const switchesApps = keys.includes('tab') && keys.some(key => /^r?(alt|win)$/.test(key))
    const sameApp = await this.windows.keyboardKeeper()
    await this.unlocked(
      keys.some(key => [...key].length === 1),
      async () => {
        for (let pressed = 0; pressed < presses; pressed++) {
          if (pressed > 0) await wait(betweenPressesMs)
          if (!switchesApps && !(await sameApp())) throw lostKeyboard(`${pressed} presses`)
          signal.throwIfAborted()
          this.tap(codes)
        }
      },
    )
  }

  async type(text: string, signal: AbortSignal): Promise<{ missed: number }> {
    const symbols = [...text.replace(/\r\n?/g, '\n')].map(symbolOfCharacter)
    await this.readKeymap()
    const sameApp = await this.windows.keyboardKeeper()
    let missed = 0
    await this.unlocked(true, async () => {
      for (const [typed, symbol] of symbols.entries()) {
        const stroke = symbol === undefined ? undefined : await this.strokeOf(symbol, symbols.slice(typed, typed + 200))
        if (!(await sameApp())) throw lostKeyboard(`${typed} characters`)
        signal.throwIfAborted() // last of all: after a stop, our own window comes to the front
        if (stroke) this.tap(this.withShift(stroke))
        else missed++
        await wait(betweenCharactersMs)
      }
    })
    return { missed }
  }

  /** Leaves the layout as it was found. */
  async giveBack(): Promise<void> {
    if (!this.keymap.hasLent) return
    await this.readKeymap()
    await this.lend([])
  }

  private tap(codes: number[]): void {
    for (const code of codes) this.input.down('key', code)
    for (const code of codes.toReversed()) this.input.up('key', code)
  }

  private async codesOf(keys: string[]): Promise<number[]> {
    const symbols = keys.map(symbolOfKey)
    if (symbols.length > 0) await this.readKeymap()
    const codes: number[] = []
    for (const [i, symbol] of symbols.entries()) {
      const stroke = await this.strokeOf(symbol, symbols)
      if (!stroke) throw new Error(`this keyboard has no key "${keys[i]}"`)
      codes.push(...this.withShift(stroke))
    }
    return [...new Set(codes)]
  }

  /** `coming`: what is typed next, and gets its codes in the same go. */
  private async strokeOf(symbol: number, coming: (number | undefined)[]): Promise<Stroke | undefined> {
    if (!this.keymap.strokeOf(symbol)) await this.lend([symbol, ...coming].filter(next => next !== undefined))
    return this.keymap.strokeOf(symbol)
  }

  /** A program looks up a key only when it gets round to it. Until then a lent code must keep its meaning. */
  private async lend(symbols: number[]): Promise<void> {
    if (this.keymap.hasLent) await caughtUp(this.x11, await this.windows.front())
    this.keymap.lend(symbols)
  }

  private withShift({ code, shifted }: Stroke): number[] {
    const shift = shifted && this.keymap.strokeOf(symbolOfKey('shift'))
    return shift ? [shift.code, code] : [code]
  }

  /** The server tells the layout of the keyboard that spoke last, and ours may have another one than the user's. */
  private readKeymap(): Promise<void> {
    this.input.up('key', noKey)
    return this.keymap.read()
  }

  /** Caps Lock, or a second layout, would turn the letters into others. */
  private async unlocked(needed: boolean, work: () => Promise<void>): Promise<void> {
    const { xkb } = this
    const before = await call<Locks>(done => xkb.GetState(xkb.UseCoreKbd, done))
    if (!needed || (!(before.lockedMods & capsLock) && before.lockedGroup === 0)) return work()
    const lock = ({ lockedMods, lockedGroup }: Locks) =>
      xkb.LatchLockState(xkb.UseCoreKbd, capsLock, lockedMods & capsLock, true, lockedGroup, 0, 0, 0, 0)
    lock({ lockedMods: 0, lockedGroup: 0 })
    await work().finally(() => lock(before))
  }
}

function lostKeyboard(after: string): Error {
  return new Error(`another app took the keyboard after ${after}; the rest was left out. Take a screenshot to see.`)
}
