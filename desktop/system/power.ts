import type { Off, Power } from '../api'
import { Emitter } from '../emitter'

const beat = 5000
const asleep = 30_000

/** Notices a computer that slept: all timers stood still, so the next one finds the clock far ahead. */
export class ComputerPower extends Emitter<{ resumed: void }> implements Power {
  private last = Date.now()

  /** Without `keepAwake` the computer sleeps when it likes. */
  constructor(readonly keepAwake: (reason: string) => Off = () => () => {}) {
    super()
    setInterval(() => this.look(), beat).unref()
  }

  private look(): void {
    const slept = Date.now() - this.last > asleep
    this.last = Date.now()
    if (slept) this.emit('resumed')
  }
}
