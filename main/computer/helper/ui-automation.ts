import type { Point, UiaAnswer } from '../../../desktop'
import { messageOf } from '../../../shared/values'
import { log } from '../../shell'
import { HelperProcess } from './helper-process'

const startingMs = 6000
const backOffMs = 20_000

/**
 * The names of controls, as apps tell them to screen readers. An app that hangs makes the question hang, so it is put to an
 * instance of its own, and never fails.
 */
export class UiAutomation {
  private instance: { process: HelperProcess; made: number } | null = null
  private failed = false
  private quietUntil = 0

  constructor(private readonly install: () => string) {}

  elementAt({ x, y }: Point): Promise<UiaAnswer | null> {
    return this.ask('uia', [x, y])
  }

  focusedElement(): Promise<UiaAnswer | null> {
    return this.ask('focused')
  }

  /** It should answer, and doesn't. On Linux an app that tells nothing is a usual one. */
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
    if (Date.now() < this.quietUntil) return null
    const { install } = this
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
