import { basename, join } from 'node:path'
import { shape } from '../../../../shared/basics/shape'
import { statsOf } from '../../disk/look'
import { JsonFile } from '../writing/json-file'

interface OpenedFile {
  /** By which the user knows it. */
  name: string
  version: string
}

const { record, table, text } = shape

/** The attachments that the user has opened with another program, each as it was then: there they may have changed it. */
export class OpenedFiles {
  private readonly file: JsonFile<Record<string, OpenedFile>>
  private readonly opened: Map<string, OpenedFile>

  constructor(dataDir: string) {
    this.file = new JsonFile(
      join(dataDir, 'opened-files.json'),
      table(record<OpenedFile>({ name: text, version: text })),
    )
    this.opened = new Map(Object.entries(this.file.content ?? {}))
  }

  /** Only the first time counts: from then on it may hold work of the user's. */
  note(path: string, name: string): void {
    const version = versionOf(path)
    if (!version || this.opened.has(basename(path))) return
    this.opened.set(basename(path), { name, version })
    this.write()
  }

  /** The user's name for a file that is no longer as it was. */
  nameIfChanged(path: string): string | undefined {
    const { name, version } = this.opened.get(basename(path)) ?? {}
    const now = name && versionOf(path)
    return now && now !== version ? name : undefined
  }

  forget(path: string): void {
    if (this.opened.delete(basename(path))) this.write()
  }

  private write(): void {
    this.file.tryWrite(JSON.stringify(Object.fromEntries(this.opened)))
  }
}

function versionOf(path: string): string | undefined {
  const { size, mtimeMs } = statsOf(path) ?? {}
  return size === undefined ? undefined : `${size} ${mtimeMs}`
}
