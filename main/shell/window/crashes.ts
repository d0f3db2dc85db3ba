const forgiven = 3

/** What goes on crashing is given up: within a minute it is brought back three times. */
export class Crashes {
  private times: number[] = []

  /** Counts one more. */
  forgives(now = Date.now()): boolean {
    this.times = [...this.times.filter(time => time >= now - 60_000), now]
    return this.times.length <= forgiven
  }
}
