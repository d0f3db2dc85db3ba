import { randomUUID } from 'node:crypto'
import { constants, mkdirSync, renameSync } from 'node:fs'
import { chmod, copyFile, readdir, rm, rmdir, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { deleteFile } from '../../../../desktop/system/delete-files.mjs'
import { fileDate } from '../../../../shared/basics/format'
import { decodePercent } from '../../../../shared/basics/values'
import { attachmentUrl } from '../../../../shared/chat/conversation'
import { shortDigest } from '../../disk/digests'
import { renameNew } from '../../disk/just-written'
import { statsOf } from '../../disk/look'
import { giveWay } from '../../give-way'
import { log } from '../../log'
import { OpenedFiles } from './opened-files'

/** Stored names become paths. */
const attachmentNamePattern = /^[\w-]{4,64}\.[a-z0-9]{1,8}$/

/** Two endings, as the user may attach a file that ends in ".tmp" itself. */
const unfinishedName = /\..+\.tmp$/

/**
 * Files that messages, tools and generated media refer to as `zivel-file://att/<stored name>`. A stored name always
 * holds the same bytes; only subtitles are replaced by their corrections, and what was made for the user may be changed by
 * them in another program.
 */
export class AttachmentStore {
  private readonly dir: string
  private readonly opened: OpenedFiles
  private trash: ((path: string) => Promise<void>) | undefined

  constructor(private readonly dataDir: string) {
    this.dir = join(dataDir, 'attachments')
    mkdirSync(this.dir, { recursive: true, mode: 0o700 })
    this.opened = new OpenedFiles(dataDir)
  }

  /** The system's, once it is there. */
  openTrash(trash: (path: string) => Promise<void>): void {
    this.trash = trash
  }

  /** Answers the stored name. Of the given one only the extension is kept. The bytes may come in pieces. */
  async saveAttachment(name: string, bytes: Uint8Array | Uint8Array[]): Promise<string> {
    const stored = newName(extname(name).slice(1))
    await this.whole(stored, path => writeFile(path, bytes, { mode: 0o600 }))
    return stored
  }

  /**
   * A place where a large file can grow, piece by piece, until `adoptAttachment` takes it. Whoever gives it up removes
   * it; what an ended program leaves there goes at the next start. The draft of a download, named by its address, stays a
   * day longer: the next run goes on with it.
   */
  draftPath(address = ''): string {
    return join(this.dir, address ? `${shortDigest(address, 32)}.part.tmp` : `${newName('draft')}.tmp`)
  }

  /** Moves a finished draft in, without copying it. Answers as `saveAttachment` does. */
  async adoptAttachment(name: string, draft: string): Promise<string> {
    const stored = newName(extname(name).slice(1))
    await chmod(draft, 0o600)
    await renameNew(draft, join(this.dir, stored))
    return stored
  }

  /** Whoever reads the file meanwhile, or after a crash, finds all of the old content or all of the new. */
  async replaceAttachment(storedName: string, content: string): Promise<void> {
    if (!attachmentNamePattern.test(storedName)) throw new Error(`no stored name: ${storedName}`)
    await this.whole(storedName, path => writeFile(path, content, { mode: 0o600 }))
  }

  /** The same bytes under a name of their own. */
  async copyAttachment(storedName: string): Promise<string> {
    const from = this.attachmentPath(storedName)
    if (!from) throw new Error(`no stored name: ${storedName}`)
    const copy = newName(extname(storedName).slice(1))
    await this.whole(copy, path => copyFile(from, path, constants.COPYFILE_FICLONE))
    return copy
  }

  /** Files that an earlier run, ended in the middle, has not written to their ends. */
  async removeUnfinished(): Promise<void> {
    for (const name of await readdir(this.dir)) {
      const path = join(this.dir, name)
      const written = unfinishedName.test(name) && statsOf(path)?.mtimeMs // one that is being written may just be done
      const kept = name.endsWith('.part.tmp') ? 24 * 3600_000 : 0
      if (written && written < startOfRun() - kept) await rm(path, { force: true })
    }
  }

  /**
   * Deletes what earlier runs have left, once no conversation is: of one that crashed, files that were never sent are
   * still there.
   */
  async deleteEarlier(): Promise<void> {
    for (const name of await readdir(this.dir)) {
      const written = statsOf(join(this.dir, name))?.mtimeMs ?? Number.POSITIVE_INFINITY
      if (written < startOfRun()) this.deleteAttachment(name)
      await giveWay()
    }
  }

  /** Null for anything but a stored name; the file itself may be gone. */
  attachmentPath(storedName: string): string | null {
    return attachmentNamePattern.test(storedName) ? join(this.dir, storedName) : null
  }

  /** The path behind an address, by which messages and tools name a file. Null for any other text. */
  attachmentPathOfRef(ref: string): string | null {
    const start = attachmentUrl('')
    if (!ref.startsWith(start)) return null
    return this.attachmentPath(decodePercent(ref.slice(start.length).replace(/[?#].*/s, '')))
  }

  /** Another program is about to get the file. `name`: by which the user knows it. */
  noteOpened(path: string, name: string): void {
    this.opened.note(path, name)
  }

  /** What the user has changed in another program since is their own work: it goes to the trash, under the name they know. */
  deleteAttachment(storedName: string): void {
    const path = this.attachmentPath(storedName)
    if (!path) return
    try {
      const name = this.opened.nameIfChanged(path)
      if (name) this.throwAway(path, name)
      else deleteFile(path)
      this.opened.forget(path)
    } catch {
      // Windows holds files that are being shown. One that stays behind is in nobody's way.
    }
  }

  /** From among the copies of changed files, where the user finds it if there is no trash. */
  private throwAway(path: string, name: string): void {
    const folder = join(this.dataDir, 'backups', fileDate(Date.now()), randomUUID())
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const place = join(folder, name)
    renameSync(path, place)
    this.trash?.(place)
      .then(() => rmdir(folder))
      .catch(error => log('it stays among the copies:', place, error))
  }

  /** A file appears under its name only when all of it is there: the disk may be full, or the program be ended. */
  private async whole(storedName: string, write: (path: string) => Promise<void>): Promise<void> {
    const path = join(this.dir, storedName)
    const temporary = this.draftPath()
    try {
      await write(temporary)
      await renameNew(temporary, path)
    } catch (error) {
      await rm(temporary, { force: true })
      throw error
    }
  }
}

const startOfRun = () => Date.now() - process.uptime() * 1000

/** Keeps a file that a tool has made. Answers its address. */
export async function storeFile(
  { attachments }: { attachments: Pick<AttachmentStore, 'saveAttachment'> },
  name: string,
  bytes: Uint8Array | Uint8Array[],
): Promise<string> {
  return attachmentUrl(await attachments.saveAttachment(name, bytes))
}

/** Whether the user has saved a file that was made for them from another program, so that it is no longer as it was made. */
export function isChanged(
  { src, bytes }: { src?: string; bytes?: number },
  attachments: Pick<AttachmentStore, 'attachmentPathOfRef'>,
): boolean {
  const path = src && attachments.attachmentPathOfRef(src)
  const size = path ? statsOf(path)?.size : undefined
  return size !== undefined && bytes !== undefined && size !== bytes
}

function newName(extension: string): string {
  const known = extension.toLowerCase().replace(/[^a-z0-9]/g, '')
  return `${randomUUID().replaceAll('-', '')}.${known.slice(0, 8) || 'bin'}`
}
