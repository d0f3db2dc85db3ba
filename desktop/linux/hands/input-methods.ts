import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Composed } from '../../hands/protocol'
import type { Bus } from '../bus'
import { call, numbersOf, type X11 } from '../x11'
import { caughtUp, comeToRest } from './caught-up'
import type { TopLevels } from './top-levels'

/** A program that makes other text of the keys, such as Chinese of pinyin. */
interface InputMethod {
  /** What is on in the field that has the keyboard. Null when keys arrive as they are. Fails when it doesn't run. */
  mode(): Promise<string | null>
  /** Fails when it can't be. */
  switchOff(): Promise<unknown>
  switchOn(mode: string): Promise<unknown>
  /** Each field has a mode of its own. */
  byField: boolean
}

function fcitx(bus: Bus): InputMethod {
  const service = 'org.fcitx.Fcitx5'
  const controller = { service, path: '/controller', interface: 'org.fcitx.Fcitx.Controller1' }
  const toggle = () => bus.call(controller, 'Toggle')
  async function mode(): Promise<string | null> {
    if (!(await bus.connection.nameHasOwner(service))) throw new Error('not running') // a call would start it
    const current = await bus.call<string>(controller, 'CurrentInputMethod')
    const group = await bus.call<string>(controller, 'CurrentInputMethodGroup')
    const [layout] = await bus.call<[string]>(controller, 'InputMethodGroupInfo', 's', group)
    return current === '' || current === `keyboard-${layout}` ? null : current
  }
  return {
    mode,
    async switchOff() {
      await toggle()
      if ((await mode()) === null) return
      await toggle()
      throw new Error('it has nothing to switch to')
    },
    switchOn: toggle,
    byField: true,
  }
}

const run = async (command: string, ...args: string[]) =>
  (await promisify(execFile)(command, args, { timeout: 3000 })).stdout.trim()

/** "ibus engine" would change the keyboard's layout too, and Node can't open the socket of its bus. */
async function setEngine(engine: string): Promise<void> {
  const [name, bus] = ['org.freedesktop.IBus', await run('ibus', 'address')]
  const words = [`--dest=${name}`, '/org/freedesktop/IBus', `${name}.SetGlobalEngine`, `string:${engine}`]
  await run('dbus-send', `--bus=${bus}`, '--print-reply', ...words)
}

const ibus: InputMethod = {
  async mode() {
    const engine = await run('ibus', 'engine')
    return engine.startsWith('xkb:') ? null : engine
  },
  switchOff: () => setEngine('xkb:us::eng'),
  switchOn: setEngine,
  byField: false,
}

/** Switches the user's input methods off while we type, and on again. */
export class InputMethods {
  private known: Promise<Record<string, InputMethod>> | undefined
  /** Whether there are any. */
  private some = false
  /** What was on before, and in which window. Null while all is as the user has it. */
  private off: { methods: [InputMethod, mode: string][]; window: number | undefined } | null = null
  private composedBy: string | undefined
  /** The processes to which X's programs send their keys. */
  private servers: number[] = []

  constructor(
    private readonly x11: X11,
    private readonly windows: TopLevels,
  ) {}

  async without<T extends Composed>(work: () => Promise<T>): Promise<T> {
    this.some = false
    this.composedBy = undefined
    try {
      await this.switchOff()
      return { ...(await work()), composedBy: this.composedBy }
    } finally {
      await this.switchOn()
    }
  }

  async switchOff(): Promise<void> {
    if (this.off) return
    this.off = { methods: [], window: this.some ? await this.catchUp() : (await this.windows.front())?.hwnd }
    this.known ??= openKnown()
    const unknown = new Set(await this.listed())
    for (const [name, method] of Object.entries(await this.known)) {
      const mode = await method.mode().catch(() => undefined)
      if (mode === undefined) continue
      this.some = true
      unknown.delete(name)
      if (mode === null) continue
      await method.switchOff().then(
        () => this.off?.methods.push([method, mode]),
        () => (this.composedBy = mode),
      )
    }
    for (const name of unknown) this.composedBy = name
  }

  async switchOn(): Promise<void> {
    const { off } = this
    this.off = null
    if (!off?.methods.length) return
    const window = await this.catchUp()
    for (const [method, mode] of off.methods) {
      if (window === off.window || !method.byField) await method.switchOn(mode).catch(() => {}) // it has ended meanwhile
    }
  }

  /** Keys that are new to them are lost, even while they are switched off. */
  async readKeymap(): Promise<void> {
    if (this.servers.length > 0) await comeToRest(this.x11, this.servers)
  }

  /** What was typed must have gone to them and back before they change. */
  private async catchUp(): Promise<number | undefined> {
    const front = await this.windows.front()
    await caughtUp(this.x11, front)
    await comeToRest(this.x11, [front?.pid ?? 0, ...this.servers])
    return front?.hwnd
  }

  /** The names of those that X knows of. */
  private async listed(): Promise<string[]> {
    const { client, root, atom } = this.x11
    const names: string[] = []
    this.servers = []
    for (const server of await numbersOf(this.x11, root, atom.XIM_SERVERS)) {
      const name = await call<string>(done => client.GetAtomName(server, done))
      const owner = await call<number>(done => client.GetSelectionOwner(server, done))
      if (!owner) continue // it has ended
      names.push(name.replace('@server=', ''))
      this.servers.push(await this.windows.processOf(owner))
    }
    return names
  }
}

async function openKnown(): Promise<Record<string, InputMethod>> {
  const { Bus } = await import('../bus')
  const bus = await Bus.open()
  return { ibus, ...(bus && { fcitx: fcitx(bus) }) }
}
