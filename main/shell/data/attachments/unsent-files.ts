import { appendFileSync, createReadStream, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { deleteFile } from '../../../../desktop/system/delete-files.mjs'
import { lateWrites } from '../../disk/late-writes'
import { isFile, isFolder, textOfFile } from '../../disk/look'
import { writeFileAtomic } from '../writing/files'
import type { AttachmentStore } from './attachment-store'

/** Longer than any stored name. */
const longestName = 80

/**
 * What the window has stored for messages that are being written, or has of messages taken back, one name a line. It
 * deletes what is never sent, unless it ends without warning: then the next run of the program does.
 */
export class UnsentFiles {
  private readonly file: string
  private readonly earlier: string[]

  constructor(
    private readonly dataDir: string,
    private readonly attachments: AttachmentStore,
  ) {
    this.file = join(dataDir, 'unsent-files.txt')
    this.earlier = this.listed()
  }

  note(...names: string[]): void {
    if (names.length === 0) return
    lateWrites.write(`${this.file} ${names}`, () => appendFileSync(this.file, `${names.join('\n')}\n`, { mode: 0o600 }))
  }

  /** Deletes what earlier runs have stored and no record of theirs names. In doubt all of it stays until the next start. */
  async removeEarlier(): Promise<void> {
    const unsent = new Set(this.earlier.filter(name => isFile(this.attachments.attachmentPath(name) ?? '')))
    for (const record of unsent.size > 0 ? this.records() : []) await dropNamed(unsent, record)
    const since = this.listed().slice(this.earlier.length)
    for (const name of unsent) if (!since.includes(name)) this.attachments.deleteAttachment(name)
    if (since.length > 0) writeFileAtomic(this.file, `${since.join('\n')}\n`)
    else deleteFile(this.file)
    this.earlier.length = 0
  }

  private listed(): string[] {
    return textOfFile(this.file)?.split('\n').filter(Boolean) ?? []
  }

  /** Newest first: they name nearly all of it. */
  private records(): string[] {
    const folders = ['conversations', 'tasks'].map(name => join(this.dataDir, name)).filter(isFolder)
    const paths = folders.flatMap(dir =>
      readdirSync(dir, { recursive: true, encoding: 'utf8' }).map(name => join(dir, name)),
    )
    const dated = [...paths, join(this.dataDir, 'jobs.json')]
      .filter(isFile)
      .map(path => ({ path, at: statSync(path).mtimeMs }))
    return dated.sort((one, other) => other.at - one.at).map(({ path }) => path)
  }
}

async function dropNamed(names: Set<string>, record: string): Promise<void> {
  if (names.size === 0) return
  let end = ''
  for await (const piece of createReadStream(record, { encoding: 'latin1', highWaterMark: 1024 * 1024 })) {
    const text = end + piece
    for (const name of names) if (text.includes(name)) names.delete(name)
    end = text.slice(-longestName)
  }
}
