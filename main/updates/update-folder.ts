import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { shape } from '../../shared/basics/shape'
import { deleteTree, digestOfFile, log, readJsonFile, writeFileAtomic } from '../shell'

/** A download that has passed its check. */
export interface PendingUpdate {
  version: string
  /** The program's archive, which is swapped in place, or an installer. */
  kind: 'app' | 'installer'
  /** The download's name in the folder. */
  file: string
  sha256: string
  notes?: string
  date?: string
  /** How often a swap has been started. */
  attempts?: number
}

/** What the process that swaps the archive leaves for the next start. */
export interface UpdateApplyReport {
  result: 'applied' | 'rolledback' | 'failed'
  error?: string
  version: string
  at: number
}

/** Versions that did not start here, and versions whose archive could not be put in. */
type Blocked = Record<'rolledback' | 'appFailed', string[]>

export const ownFiles = {
  pending: 'pending.json',
  last: 'last.json',
  blocked: 'blocked.json',
  order: 'apply.json',
  report: 'apply-report.json',
  marker: 'selftest.json',
}

/** A name that leads nowhere else, on any system, and overwrites none of our records. */
export function isPlainFileName(name: string): boolean {
  return /^[\p{L}\p{N}]([\p{L}\p{N} ._+()-]{0,150}[\p{L}\p{N}])?$/u.test(name) && !isOwnFile(name)
}

const isOwnFile = (name: string) => Object.values(ownFiles).includes(name.toLowerCase())

const { text, number, list, record, or } = shape
const fileName = (stored: unknown) => (typeof stored === 'string' && isPlainFileName(stored) ? stored : undefined)
const pendingShape = record<PendingUpdate>(
  { version: text, kind: text, file: fileName, sha256: text },
  { notes: text, date: text, attempts: number },
)
const reportShape = record<UpdateApplyReport>({ result: text, version: text })
const blockedShape = record<Blocked>({ rolledback: or(list(text), []), appFailed: or(list(text), []) })

/** Downloads, and what one run of the program tells the next about them. A damaged record counts as none. */
export class UpdateFolder {
  constructor(private readonly dir: string) {}

  pathOf(name: string): string {
    return join(this.dir, name)
  }

  get pending(): PendingUpdate | undefined {
    return pendingShape(this.read(ownFiles.pending))
  }

  /** The version that ran last. */
  get last(): string | undefined {
    return record<{ version: string }>({ version: text })(this.read(ownFiles.last))?.version
  }

  get blocked(): Blocked {
    return blockedShape(this.read(ownFiles.blocked)) ?? { rolledback: [], appFailed: [] }
  }

  get report(): UpdateApplyReport | undefined {
    return reportShape(this.read(ownFiles.report))
  }

  write(name: string, content: object): void {
    this.make()
    writeFileAtomic(this.pathOf(name), JSON.stringify(content, null, 1))
  }

  setBlocked(why: keyof Blocked, version: string, isBlocked: boolean): void {
    const { blocked } = this
    const others = blocked[why].filter(other => other !== version)
    this.write(ownFiles.blocked, { ...blocked, [why]: isBlocked ? [...others, version].slice(-20) : others })
  }

  remove(name: string): void {
    try {
      deleteTree(this.pathOf(name))
    } catch (error) {
      log('update: could not remove', name, error)
    }
  }

  clean(...keep: string[]): void {
    this.make()
    const kept = [ownFiles.last, ownFiles.blocked, ...keep]
    for (const name of readdirSync(this.dir)) if (!kept.includes(name)) this.remove(name)
  }

  async holds({ file, sha256 }: PendingUpdate): Promise<boolean> {
    return (await digestOfFile(this.pathOf(file), 'sha256')) === sha256
  }

  private make(): void {
    mkdirSync(this.dir, { recursive: true, mode: 0o700 })
  }

  private read(name: string): unknown {
    return readJsonFile(this.pathOf(name))
  }
}
