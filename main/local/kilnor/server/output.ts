const kept = 65_536

/** The end of all that the server has printed in this run of ours. */
export class ServerOutput {
  private tail = ''
  private length = 0

  add(text: string): void {
    this.tail = (this.tail + text).slice(-kept)
    this.length += text.length
  }

  /** Answers a function that tells what has come since. */
  fromNow(): () => string {
    const start = this.length
    return () => (this.length === start ? '' : this.tail.slice(start - this.length))
  }
}
