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
