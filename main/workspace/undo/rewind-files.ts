/*
 * Undoes a journal of file changes and answers how many were taken back and which paths were
 * skipped, with the reason. The touched paths are first copied to a snapshot, so that the rewind
 * can itself be undone. The entries then go through in groups, newest first, and one group must
 * end before the next begins, as an older change may need the place a newer one took. Each entry
 * gets an `Outcome` at its own index, from which the counts and reasons are drawn.
 */
import { lstat, readdir, rmdir } from 'node:fs/promises'
import { translate } from '../../../shared/texts/translate'
import type { RewindEntry, RewindResult } from '../../../shared/workspace'
import { comparablePath, log, realPathOf } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { makeWay } from '../disk/make-way'
import { sideBySide } from '../disk/side-by-side'
import { failureText } from '../failure-text'
import { moveItem } from '../files/move-file'
import { copyBack, discard } from './backups'
import { replaceItem } from './replace-item'
import { entryRefusal, normalizeChangeJournal, refusalsIn } from './rewind-journal'
import { snapshotBeforeRewind } from './rewind-snapshot'
import type { UndoContext } from './undo-change'

interface Rewind extends UndoContext {
  /** Paths of which no copy could be made, with the reason. */
  notKept: ReadonlyMap<string, string>
}

/** Null when a change was taken back, else the reason; an empty one is nothing to speak of. */
type Outcome = string | null

/** Takes changes back, the newest first: a file ends as it was before the oldest. */
export async function rewindFiles(journal: unknown, context: UndoContext): Promise<RewindResult> {
  const { folders, backupDir } = context
  const entries = normalizeChangeJournal(journal, backupDir)
  const paths = await pathsToKeep(entries, folders)
  // This has to come before the first group, since it copies what stands at the paths now.
  const snapshot = paths.length > 0 ? await snapshotBeforeRewind(paths, backupDir) : null
  const rewind = { ...context, notKept: snapshot?.failed ?? new Map() }
  const skipped = new Map<string, string>()
  let restored = 0
  for (const group of groupsOf(entries.toReversed())) {
    const outcomes = await takeBack(group, rewind)
    for (const [i, { path }] of group.entries()) {
      const why = outcomes[i]
      // Changes are counted, not paths: three edits of one file taken back add 3. A path keeps the
      // first reason met, which is that of its newest failed change.
      if (why === null) restored++
      else if (why && !skipped.has(path)) skipped.set(path, why)
    }
  }
  log(`rewind: ${restored} change(s) put back, ${skipped.size} skipped`)
  // An `undoId` is given only if at least one path could be kept: with 3 paths and 3 failed copies
  // there is none.
  return {
    restored,
    skipped: [...skipped].map(([path, why]) => ({ path, why })),
    ...(snapshot && paths.length > snapshot.failed.size && { undoId: snapshot.id }),
  }
}

/** A folder that was made goes only when it is empty: what lies in it needs no copy. */
async function pathsToKeep(entries: RewindEntry[], folders: readonly string[]): Promise<string[]> {
  // A move touches both its ends, so both are kept.
  const touched = await sideBySide(entries, async ({ op, path, to }) => {
    if (op === 'mkdir' && (await holdsAnything(path))) return []
    return to ? [path, to] : [path]
  })
  const paths = [...new Set(touched.flat())]
  const refusals = await sideBySide(paths, refusalsIn(folders))
  return paths.filter((_, i) => refusals[i] === null)
}

/** Changes of what files hold are taken back together, up to where something else was done. */
function groupsOf(entries: RewindEntry[]): RewindEntry[][] {
  // Newest first, edit a, edit b, move, edit c become [a, b], [move], [c]. The move ends the run
  // because c may be about a path that is only right again once the move is undone.
  const groups: RewindEntry[][] = []
  let contents: RewindEntry[] | null = null
  for (const entry of entries) {
    if (contents && changesContent(entry)) {
      contents.push(entry)
      continue
    }
    const group = [entry]
    groups.push(group)
    contents = changesContent(entry) ? group : null
  }
  return groups
}

/**
 * A write that created its file is not among these: taking it back means removing the file, and
 * there is no older content to restore.
 */
function changesContent({ op, created }: RewindEntry): boolean {
  return (op === 'write' || op === 'edit') && !created
}

/**
 * The refusals are looked up anew for each group, because the group before may have changed what
 * stands at the paths. A path that the snapshot could not keep is refused too, as undoing the
 * rewind could not bring it back.
 */
async function takeBack(group: RewindEntry[], rewind: Rewind): Promise<Outcome[]> {
  const refusalOf = refusalsIn(rewind.folders)
  const refusals = await sideBySide(group, async entry => {
    const notKept = [entry.path, entry.to ?? ''].map(path => rewind.notKept.get(path))
    return (await entryRefusal(entry, refusalOf, rewind.backupDir)) ?? notKept.find(Boolean) ?? null
  })
  if (group.every(changesContent)) return restoreContents(group, refusals)
  return sideBySide(group, async (entry, i) => refusals[i] ?? takeBackStep(entry, rewind).catch(failureText))
}

/** A file that was changed again and again needs only its oldest copy. */
async function restoreContents(group: RewindEntry[], refusals: Outcome[]): Promise<Outcome[]> {
  // Entries are gathered by the real path, so that two spellings of one file share one list and
  // don't overwrite each other.
  const changes = await sideBySide(group, async ({ path, backup = '' }, i) => {
    const why = refusals[i] ?? ((await isThere(backup)) ? null : translate('修改前的备份不在了'))
    return { path, backup, why, file: why === null ? comparablePath(realPathOf(path)) : '' }
  })
  const files = new Map(changes.map(({ file }) => [file, [] as typeof changes]))
  for (const change of changes) if (change.why === null) files.get(change.file)?.push(change)
  await sideBySide([...files.values()], async copies => {
    // The list is newest first, so reversing it tries the oldest copy first, and a newer one only
    // if that fails. Copies after the first success are not used, yet their `why` stays null and
    // they count as taken back.
    for (const copy of copies.toReversed()) {
      copy.why = await replaceItem(copy.backup, copy.path).then(() => null, failureText)
      if (copy.why === null) break
    }
  })
  return changes.map(({ why }) => why)
}

/**
 * An error thrown in here becomes the reason for the skip, in `takeBack`.
 */
async function takeBackStep({ op, path, to, backup }: RewindEntry, context: UndoContext): Promise<Outcome> {
  if (op === 'mkdir') {
    if (!(await isThere(path)) || (await holdsAnything(path))) return ''
    await rmdir(path)
    return null
  }
  if (op === 'move') return to ? moveBack(path, to, context) : ''
  if (op === 'delete') {
    // The backup is looked for before way is made, so that without one the place is left
    // untouched.
    if (!backup || !(await isThere(backup))) return translate('没有备份（在回收站里）')
    if (!(await makeWay(path))) return translate('原位置已有同名文件')
    await copyBack(backup, path)
    return null
  }
  // What is left are writes that created the file. If it is gone already, that counts as taken
  // back.
  if (await isThere(path)) await discard(path, context.trash)
  return null
}

async function moveBack(path: string, to: string, context: UndoContext): Promise<Outcome> {
  if (!(await isThere(to))) return translate('移动后的文件不在了')
  if (!(await makeWay(path, to))) return translate('原位置已有同名文件')
  await moveItem(to, path, context)
  return null
}

/** Also true of what is no folder. */
async function holdsAnything(path: string): Promise<boolean> {
  // `lstat` does not follow links, so a link to a folder counts as holding something and is not
  // removed as an empty folder.
  const item = await lstat(path).catch(() => null)
  return item !== null && (!item.isDirectory() || (await readdir(path)).length > 0)
}
