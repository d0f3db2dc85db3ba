import { Keyboard, writes } from '../../hands/keyboard'
import { call, type Done, type X11 } from '../x11'
import { caughtUp } from './caught-up'
import type { Input } from './input'
import { InputMethods } from './input-methods'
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

export class XKeyboard extends Keyboard {
  private readonly keymap: Keymap
  private readonly inputMethods: InputMethods

  private constructor(
    private readonly x11: X11,
    private readonly xkb: Xkb,
    input: Input,
    private readonly windows: TopLevels,
  ) {
    super(input, () => windows.keyboardKeeper())
    this.keymap = new Keymap(x11)
    this.inputMethods = new InputMethods(x11, windows)
  }

  static async open(x11: X11, input: Input, windows: TopLevels): Promise<XKeyboard> {
    return new XKeyboard(x11, await call<Xkb>(done => x11.client.require('xkb', done)), input, windows)
  }

  override async type(text: string, signal: AbortSignal) {
    await this.readKeymap()
    return this.inputMethods.without(() => this.unlocked(() => super.type(text, signal)))
  }

  override async press(names: string[], presses: number, signal: AbortSignal) {
    const press = () => super.press(names, presses, signal)
    return names.every(name => writes(name) || /^r?shift$/.test(name)) ? this.inputMethods.without(press) : press()
  }

  async giveBack(): Promise<void> {
    if (!this.keymap.hasLent) return
    await this.readKeymap()
    await this.lend([])
  }

  protected async codesOf(names: string[]): Promise<number[]> {
    const symbols = names.map(symbolOfKey)
    if (symbols.length > 0) await this.readKeymap()
    const codes: number[] = []
    for (const [i, symbol] of symbols.entries()) {
      const stroke = await this.strokeOf(symbol, symbols)
      if (!stroke) throw new Error(`this keyboard has no key "${names[i]}"`)
      codes.push(...this.withShift(stroke))
    }
    return [...new Set(codes)]
  }

  protected async writerOf(characters: string[]): Promise<(() => void) | null> {
    const [symbol, ...coming] = characters.map(symbolOfCharacter)
    // The next field may have another input method on.
    await (characters[0] === '\t' ? this.inputMethods.switchOn() : this.inputMethods.switchOff())
    const stroke = symbol === undefined ? undefined : await this.strokeOf(symbol, coming)
    return stroke ? () => this.tap(this.withShift(stroke)) : null
  }

  /** Caps Lock, or a second layout, would turn the letters into others. */
  protected async unlocked<T>(work: () => Promise<T>): Promise<T> {
    const { xkb } = this
    const before = await call<Locks>(done => xkb.GetState(xkb.UseCoreKbd, done))
    if (!(before.lockedMods & capsLock) && before.lockedGroup === 0) return work()
    const lock = ({ lockedMods, lockedGroup }: Locks) =>
      xkb.LatchLockState(xkb.UseCoreKbd, capsLock, lockedMods & capsLock, true, lockedGroup, 0, 0, 0, 0)
    lock({ lockedMods: 0, lockedGroup: 0 })
    return work().finally(() => lock(before))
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
    await this.inputMethods.readKeymap()
  }

  private withShift({ code, shifted }: Stroke): number[] {
    const shift = shifted && this.keymap.strokeOf(symbolOfKey('shift'))
    return shift ? [shift.code, code] : [code]
  }

  /** The server tells the layout of the keyboard that spoke last, and ours may have another one than the user's. */
  private readKeymap(): Promise<void> {
    this.keys.up('key', noKey)
    return this.keymap.read()
  }
}
