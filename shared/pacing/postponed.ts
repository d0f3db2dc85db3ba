/** Work that is done once for many changes: a while after the first of them, or at once. */
export class Postponed {
  private timer: ReturnType<typeof setTimeout> | undefined
  private tookMs = 0

  constructor(
    private readonly work: () => void,
    private readonly afterMs: number,
    /** For work that should come more seldom as it grows: the wait is at least so many times what it took last. */
    private readonly restFactor = 0,
  ) {}

  soon(): void {
    this.timer ??= setTimeout(() => this.now(), Math.max(this.afterMs, this.tookMs * this.restFactor))
  }

  now(): void {
    this.cancel()
    const began = performance.now()
    this.work()
    this.tookMs = performance.now() - began
  }

  cancel(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }
}
