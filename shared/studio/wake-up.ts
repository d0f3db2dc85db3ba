/** For one waiter, who looks for himself whether what he waits for has come. */
export class WakeUp {
  private waiter = () => {}

  readonly wake = (): void => this.waiter()

  /** Until the next `wake`. */
  next(): Promise<void> {
    return new Promise(resolve => {
      this.waiter = resolve
    })
  }

  async until(hasCome: () => unknown): Promise<void> {
    while (!hasCome()) await this.next()
  }
}
