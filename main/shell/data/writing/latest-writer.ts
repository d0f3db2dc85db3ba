/** Writes the latest state of records that change all the time: each at most once in a while, and none too late. */
export class LatestWriter<Content> {
  private readonly pending = new Map<string, { content: Content; timer: NodeJS.Timeout }>()
  private readonly writtenAt = new Map<string, number>()

  constructor(
    private readonly write: (content: Content) => void,
    private readonly every = 1500,
  ) {}

  save(key: string, content: Content, now = false): void {
    clearTimeout(this.pending.get(key)?.timer)
    const wait = (this.writtenAt.get(key) ?? 0) + this.every - Date.now()
    if (now || wait <= 0) this.writeNow(key, content)
    else this.pending.set(key, { content, timer: setTimeout(() => this.writeNow(key, content), wait) })
  }

  forget(key: string): void {
    clearTimeout(this.pending.get(key)?.timer)
    this.pending.delete(key)
    this.writtenAt.delete(key)
  }

  flush(): void {
    for (const [key, { content, timer }] of this.pending) {
      clearTimeout(timer)
      this.writeNow(key, content)
    }
  }

  private writeNow(key: string, content: Content): void {
    this.pending.delete(key)
    this.writtenAt.set(key, Date.now())
    this.write(content)
  }
}
