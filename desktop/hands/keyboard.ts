import { setTimeout as wait } from 'node:timers/promises'
import type { Composed } from './protocol'
import type { Hands } from './serve'

/** Presses keys by the system's numbers for them. */
export interface Keys {
  down(kind: 'key', code: number): void
  up(kind: 'key', code: number): void
}

/** What these keys write depends on locks and layouts. */
const marks = 'space plus minus equal comma period slash backslash semicolon quote bracketleft bracketright grave'
export const writes = (name: string) => [...name].length === 1 || marks.split(' ').includes(name)

const betweenWritingMs = 4
const betweenPressesMs = 30

/** Works in the app that has the keyboard, and in no other that takes it meanwhile. */
export abstract class Keyboard implements Required<Hands['keyboard']> {
  /** How many characters are written in one go. */
  protected readonly atOnce: number = 1

  constructor(
    protected readonly keys: Keys,
    /** Answers a quick test of whether the app that has the keyboard now still has it. */
    private readonly keyboardKeeper: () => Promise<() => Promise<boolean>>,
  ) {}

  /** The system's numbers, in the order in which they are pressed. */
  protected abstract codesOf(names: string[]): Promise<number[]>
  /** Answers what writes the first of these characters, which are written one after the other. Null if nothing can. */
  protected abstract writerOf(characters: string[]): Promise<(() => void) | null>
  /** Works while no lock of the keyboard turns letters into others. */
  protected abstract unlocked<T>(work: () => Promise<T>): Promise<T>
  /** Leaves the user's keyboard as it was found. */
  abstract giveBack(): Promise<void>

  async down(names: string[]): Promise<void> {
    for (const code of await this.codesOf(names)) this.keys.down('key', code)
  }

  async up(names: string[]): Promise<void> {
    for (const code of (await this.codesOf(names)).reverse()) this.keys.up('key', code)
  }

  async press(names: string[], presses: number, signal: AbortSignal): Promise<Composed> {
    const codes = await this.codesOf(names)
    const switchesApps = names.includes('tab') && names.some(name => /^r?(alt|win)$/.test(name))
    const sameApp = await this.keyboardKeeper()
    const work = async () => {
      for (let pressed = 0; pressed < presses; pressed++) {
        if (pressed > 0) await wait(betweenPressesMs)
        if (!switchesApps && !(await sameApp())) throw lostKeyboard(`${pressed} presses`)
        signal.throwIfAborted()
        this.tap(codes)
      }
    }
    await (names.some(writes) ? this.unlocked(work) : work())
    return {}
  }

  async type(text: string, signal: AbortSignal): Promise<Composed & { missed: number }> {
    const characters = [...text.replace(/\r\n?/g, '\n')]
    const sameApp = await this.keyboardKeeper()
    let missed = 0
    for (const typed of characters.keys()) {
      const write = await this.writerOf(characters.slice(typed, typed + 200))
      if (!(await sameApp())) throw lostKeyboard(`${typed} characters`)
      // Last of all: after a stop, our own window comes to the front.
      if (signal.aborted) throw new Error(`interrupted after ${typed} characters`)
      if (write) write()
      else missed++
      if ((typed + 1) % this.atOnce === 0) await wait(betweenWritingMs)
    }
    return { missed }
  }

  protected tap(codes: number[]): void {
    for (const code of codes) this.keys.down('key', code)
    for (const code of codes.toReversed()) this.keys.up('key', code)
  }
}

function lostKeyboard(after: string): Error {
  return new Error(`another app took the keyboard after ${after}; the rest was left out. Take a screenshot to see.`)
}
