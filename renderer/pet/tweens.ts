/** What short movements add to the joints for a moment. */
export interface Offsets {
  y: number
  sx: number
  sy: number
  head: number
  lid: number
}

export interface Tween {
  /** Milliseconds; the delay is 0 unless set. */
  delay?: number
  duration: number
  /** `progress` goes from 0 to 1. */
  add(offsets: Offsets, progress: number): void
  end?(): void
}

export class Tweens {
  private running: (Tween & { start: number })[] = []

  get any(): boolean {
    return this.running.length > 0
  }

  play(now: number, ...tweens: Tween[]): void {
    this.running.push(...tweens.map(tween => ({ ...tween, start: now + (tween.delay ?? 0) })))
  }

  at(now: number): Offsets {
    const offsets = { y: 0, sx: 0, sy: 0, head: 0, lid: 0 }
    const ended = this.running.filter(({ start, duration }) => now >= start + duration)
    this.running = this.running.filter(tween => !ended.includes(tween))
    for (const { start, duration, add } of this.running) if (now >= start) add(offsets, (now - start) / duration)
    for (const { end } of ended) end?.()
    return offsets
  }
}

/** Up and down once, between 0 and 1. */
export const wave = (progress: number) => Math.sin(Math.PI * progress)
