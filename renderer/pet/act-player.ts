import type { Act } from './acts'

/** So many steps an act can take in one frame: one that never waits can't hang the page. */
const mostSteps = 24

/** Plays one act at a time. Another one takes over at once, and when one is over, `next` says how it goes on. */
export class ActPlayer {
  private act: Act | null = null
  private waitTill = 0
  private until: (() => boolean) | null = null

  constructor(private readonly next: () => Act) {}

  play(act: Act): void {
    this.act = act
    this.waitTill = 0
    this.until = null
  }

  goOn(now: number): void {
    for (let steps = 0; steps < mostSteps; steps++) {
      if (this.until && !this.until()) return
      this.until = null
      if (now < this.waitTill) return
      this.act ??= this.next()
      const { done, value } = this.act.next()
      if (done) this.act = null
      else if (typeof value === 'number') this.waitTill = now + value
      else this.until = value
    }
  }
}
