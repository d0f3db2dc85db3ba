import { appendFileSync, existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { deleteFile } from '../../../../desktop/system/delete-files.mjs'
import { lateWrites } from '../../disk/late-writes'
import type { AttachmentStore } from './attachment-store'

/**
 * The attachments that tools have made for each conversation, one name a line. Its own file doesn't know them all: not
 * what a workflow's agents made, nor what was finished just before a stop or a crash.
 */
export class MadeFiles {
  private readonly dir: string

  constructor(
    dataDir: string,
    private readonly attachments: AttachmentStore,
    private readonly isDeleted: (convId: string) => boolean,
  ) {
    this.dir = join(dataDir, 'made-files')
  }

  /** What comes too late for its conversation goes at once. */
  note(convId: string, names: string[]): void {
    if (names.length === 0) return
    lateWrites.write(`${this.fileOf(convId)} ${names}`, () => {
      mkdirSync(this.dir, { recursive: true, mode: 0o700 })
      // Behind a line of its own: a full disk may have taken the beginning of an earlier one.
      appendFileSync(this.fileOf(convId), `\n${names.join('\n')}\n`, { mode: 0o600 })
      if (this.isDeleted(convId)) this.drop(convId)
    })
  }

  /** Deletes a conversation's list, with the attachments on it. A tool's card may also show one that is another chat's. */
  drop(convId: string, notIts: ReadonlySet<string> = new Set()): void {
    const file = this.fileOf(convId)
    if (!existsSync(file)) return
    for (const name of readFileSync(file, 'utf8').split('\n')) {
      if (!notIts.has(name)) this.attachments.deleteAttachment(name)
    }
    deleteFile(file)
  }

  private fileOf(convId: string): string {
    return join(this.dir, `${convId}.txt`)
  }
}
