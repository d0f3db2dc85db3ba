import type { HelperWindow, Point, UiaAnswer, UiaShown } from '../../../desktop'
import { messageOf } from '../../../shared/basics/values'
import { log } from '../../shell'
import { HelperProcess } from './helper-process'

const startingMs = 6000
const backOffMs = 20_000
const largeKeptMs = 5000

/**
 * The names of controls, as apps tell them to screen readers. An app that hangs makes the question hang, so it is put to an
 * instance of its own, and never fails.
 */
export class UiAutomation {
  private instance: { process: HelperProcess; made: number } | null = null
  private failed = false
  private quietUntil = 0
  private readonly large = new Map<number, { shown: UiaShown; until: number }>()

  constructor(private readonly install: () => string) {}

  elementAt({ x, y }: Point): Promise<UiaAnswer | null> {
    return this.ask('uia', [x, y])
  }

  focusedElement(): Promise<UiaAnswer | null> {
    return this.ask('focused')
  }

  /** Empty where that isn't known. A large window takes long to read, and is no dialog, so it isn't read each time. */
  async shownIn({ hwnd }: HelperWindow): Promise<UiaShown> {
    const known = this.large.get(hwnd)
    if (known && Date.now() < known.until) return known.shown
    const shown = (await this.ask<UiaShown>('shown', [hwnd])) ?? {}
    if (shown.more) this.large.set(hwnd, { shown, until: Date.now() + largeKeptMs })
    return shown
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

  private async ask<Answer = UiaAnswer>(command: string, args: number[] = []): Promise<Answer | null> {
    if (Date.now() < this.quietUntil) return null
    const { install } = this
    this.instance ??= { process: new HelperProcess({ install, args: ['--uia'] }), made: Date.now() }
    const { process, made } = this.instance
    try {
      const reply = await process.ask(command, args, Date.now() - made < startingMs ? 4500 : 2000)
      this.failed = !reply.ok && reply.error === 'uia'
      return reply.ok ? (reply as Answer) : null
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
