import type { Point, UiaAnswer } from '../../../desktop'
import { messageOf } from '../../../shared/values'
import { log } from '../../shell'
import { HelperProcess } from './helper-process'

const startingMs = 6000
const backOffMs = 20_000

/**
 * The names of controls, which only Windows tells. An app that hangs makes the question hang, so it is put to an instance
 * of its own, and never fails.
 */
export class UiAutomation {
  private instance: { process: HelperProcess; made: number } | null = null
  private failed = false
  private quietUntil = 0

  /** Null where the system has no such thing. */
  constructor(private readonly install: (() => string) | null) {}

  elementAt({ x, y }: Point): Promise<UiaAnswer | null> {
    return this.ask('uia', [x, y])
  }

  focusedElement(): Promise<UiaAnswer | null> {
    return this.ask('focused')
  }

  /** UI Automation should answer on this system, and doesn't. */
  get unavailable(): boolean {
    return this.failed || Date.now() < this.quietUntil
  }

  warm(): void {
    if (!this.instance) void this.focusedElement()
  }

  async stop(): Promise<void> {
    await this.instance?.process.stop()
  }

  private async ask(command: string, args: number[] = []): Promise<UiaAnswer | null> {
    const { install } = this
    if (!install || Date.now() < this.quietUntil) return null
    this.instance ??= { process: new HelperProcess({ install, args: ['--uia'] }), made: Date.now() }
    const { process, made } = this.instance
    try {
      const reply = await process.ask(command, args, Date.now() - made < startingMs ? 4500 : 2000)
      this.failed = !reply.ok && reply.error === 'uia'
      return reply.ok ? (reply as UiaAnswer) : null
    } catch (error) {
      log('hands: ui automation', command, messageOf(error))
      process.kill()
      this.instance = null
      this.failed = true
      this.quietUntil = Date.now() + backOffMs
      return null
    }
  }
}
