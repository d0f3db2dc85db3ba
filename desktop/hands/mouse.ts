import { setTimeout as wait } from 'node:timers/promises'
import type { Point } from '../api'
import type { Hands } from './serve'

/** Buttons by number, the wheel's turns among them, as `buttons` has them from 1 on. */
export interface Buttons {
  moveTo(point: Point): Promise<void>
  down(kind: 'button', number: number): void
  up(kind: 'button', number: number): void
  /** Answers when the click has gone through. */
  click(number: number): Promise<void>
  /** Left-handed people have their buttons the other way round. */
  pressFor(meant: number): Promise<number>
}

const buttons = ['left', 'middle', 'right', 'wheel up', 'wheel down', 'wheel left', 'wheel right']
const frameMs = 12
/** Programs take presses that come all at once for one. */
const betweenPressesMs = 25

export class Mouse {
  /** Where the last move went. */
  private aim: Point | null = null
  private held: string[] = []

  constructor(
    private readonly input: Buttons & Pick<Hands['input'], 'pointer'>,
    private readonly keyboard: Pick<Hands['keyboard'], 'down' | 'up'>,
  ) {}

  /** Slow at both ends, so that the eye can follow. */
  async glide(to: Point, ms: number, signal: AbortSignal): Promise<void> {
    const from = await this.input.pointer()
    const begun = performance.now()
    for (let time = 0; time < ms; time = performance.now() - begun) {
      const share = (1 - Math.cos((Math.PI * time) / ms)) / 2
      const between = (start: number, end: number) => Math.round(start + (end - start) * share)
      await this.input.moveTo({ x: between(from.x, to.x), y: between(from.y, to.y) })
      await wait(frameMs)
      signal.throwIfAborted()
    }
    await this.input.moveTo(to)
    this.aim = to
  }

  /** With "down" the modifiers stay pressed until "up". */
  async button(name: string, mode: string, count: number, modifiers: string[]): Promise<void> {
    const code = await this.codeOf(name)
    if (mode !== 'up') await this.keyboard.down(modifiers)
    if (mode === 'down') this.held = modifiers
    if (mode === 'click') await this.click(code, count)
    else {
      await this.aimAgain()
      this.input[mode === 'down' ? 'down' : 'up']('button', code)
    }
    if (mode === 'down') return
    await this.keyboard.up([...new Set([...modifiers, ...this.held])])
    this.held = []
  }

  async scroll(dx: number, dy: number, modifiers: string[], signal: AbortSignal): Promise<void> {
    await this.keyboard.down(modifiers)
    await this.click(await this.codeOf(dx < 0 ? 'wheel left' : 'wheel right'), Math.abs(dx), signal)
    await this.click(await this.codeOf(dy < 0 ? 'wheel up' : 'wheel down'), Math.abs(dy), signal)
    await this.keyboard.up(modifiers)
  }

  private async click(code: number, count: number, signal?: AbortSignal): Promise<void> {
    for (let i = 0; i < count && !signal?.aborted; i++) {
      if (i > 0) await wait(betweenPressesMs)
      await this.aimAgain()
      await this.input.click(code)
    }
  }

  /** A hand on the mouse must not carry the press to a place that nobody has checked. */
  private async aimAgain(): Promise<void> {
    const { x, y } = await this.input.pointer()
    if (this.aim && (x !== this.aim.x || y !== this.aim.y)) await this.input.moveTo(this.aim)
  }

  private async codeOf(name: string): Promise<number> {
    if (!buttons.includes(name)) throw new Error(`unknown button ${name}`)
    return this.input.pressFor(buttons.indexOf(name) + 1)
  }
}
