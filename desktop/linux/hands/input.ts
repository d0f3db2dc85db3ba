import { setTimeout as wait } from 'node:timers/promises'
import type { Event } from 'x11'
import type { Point } from '../../api'
import { call, type Done, type X11 } from '../x11'

interface XTest {
  FakeInput(type: number, detail: number, delay: number, window: number, x: number, y: number): void
}

interface XInput {
  AllDevices: number
  AllMasterDevices: number
  XIQueryDevice(device: number, done: Done<{ deviceId: number; name: string }[]>): void
  XISelectEvents(window: number, mask: { deviceId: number; mask: string[] }): void
}

/** Numbers of the events to fake, and the name under which a press comes back. */
const kinds = {
  key: { down: 2, up: 3, echo: 'XIRawKeyPress' },
  button: { down: 4, up: 5, echo: 'XIRawButtonPress' },
}
const motion = { type: 6, echo: 'XIRawMotion' }
type Kind = keyof typeof kinds

/** An echo that never came must not swallow the user's input for ever. */
const echoPatienceMs = 3000
const clickPatienceMs = 300
const pointerLookMs = 40

/**
 * Makes input, and tells the user's from it. The device alone can't: a remote desktop types through the same one as we
 * do. So every event that we make is counted, and has to come back.
 */
export class Input {
  private readonly held = { key: new Set<number>(), button: new Set<number>() }
  /** When we made the events that have not come back yet. */
  private readonly echoes = new Map<string, number[]>()
  private watching: NodeJS.Timeout | null = null
  /** Where the pointer should be. Null after a move of ours, which the server may have cut short at a screen's edge. */
  private rest: Point | null = null
  private moves = 0
  private onButtonUp: (() => void) | undefined

  private constructor(
    private readonly x11: X11,
    private readonly xtest: XTest,
    private readonly fakeDevices: number[],
    private readonly onUser: () => void,
  ) {
    x11.client.on('event', event => {
      if (event.name === 'XIRawButtonRelease') this.onButtonUp?.()
      else if (event.name.startsWith('XIRaw') && !this.isOwn(event)) this.noticeUser()
    })
  }

  static async open(x11: X11, onUser: () => void): Promise<Input> {
    const xtest = await call<XTest>(done => x11.client.require('xtest', done))
    const xinput = await call<XInput>(done => x11.client.require('xinput', done))
    const devices = await call<{ deviceId: number; name: string }[]>(done =>
      xinput.XIQueryDevice(xinput.AllDevices, done),
    )
    const fakeDevices = devices.filter(({ name }) => name.includes('XTEST')).map(({ deviceId }) => deviceId)
    const mask = ['RawKeyPress', 'RawButtonPress', 'RawButtonRelease', 'RawMotion']
    xinput.XISelectEvents(x11.root, { deviceId: xinput.AllMasterDevices, mask })
    const input = new Input(x11, xtest, fakeDevices, onUser)
    await input.liftLeftovers()
    return input
  }

  /** Answers once the server has worked off all that was sent before. */
  async pointer(): Promise<Point> {
    const { rootX, rootY } = await this.askPointer()
    return { x: rootX, y: rootY }
  }

  async moveTo({ x, y }: Point): Promise<void> {
    await this.lookAtPointer()
    this.moves++
    this.rest = null
    this.expect(`${motion.echo} 0`)
    this.xtest.FakeInput(motion.type, 0, 0, this.x11.root, x, y)
    this.rest = await this.pointer()
  }

  down(kind: Kind, code: number): void {
    if (this.held[kind].has(code)) return
    this.held[kind].add(code)
    this.expect(`${kinds[kind].echo} ${code}`)
    this.xtest.FakeInput(kinds[kind].down, code, 0, 0, 0, 0)
  }

  up(kind: Kind, code: number): void {
    this.held[kind].delete(code)
    this.xtest.FakeInput(kinds[kind].up, code, 0, 0, 0, 0)
  }

  /**
   * Answers when the click has gone through. A window manager holds every press back to look at it, and a busy one loses
   * those that queue up behind it.
   */
  async click(code: number): Promise<void> {
    const through = new Promise<void>(resolve => (this.onButtonUp = resolve))
    this.down('button', code)
    this.up('button', code)
    await Promise.race([through, wait(clickPatienceMs)])
  }

  async pressFor(meant: number): Promise<number> {
    const mapping = await call<number[]>(done => this.x11.client.GetPointerMapping(done))
    return mapping.indexOf(meant) + 1 || meant
  }

  letGo(): void {
    for (const kind of ['button', 'key'] as const) for (const code of this.held[kind]) this.up(kind, code)
  }

  async watch(): Promise<void> {
    if (this.watching) return
    this.rest = await this.pointer()
    this.watching ??= setInterval(() => void this.lookAtPointer(), pointerLookMs)
  }

  /** Some remote desktops put the pointer in its place without any event. */
  private async lookAtPointer(): Promise<void> {
    const { rest, moves } = this
    if (!this.watching || !rest) return
    const { x, y } = await this.pointer()
    if (moves === this.moves && (x !== rest.x || y !== rest.y)) this.noticeUser()
  }

  private noticeUser(): void {
    if (!this.watching) return
    clearInterval(this.watching)
    this.watching = null
    this.onUser()
  }

  private expect(echo: string): void {
    this.echoes.set(echo, [...this.awaited(echo), Date.now()])
  }

  private isOwn({ name, detail = 0, sourceId = 0 }: Event): boolean {
    if (!this.fakeDevices.includes(sourceId)) return false
    const echo = `${name} ${detail}`
    const [first, ...others] = this.awaited(echo)
    this.echoes.set(echo, others)
    return first !== undefined
  }

  private awaited(echo: string): number[] {
    return (this.echoes.get(echo) ?? []).filter(made => Date.now() - made < echoPatienceMs)
  }

  /** What a killed predecessor held stays down by itself. The keys of real devices don't mind being lifted on ours. */
  private async liftLeftovers(): Promise<void> {
    const { keyMask } = await this.askPointer()
    if (keyMask & 0x700) for (const button of [1, 2, 3]) this.up('button', button)
    const keys = await call<Buffer>(done => this.x11.client.QueryKeymap(done))
    for (let code = 8; code < 256; code++) if ((keys[code >> 3] ?? 0) & (1 << (code & 7))) this.up('key', code)
  }

  private askPointer() {
    const { client, root } = this.x11
    return call<{ rootX: number; rootY: number; keyMask: number }>(done => client.QueryPointer(root, done))
  }
}
