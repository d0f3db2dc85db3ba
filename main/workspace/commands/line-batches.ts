import { Postponed } from '../../../shared/pacing/postponed'

const batchMs = 200
/** A batch is read as a short text: what comes after these lines would be cut off anyway. */
const mostLines = 1000

/** Gathers lines that come close together. */
export class LineBatches {
  onBatch: (lines: string[]) => void = () => {}
  private lines: string[] = []
  private readonly batchEnd = new Postponed(() => this.flush(), batchMs)

  take(line: string): void {
    if (this.lines.length < mostLines) this.lines.push(line)
    this.batchEnd.soon()
  }

  /** Hands on what there is without waiting. */
  flush(): void {
    this.batchEnd.cancel()
    const { lines } = this
    this.lines = []
    if (lines.length > 0) this.onBatch(lines)
  }
}
