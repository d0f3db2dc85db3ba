/** When the agents of a run may start. */

/** So many at once, in the order in which they were asked for. */
export class Slots {
  taken = 0
  private isOpen = true
  private readonly queue: (() => void)[] = []

  constructor(private readonly count: number) {}

  take(): Promise<void> {
    return new Promise(admit => {
      this.queue.push(admit)
      this.next()
    })
  }

  give(): void {
    this.taken--
    this.next()
  }

  /** While it is closed, those who have a slot keep it. */
  setOpen(isOpen: boolean): void {
    this.isOpen = isOpen
    this.next()
  }

  private next(): void {
    while (this.isOpen && this.taken < this.count && this.queue.length > 0) {
      this.taken++
      this.queue.shift()?.()
    }
  }
}

/** The first agent of a sort goes ahead: once it has begun, the service has cached what all of them send. */
export class Stagger {
  private readonly firsts = new Map<string, { begun: Promise<void>; release(): void }>()
  private readonly longestMs = Number(process.env.TAVRIN_WORKFLOW_STAGGER_MS ?? 5000)

  async wait(sort: string): Promise<void> {
    const first = this.firsts.get(sort)
    if (first || !(this.longestMs > 0)) return first?.begun
    let release = () => {}
    const begun = new Promise<void>(resolve => (release = resolve))
    setTimeout(release, this.longestMs).unref()
    this.firsts.set(sort, { begun, release })
  }

  release(sort: string): void {
    this.firsts.get(sort)?.release()
  }
}

/** Work that is done once for many changes: a while after the first of them, or at once. What takes long comes seldom. */
export class Postponed {
  private timer: NodeJS.Timeout | undefined
  private tookMs = 0

  constructor(
    private readonly work: () => void,
    private readonly afterMs: number,
  ) {}

  soon(): void {
    this.timer ??= setTimeout(() => this.now(), Math.max(this.afterMs, this.tookMs * 50))
  }

  now(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    const began = performance.now()
    this.work()
    this.tookMs = performance.now() - began
  }
}
