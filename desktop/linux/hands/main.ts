/** The program "tavrin-hands" for X11. desktop/hands.ts tells what it speaks. */
import { createInterface } from 'node:readline'
import type { HelperCommands } from '../../hands'
import { messageOf } from '../../message-of'
import { scaleOf } from '../screen'
import { connectX11 } from '../x11'
import { Input } from './input'
import { Keyboard } from './keyboard'
import { Mouse } from './mouse'
import { TopLevels } from './top-levels'

type Commands = {
  [Name in keyof HelperCommands]: (...words: string[]) => Promise<ReturnType<HelperCommands[Name]>>
}

const say = (line: object) => process.stdout.write(`${JSON.stringify(line)}\n`)
const keysIn = (word = '-') => (word === '-' ? [] : decodeURIComponent(word).split('+'))

const x11 = await connectX11()
if (!x11) throw new Error('no X display')
x11.client.on('end', () => process.exit(1))
const input = await Input.open(x11, () => say({ ev: 'user' }))
const windows = await TopLevels.open(x11)
const keyboard = await Keyboard.open(x11, input, windows)
const mouse = new Mouse(x11, input, keyboard)

let interrupted = new AbortController()
let queue: Promise<unknown> = Promise.resolve()

/** There is one pair of hands: input waits for the input before it. Its reply comes when the server has taken it. */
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

const commands: Commands = {
  hello: async () => ({
    dpi: Math.round(96 * scaleOf(String(await x11.property(x11.root, x11.atom.RESOURCE_MANAGER)))),
    admin: process.getuid?.() === 0,
  }),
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
    inTurn(signal => {
      if (mode === 'press') return keyboard.press(keysIn(keys), Number(presses), signal)
      return mode === 'down' ? keyboard.down(keysIn(keys)) : keyboard.up(keysIn(keys))
    }),
  watch: () => input.watch(),
  release() {
    interrupted.abort(new Error('interrupted'))
    interrupted = new AbortController()
    return inTurn(async () => {
      input.letGo()
      await keyboard.giveBack()
    })
  },
}

async function answer(line: string): Promise<void> {
  const [id, name = '', ...words] = line.trim().split(' ')
  if (name === 'exit') return end()
  try {
    if (!Object.hasOwn(commands, name)) throw new Error(`unknown command ${name}`)
    say({ id: Number(id), ok: true, ...(await commands[name as keyof Commands](...words)) })
  } catch (error) {
    say({ id: Number(id), ok: false, error: messageOf(error) })
  }
}

/** However it is asked to go, nothing stays pressed. */
function end(): void {
  commands.release().then(
    () => process.exit(0),
    () => {}, // a later `end` has taken over
  )
}

for (const signal of ['SIGTERM', 'SIGHUP', 'SIGINT']) process.on(signal, end)
process.stdout.on('error', end)
createInterface({ input: process.stdin })
  .on('line', line => void answer(line))
  .on('close', end)
