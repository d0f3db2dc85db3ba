import { rm, writeFile } from 'node:fs/promises'
import { Slots } from '../../../../shared/pacing/slots'
import { log } from '../../log'
import { putInPlace, writeFileAtomic } from './files'

interface Write<Summary> {
  /** In pieces: joining them would hold up the program too. */
  content: Uint8Array[]
  summary: Summary
  /** Called in the moment in which the file is replaced. */
  onWritten(): void
}

/** What a write has beside its file until it is whole. Nobody was told that it is saved. */
export const partEnding = '.part'

/**
 * Replaces long files as a whole, like `writeFileAtomic`, while the program goes on. One is written at a time, so an
 * older content never follows a newer one; of several that wait for the same file only the last is written.
 */
export class BackgroundWriter<Summary> {
  /** By path. One that failed stays, until a later one takes its place. */
  private readonly unwritten = new Map<string, Write<Summary>>()
  private writing: string | null = null
  private readonly queue = new Slots(1)

  /** Resolves when this content or a later one is on the disk, or nobody wants it any more. */
  write(path: string, write: Write<Summary>): Promise<void> {
    this.unwritten.set(path, write)
    return this.queue.use(() => this.writeLatest(path))
  }

  /** What the file is about to hold. */
  contentOf(path: string): Buffer | undefined {
    const write = this.unwritten.get(path)
    return write && Buffer.concat(write.content)
  }

  /** Summaries of all that is not on the disk yet. */
  summaries(): Summary[] {
    return [...this.unwritten.values()].map(({ summary }) => summary)
  }

  /** The file was deleted, or written by other means. */
  cancel(path: string): void {
    this.unwritten.delete(path)
    if (this.writing === path) this.writing = null
  }

  /** Writes all at once: the program ends. */
  flush(): void {
    for (const [path, { content, onWritten }] of this.unwritten) {
      try {
        writeFileAtomic(path, content)
        this.cancel(path)
        onWritten()
      } catch (error) {
        log('not written:', error)
      }
    }
  }

  private async writeLatest(path: string): Promise<void> {
    const write = this.unwritten.get(path)
    if (!write) return
    const part = path + partEnding
    this.writing = path
    try {
      await writeFile(part, write.content, { mode: 0o600, flush: true })
    } catch (error) {
      await rm(part, { force: true }) // a full disk leaves some of it
      throw error
    }
    if (this.writing !== path) return rm(part, { force: true })
    putInPlace(part, path)
    if (this.unwritten.get(path) === write) this.unwritten.delete(path)
    write.onWritten()
  }
}
