import { createInterface } from 'node:readline'
import type { Point } from '../api'
import { messageOf } from '../message-of'
import type { Mouse } from './mouse'
import type { Composed, HelperCommands, HelperWindow } from './protocol'

/** What each system does in its own way. */
export interface Hands {
  hello(): Promise<ReturnType<HelperCommands['hello']>>
  input: {
    /** Answers once the system has worked off all that was sent before. */
    pointer(): Promise<Point>
    /** Tells of the user's next own input. */
    watch(): Promise<void>
    letGo(): void
  }
  windows: {
    list(): Promise<HelperWindow[]>
    at(point: Point): Promise<HelperWindow | undefined>
    front(): Promise<HelperWindow | undefined>
    /** Answers whether it is in front now. */
    focus(hwnd: number): Promise<boolean>
  }
  keyboard: {
    down(keys: string[]): Promise<void>
    up(keys: string[]): Promise<void>
    press(keys: string[], presses: number, signal: AbortSignal): Promise<Composed>
    type(text: string, signal: AbortSignal): Promise<Composed & { missed: number }>
    /** Leaves the user's keyboard as it was found. */
    giveBack(): Promise<void>
  }
  mouse: Mouse
}

type Commands = {
  [Name in keyof HelperCommands]: (...words: string[]) => Promise<ReturnType<HelperCommands[Name]>>
}

export const say = (line: object) => process.stdout.write(`${JSON.stringify(line)}\n`)
const keysIn = (word = '-') => (word === '-' ? [] : decodeURIComponent(word).split('+'))

/** Works mouse and keyboard as it is asked to, until the program that asks goes. */
export function serveHands({ hello, input, windows, keyboard, mouse }: Hands): void {
  let interrupted = new AbortController()
  let queue: Promise<unknown> = Promise.resolve()

  /** There is one pair of hands: input waits for the input before it. Its reply comes when the system has taken it. */
  function inTurn<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const { signal } = interrupted
    const done = queue.then(async () => {
      signal.throwIfAborted()
      const result = await work(signal)
      await input.pointer()
      return result
    })
    queue = done.catch(() => {}) // its own request hears of it
    return done
  }

  const release = () => {
    interrupted.abort(new Error('interrupted'))
    interrupted = new AbortController()
    return inTurn(async () => {
      input.letGo()
      await keyboard.giveBack()
    })
  }

  const commands: Commands = {
    hello,
    cursor: () => input.pointer(),
    wins: async () => ({ wins: await windows.list() }),
    fore: async () => ({ win: await windows.front() }),
    at: async (x, y) => ({ win: await windows.at({ x: Number(x), y: Number(y) }) }),
    focus: async hwnd => ({ front: (await windows.focus(Number(hwnd))) ? 1 : 0 }),
    move: (x, y, ms) => inTurn(signal => mouse.glide({ x: Number(x), y: Number(y) }, Number(ms), signal)),
    button: (name, mode, count, held) => inTurn(() => mouse.button(name, mode, Number(count), keysIn(held))),
    scroll: (dx, dy, held) => inTurn(signal => mouse.scroll(Number(dx), Number(dy), keysIn(held), signal)),
    type: text => inTurn(signal => keyboard.type(decodeURIComponent(text), signal)),
    key: (mode, keys, presses = '1') =>
      inTurn<Composed>(async signal => {
        if (mode === 'press') return keyboard.press(keysIn(keys), Number(presses), signal)
        await (mode === 'down' ? keyboard.down(keysIn(keys)) : keyboard.up(keysIn(keys)))
        return {}
      }),
    watch: () => input.watch(),
    release,
  }
  serve(commands, release)
}

/** Answers requests until the program that asks goes, or wants us to. `tidyUp` comes before the end, however that comes. */
export function serve(
  commands: Record<string, (...words: string[]) => Promise<unknown>>,
  tidyUp: () => Promise<void>,
): void {
  async function answer(line: string): Promise<void> {
    const [id, name = '', ...words] = line.trim().split(' ')
    if (name === 'exit') return end()
    try {
      const command = Object.hasOwn(commands, name) && commands[name]
      if (!command) throw new Error(`unknown command ${name}`)
      say({ id: Number(id), ok: true, ...((await command(...words)) as object | undefined) })
    } catch (error) {
      say({ id: Number(id), ok: false, error: messageOf(error) })
    }
  }

  function end(): void {
    tidyUp().then(
      () => process.exit(0),
      () => {}, // a later `end` has taken over
    )
  }

  for (const signal of ['SIGTERM', 'SIGHUP', 'SIGINT']) process.on(signal, end)
  process.stdout.on('error', end)
  createInterface({ input: process.stdin })
    .on('line', line => void answer(line))
    .on('close', end)
}
