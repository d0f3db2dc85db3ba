/*
 * Gives the shared keyboard its Windows side: names become key numbers, and characters are sent as
 * such, except Enter and Tab, which are tapped as keys.
 */
import { Keyboard } from '../../hands/keyboard'
import { isLocked } from '../calls/keyboard'
import type { Input } from './input'
import { keysFor } from './keys'
import { keyboardKeeper } from './top-levels'

const capsLock = 0x14

export class WindowsKeyboard extends Keyboard {
  /** Windows' clock ticks only every 16 ms. */
  protected override readonly atOnce = 8

  constructor(private readonly input: Input) {
    super(input, keyboardKeeper)
  }

  async giveBack(): Promise<void> {} // no layout is changed

  protected async codesOf(names: string[]): Promise<number[]> {
    // A key that two names need, such as Shift, is listed once.
    return [...new Set(names.flatMap(keysFor))]
  }

  protected async writerOf([character = '']: string[]): Promise<(() => void) | null> {
    const key = { '\n': 'enter', '\t': 'tab' }[character]
    if (key) return () => this.tap(keysFor(key))
    // Control characters and lone surrogates can't be written; paired surrogates pass.
    return /[\p{Cc}\p{Cs}]/u.test(character) ? null : () => this.input.write(character)
  }

  protected async unlocked<T>(work: () => Promise<T>): Promise<T> {
    if (!isLocked(capsLock)) return work()
    this.tap([capsLock])
    // Caps lock comes back on even if the work fails.
    return work().finally(() => this.tap([capsLock]))
  }
}
