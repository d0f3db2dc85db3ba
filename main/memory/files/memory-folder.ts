import { existsSync, mkdirSync, readFileSync, statSync, utimesSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { corePaths, type MemoryFile } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { deleteFile, finishWrites, log, namesIn, writeFileAtomic } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { countFactLines } from './fact-lines'
import { memoryVersionOf, parseMemoryFile } from './memory-file'
import { memoryFolders, normalizeMemoryPath } from './memory-path'

/** The memory files on the disk, by their normal paths. Nothing is kept: the user may edit them at any time. */
export class MemoryFolder {
  constructor(readonly dir: string) {
    try {
      mkdirSync(dir, { recursive: true, mode: 0o700 })
      finishWrites(dir)
    } catch (error) {
      log('memory: no folder', error) // it reads as empty, and every change tells why it fails
    }
  }

  /** The core files, then the others, newest first. */
  list(): MemoryFile[] {
    const read = (paths: Iterable<string>) => [...paths].flatMap(path => this.get(path) ?? [])
    const others = read(new Set(this.subjects().map(({ path }) => path)))
    return [...read(corePaths), ...others.sort((a, b) => b.updatedAt - a.updatedAt)]
  }

  /** Null for a file that is missing or can't be read. */
  get(path: string): MemoryFile | null {
    try {
      const file = this.fileOf(path)
      const text = decodeTextBytes(readFileSync(file))
      const { description, body } = parseMemoryFile(text)
      const updatedAt = Math.round(statSync(file).mtimeMs)
      return { path, description, body, version: memoryVersionOf(text), updatedAt, lines: countFactLines(body) }
    } catch {
      return null
    }
  }

  /** Throws for a file that is there and can't be read: taken for none, it would be written over. */
  read(path: string): string | null {
    const file = this.fileOf(path)
    return existsSync(file) ? decodeTextBytes(readFileSync(file)) : null
  }

  /**
   * A text of null deletes the file. What was said at an earlier time makes it no newer than that: the next chat to be
   * learned from may know better.
   */
  write(path: string, text: string | null, saidAt?: number): void {
    const file = this.fileOf(path)
    try {
      for (const copy of unfinishedCopiesOf(file)) deleteFile(copy)
      if (text === null) deleteFile(file)
      else {
        mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
        const changedAt = statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0
        writeFileAtomic(file, text)
        if (saidAt !== undefined) setTime(file, Math.max(saidAt, changedAt))
      }
    } catch (cause) {
      const { code = '' } = cause as NodeJS.ErrnoException
      throw new Error(translate('记忆没有改动：写不了文件夹 {0}（{1}）', dirname(file), code), { cause })
    }
  }

  /** One that the user put there as "My Thesis.md" keeps its name. */
  private fileOf(path: string): string {
    const usual = join(this.dir, path)
    if (corePaths.includes(path) || existsSync(usual)) return usual
    return this.subjects().find(subject => subject.path === path)?.file ?? usual
  }

  private subjects(): { path: string; file: string }[] {
    return memoryFolders.flatMap(folder =>
      namesIn(join(this.dir, folder)).flatMap(name => {
        const path = name.endsWith('.md') && normalizeMemoryPath(`/${folder}/${name}`)
        return path ? [{ path, file: join(this.dir, folder, name) }] : []
      }),
    )
  }
}

function setTime(file: string, time: number): void {
  try {
    utimesSync(file, new Date(), new Date(time))
  } catch {
    // Not every file system lets us. Then it counts as changed just now.
  }
}

/** A program that was killed while it wrote leaves one. What is forgotten must not live on in it. */
function unfinishedCopiesOf(file: string): string[] {
  const copies = namesIn(dirname(file)).filter(name => /^(.+)\.\d+\.\d+\.tmp$/.exec(name)?.[1] === basename(file))
  return copies.map(name => join(dirname(file), name))
}
