import { join } from 'node:path'
import type {
  ChangeOrigin,
  LearnReport,
  MemoryChange,
  MemoryFile,
  MemoryListing,
  UndoResult,
} from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { ChangeLog, type LoggedChange, mostChanges, type RemovedFacts } from './change-log'
import { changedFacts, countFactLines, factsNotIn, toFactLines } from './fact-lines'
import { looksSecret } from './looks-secret'
import { MemoryError, MemoryFullError } from './memory-error'
import { composeMemoryFile, parseMemoryFile } from './memory-file'
import { MemoryFolder } from './memory-folder'
import { normalizeMemoryPath } from './memory-path'
import { MemoryStateFile } from './memory-state'
import { replaceLines } from './replace-lines'

export const longestFile = 8000
export const mostFiles = 150

/**
 * All reading and changing of memory. Every change can be undone as long as its file stays as it left it. Paths are
 * taken as a model spells them; a change answers null when there was nothing to change, and throws `MemoryError` when
 * it is refused.
 */
export class MemoryStore {
  readonly dir: string
  private readonly folder: MemoryFolder
  private readonly log: ChangeLog
  private readonly state: MemoryStateFile

  constructor(dataDir: string) {
    this.dir = join(dataDir, 'memory')
    this.folder = new MemoryFolder(this.dir)
    this.log = new ChangeLog(join(this.dir, '.changes.json'))
    this.state = new MemoryStateFile(join(this.dir, '.state.json'))
  }

  list(): MemoryFile[] {
    return this.folder.list()
  }

  get(given: string): MemoryFile | null {
    const path = normalizeMemoryPath(given)
    return path ? this.folder.get(path) : null
  }

  /** Newest first. */
  changes(count = 30): MemoryChange[] {
    return this.log.newest(count)
  }

  /** Those told in a conversation that memory doesn't have any more, nor in another place. Oldest first. */
  removedFactsOf(convId: string, isSaid: (fact: string) => boolean): RemovedFacts[] {
    const kept = this.list()
      .map(({ body }) => body)
      .join('\n')
    return this.log.removedOf(convId, isSaid).flatMap(({ at, facts }) => {
      const gone = factsNotIn(kept, facts)
      return gone.length > 0 ? { at, facts: gone } : []
    })
  }

  listing(): MemoryListing {
    return { files: this.list(), changes: this.changes(), dir: this.dir }
  }

  /** The description counts for a file that has none. */
  add(given: string, text: string, origin: ChangeOrigin, description = ''): MemoryChange | null {
    const { path, before, ...file } = this.open(given)
    const lines = toFactLines(text)
    if (lines.length === 0) throw new MemoryError(translate('没有要记住的内容'))
    refuseSecrets(text, description, before === null ? given : '')
    const added = factsNotIn(file.body, lines)
    if (added.length === 0) return null
    const after = composeMemoryFile(file.description || description, [file.body, ...added].join('\n'))
    return this.commit({ ...origin, op: 'add', path, before, after, added, removed: [] })
  }

  replace(given: string, old: string, text: string, origin: ChangeOrigin): MemoryChange {
    const { path, before, ...file } = this.open(given)
    if (before === null) throw new MemoryError(translate('没有这个记忆文件：{0}', path))
    refuseSecrets(text)
    const { body, ...lines } = replaceLines(file.body, old, text, path)
    // "hunter2" is no secret until it stands behind "password:".
    if (!lines.removed.some(looksSecret)) refuseSecrets(...lines.added)
    const after = composeMemoryFile(file.description, body)
    return this.commit({ ...origin, op: text.trim() ? 'replace' : 'remove', path, before, after, ...lines })
  }

  remove(given: string, old: string, origin: ChangeOrigin): MemoryChange {
    return this.replace(given, old, '', origin)
  }

  /** An empty body deletes the file. Without a description it keeps its own. */
  write(given: string, body: string, origin: ChangeOrigin, description?: string): MemoryChange | null {
    const { path, before, ...file } = this.open(given)
    // What an earlier version has kept must not hold up the forgetting of other lines.
    const fresh = looksSecret(file.body) ? changedFacts(file.body, body).added.join('\n') : body
    refuseSecrets(fresh, description, before === null ? given : '')
    const after = composeMemoryFile(description ?? file.description, body)
    if (after === before) return null
    if (!body.trim()) return this.delete(path, origin)
    return this.commit({ ...origin, op: 'write', path, before, after, ...changedFacts(file.body, body) })
  }

  delete(given: string, origin: ChangeOrigin): MemoryChange | null {
    const { path, before, body } = this.open(given)
    if (before === null) return null
    const removed = body.split('\n').filter(line => line.trim() !== '')
    return this.commit({ ...origin, op: 'delete', path, before, after: null, added: [], removed })
  }

  /** One change, however many files there are. */
  clear(origin: ChangeOrigin): void {
    const cleared: Record<string, string> = {}
    try {
      for (const { path } of this.list()) {
        // By hand, several files can be given names that mean the same path.
        for (let text = this.folder.read(path); text !== null; text = this.folder.read(path)) {
          this.folder.write(path, null)
          cleared[path] = withFactsOf(cleared[path] ?? text, text)
        }
      }
    } finally {
      const removed = Object.values(cleared).flatMap(text => factsNotIn('', parseMemoryFile(text).body.split('\n')))
      log(`memory clear by ${origin.by}: ${Object.keys(cleared).length} file(s)`)
      const change = { ...origin, op: 'clear' as const, path: '', before: null, after: null, added: [], removed }
      if (Object.keys(cleared).length > 0) this.log.append({ ...change, cleared })
    }
  }

  undo(id: string, origin: ChangeOrigin): UndoResult {
    const change = this.log.find(id)
    if (!change) return { ok: false, message: translate('找不到这次修改的记录（只保留最近 {0} 次）', mostChanges) }
    if (change.undone) return { ok: true }
    if (change.cleared) return this.bringBack(change, change.cleared, origin)
    const { path, before } = this.open(change.path)
    if (before !== change.after) {
      return { ok: false, message: translate('这个记忆文件之后又改过了，没法直接撤销。可以在设置 → 记忆里手动修改。') }
    }
    const { before: after, added: removed, removed: added } = change
    this.commit({ ...origin, op: 'undo', path, before, after, added, removed }, change)
    if (change.op === 'tidy') this.markTidied(path) // else it would be due again at once
    return { ok: true }
  }

  /** What has been remembered since then stays. */
  private bringBack(change: LoggedChange, cleared: Record<string, string>, origin: ChangeOrigin): UndoResult {
    for (const [path, text] of Object.entries(cleared)) {
      this.folder.write(path, withFactsOf(text, this.folder.read(path) ?? ''))
    }
    const { removed: added, added: removed } = change
    this.log.append({ ...origin, op: 'undo', path: '', before: null, after: null, added, removed }, change)
    return { ok: true }
  }

  needsTidy(): string[] {
    return this.list().flatMap(file => (this.state.isDue(file) ? [file.path] : []))
  }

  /** It isn't due again until it has grown. */
  markTidied(path: string): void {
    const file = this.get(path)
    if (file) this.state.markTidied(file.path, file.body)
  }

  tidyWrite(given: string, body: string, origin: ChangeOrigin, description = ''): MemoryChange | null {
    const { path, before, ...file } = this.open(given)
    refuseSecrets(body, description)
    if (before === null) return null
    const after = composeMemoryFile(description.trim() || file.description, body)
    const counts: [number, number] = [countFactLines(file.body), countFactLines(body)]
    const lines = changedFacts(file.body, body)
    const change =
      after === before ? null : this.commit({ ...origin, op: 'tidy', path, before, after, ...lines, counts })
    this.markTidied(path)
    return change
  }

  getLastLearn(): LearnReport | null {
    return this.state.lastLearn
  }

  setLastLearn(report: LearnReport): void {
    this.state.setLastLearn(report)
  }

  /** A file as it is now. One that isn't there has no text `before`, and reads as empty. */
  private open(given: string) {
    const path = normalizeMemoryPath(given)
    if (!path) {
      throw new MemoryError(
        translate('记忆文件路径不对：{0}。可以用 /profile.md、/preferences.md 或 /topics/主题名.md', given),
      )
    }
    const before = this.folder.read(path)
    return { path, before, ...parseMemoryFile(before ?? '') }
  }

  private commit(change: Omit<LoggedChange, 'id' | 't'>, undone?: LoggedChange): MemoryChange {
    const { op, path, by, saidAt, before, after, added, removed } = change
    // A file that was made longer by hand can still be shortened, and brought back.
    if (after && after.length > Math.max(longestFile, before?.length ?? 0) && !undone) {
      throw new MemoryFullError(
        translate('这个记忆文件太长了（上限 {0} 字）。请先精简它，或者拆成几个主题文件。', longestFile),
      )
    }
    if (before === null && this.list().length >= mostFiles) {
      throw new MemoryFullError(translate('记忆文件太多了（上限 {0} 个），请先整理或删掉一些。', mostFiles))
    }
    this.folder.write(path, after, saidAt)
    log(`memory ${op} ${path} by ${by} +${added.length} -${removed.length}`)
    return this.log.append(change, undone)
  }
}

/** The text of a file, with the facts that only another one has. */
function withFactsOf(text: string, other: string): string {
  const { description, body } = parseMemoryFile(text)
  const more = factsNotIn(body, parseMemoryFile(other).body.split('\n'))
  return more.length > 0 ? composeMemoryFile(description, [body, ...more].join('\n')) : text
}

function refuseSecrets(...texts: (string | undefined)[]): void {
  if (texts.some(text => text && looksSecret(text))) {
    throw new MemoryError(translate('记忆里不会保存密码、API Key、证件号或银行卡号这类信息。'))
  }
}
