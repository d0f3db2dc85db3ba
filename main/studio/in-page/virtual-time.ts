type Callback = string | ((...args: never[]) => void)

interface Timer {
  due: number
  /** Of an interval. */
  period?: number
  callback: Callback
  args: unknown[]
}

/** A timer that sets itself again at once would otherwise never let time go on. */
const mostRunsAtOnce = 100_000

/** Timers and animation frames in a time that moves only when it is told to. Milliseconds. */
export class VirtualTime {
  now = 0
  private readonly timers = new Map<number, Timer>()
  private readonly frames = new Map<number, Callback>()
  private lastTimer = 0
  private lastFrame = 0

  /** What the page gets in place of the browser's own. */
  readonly functions = {
    setTimeout: (callback: Callback, delay?: unknown, ...args: unknown[]) =>
      this.addTimer({ due: this.now + Math.max(0, Number(delay) || 0), callback, args }),
    setInterval: (callback: Callback, delay?: unknown, ...args: unknown[]) => {
      const period = Math.max(1, Number(delay) || 0)
      return this.addTimer({ due: this.now + period, period, callback, args })
    },
    clearTimeout: (id: number) => void this.timers.delete(id),
    clearInterval: (id: number) => void this.timers.delete(id),
    requestAnimationFrame: (callback: Callback) => {
      this.frames.set(++this.lastFrame, callback)
      return this.lastFrame
    },
    cancelAnimationFrame: (id: number) => void this.frames.delete(id),
  }

  /** Runs the timers on the way, each at its own time, and then one animation frame. */
  advanceTo(time: number): void {
    for (let runs = 0; runs < mostRunsAtOnce; runs++) {
      const [id, timer] = this.firstDue(time) ?? []
      if (!id || !timer) break
      this.now = timer.due
      if (timer.period) timer.due += timer.period
      else this.timers.delete(id)
      run(timer.callback, timer.args)
    }
    this.now = time
    for (const [id, callback] of [...this.frames]) if (this.frames.delete(id)) run(callback, [time])
  }

  private addTimer(timer: Timer): number {
    this.timers.set(++this.lastTimer, timer)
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
