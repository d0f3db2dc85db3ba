type Callback = string | ((...args: never[]) => void)

interface Timer {
  due: number
  /** Of an interval. */
  period?: number
  /** How many timers were set by one another up to this one. */
  depth: number
  callback: Callback
  args: unknown[]
}

/** As on a screen, in milliseconds. */
const betweenFrames = 1000 / 60
/** Browsers let timers that go on setting one another wait at least so long. Else time would stand still for them. */
const shortestWait = (depth: number) => (depth > 5 ? 4 : 0)

/** Timers and animation frames in a time that moves only when it is told to. Milliseconds. */
export class VirtualTime {
  now = 0
  private readonly timers = new Map<number, Timer>()
  private readonly frames = new Map<number, Callback>()
  private lastTimer = 0
  private lastFrame = 0
  /** Of the timer that runs. */
  private depth = 0

  /** What the page gets in place of the browser's own. */
  readonly functions = {
    setTimeout: (callback: Callback, delay?: unknown, ...args: unknown[]) =>
      this.addTimer(callback, args, Math.max(0, Number(delay) || 0)),
    setInterval: (callback: Callback, delay?: unknown, ...args: unknown[]) => {
      const period = Math.max(1, Number(delay) || 0)
      return this.addTimer(callback, args, period, period)
    },
    clearTimeout: (id: number) => void this.timers.delete(id),
    clearInterval: (id: number) => void this.timers.delete(id),
    requestAnimationFrame: (callback: Callback) => {
      this.frames.set(++this.lastFrame, callback)
      return this.lastFrame
    },
    cancelAnimationFrame: (id: number) => void this.frames.delete(id),
  }

  /** Runs the timers and the animation frames on the way, each at its own time. The last frame is at `time`. */
  async advanceTo(time: number): Promise<void> {
    const start = this.now
    const frames = Math.max(1, Math.round(time / betweenFrames) - Math.round(start / betweenFrames))
    for (let frame = frames - 1; frame >= 0; frame--) {
      const due = time - ((time - start) * frame) / frames
      await this.runTimers(due)
      this.now = due
      for (const [id, callback] of [...this.frames]) if (this.frames.delete(id)) run(callback, [due])
      await promises()
    }
  }

  private async runTimers(until: number): Promise<void> {
    for (;;) {
      const [id, timer] = this.firstDue(until) ?? []
      if (!id || !timer) return
      this.now = timer.due
      this.depth = timer.depth
      if (timer.period) timer.due += Math.max(timer.period, shortestWait(++timer.depth))
      else this.timers.delete(id)
      run(timer.callback, timer.args)
      await promises()
      this.depth = 0
    }
  }

  private addTimer(callback: Callback, args: unknown[], delay: number, period?: number): number {
    const depth = this.depth + 1
    const due = this.now + Math.max(delay, shortestWait(depth))
    this.timers.set(++this.lastTimer, { due, period, depth, callback, args })
    return this.lastTimer
  }

  private firstDue(until: number): [number, Timer] | undefined {
    let first: [number, Timer] | undefined
    for (const entry of this.timers)
      if (entry[1].due <= until && !(first && first[1].due <= entry[1].due)) first = entry
    return first
  }
}

/** The page's faults are its own: they never stop the clock. */
function run(callback: Callback, args: unknown[]): void {
  try {
    Reflect.apply(typeof callback === 'function' ? callback : new Function(callback), globalThis, args)
  } catch (error) {
    console.error(error)
  }
}

const { port1, port2 } = new MessageChannel()

/** Until the page's promises have gone on as far as they can: a script that waits between its steps sets its next timer. */
function promises(): Promise<unknown> {
  return new Promise(resolve => {
    port1.onmessage = resolve
    port2.postMessage(0)
  })
}
