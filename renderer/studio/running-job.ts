import type { Bytes } from '../../shared/basics/bytes'
import { cancelledMessage, type StudioFrame } from '../../shared/studio/jobs'
import { WakeUp } from '../../shared/studio/wake-up'
import { bridge } from './bridge'

const reportEvery = 150

/** What a job has of the main process while it works. */
export class RunningJob {
  private cancelled = false
  private reported = Number.NEGATIVE_INFINITY
  private readonly frames: (StudioFrame | null)[] = []
  private readonly news = new WakeUp()

  constructor(private readonly id: string) {}

  /** Reads a file of the job, or a part of it up to the byte at `end`. Null when it is gone. */
  read(key: string, part?: { start: number; end: number }): Promise<Bytes | null> {
    return bridge().read(this.id, key, part) as Promise<Bytes | null>
  }

  /** May be called as often as it likes. Beginning and end of a stage are always passed on. */
  progress(stage: string, done: number, total: number): void {
    if (done > 0 && done < total && performance.now() - this.reported < reportEvery) return
    this.reported = performance.now()
    bridge().progress(this.id, stage, done, total)
  }

  /** Fails when the job has been asked to stop. */
  checkCancel(): void {
    if (this.cancelled) throw new Error(cancelledMessage)
  }

  async nextFrame(): Promise<StudioFrame> {
    await this.news.until(() => this.cancelled || this.frames.length > 0)
    this.checkCancel()
    const frame = this.frames.shift()
    if (!frame) throw new Error('the frames stopped coming')
    return frame
  }

  acknowledge(index: number): void {
    bridge().ack(this.id, index)
  }

  cancel(): void {
    this.cancelled = true
    this.news.wake()
  }

  receive(frame: StudioFrame | null): void {
    this.frames.push(frame)
    this.news.wake()
  }
}
