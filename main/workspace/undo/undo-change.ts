import { lstat, readdir, readFile, rm, rmdir, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { FileChangeMeta } from '../../../shared/workspace'
import { isInsideFolders, leadsInside } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash } from '../disk/content-hash'
import { goneFolder } from '../disk/gone-folder'
import { largestText } from '../disk/guarded-file'
import { makeWay } from '../disk/make-way'
import { withFoldersFor } from '../disk/with-folders'
import { createGuarded, overwriteGuarded } from '../disk/write-whole'
import { moveItem } from '../files/move-file'
import { workOnFile } from '../work-on-file'
import { assertWhole, backupFile, copyBack, isOurs } from './backups'
import { keptVersion } from './undone-version'

export interface UndoContext {
  /** All folders that the user allows, not only a conversation's. */
  folders: readonly string[]
  backupDir: string
  trash(path: string): Promise<void>
  /** An edit is only taken back where later changes stay. */
  alone?: boolean | undefined
}

/** Takes one change back. Answers what was done; throws what keeps it from being done, both for the user to read. */
export async function undoFileChange(change: FileChangeMeta | null, context: UndoContext): Promise<string> {
  const { backupDir, folders } = context
  const undo = change?.kind === 'fs' && typeof change.path === 'string' ? undos[change.op] : undefined
  if (!change || !undo) throw new Error(translate('这个操作不能撤销'))
  if (change.backup && !isInsideFolders(change.backup, [backupDir])) {
    throw new Error(translate('备份文件位置不对，无法撤销'))
  }
  for (const path of [change.path, change.to ?? change.path, change.real ?? change.path]) {
    if (!(await leadsInside(path, folders))) throw new Error(translate('这个文件已不在授权的文件夹内'))
    const gone = await goneFolder(dirname(path), folders) // the change itself may have taken an allowed folder away
    if (gone) throw new Error(translate('文件夹 {0} 不在原来的位置了，没有撤销。把它改回原来的名字，再试一次', gone))
  }
  const { path, real } = change
  const isLinkGone = real !== undefined && !(await isThere(path)) && (await isThere(real))
  return undo(isLinkGone ? { ...change, path: real } : change, context)
}

type Undo = (change: FileChangeMeta, context: UndoContext) => Promise<string>

const undoContent: Undo = async (change, context) => {
  const { path, created, backup } = change
  const { folders, backupDir, alone } = context
  if (created) {
    if (!(await isThere(path))) return translate('文件已不在了')
    if (!(await isOurs(change, backupDir))) throw new Error(translate('这个操作不能撤销'))
    if (alone) return translate('{0} 之后又改过，留着没动', basename(path))
    return removeCreated(path, context)
  }
  if (!backup || !(await isThere(backup))) throw new Error(translate('找不到备份，无法撤销'))
  await assertWhole(backup)
  if (!change.real && (await leadsElsewhere(path, backup))) {
    if (alone) return ''
    await rm(path) // a command has put it there: what it leads to is another file
  }
  if (!(await stat(path).catch(() => null))?.isFile()) {
    if (alone) return ''
    await assertFree(path)
    await withFoldersFor(path, () => createGuarded(path, folders, { file: backup }))
    return translate('已恢复成修改前的内容')
  }
  const current = await backupFile(context, path)
  const isOwn = (await contentHash(current)) === change.after
  const others = isOwn ? null : await withOthers(change, backup, current, context)
  if (others) {
    await overwriteGuarded(path, folders, others, current)
    return translate('已撤销这一处修改，文件的其他内容没有动')
  }
  if (await isEarlier(change, backup, backupDir)) return translate('更早的修改已经撤销，这一处也跟着撤掉了')
  if (alone && !isOwn) return ''
  await overwriteGuarded(path, folders, { file: backup }, current)
  return isOwn
    ? translate('已恢复成修改前的内容')
    : translate('整个文件回到了修改前，之后的改动也撤掉了。有这些改动的那一版留在 {0}', current)
}

/** A file with several names is another one when nothing was written to it since the copy. */
async function leadsElsewhere(path: string, backup: string): Promise<boolean> {
  const item = await lstat(path).catch(() => null)
  if (!item || item.isSymbolicLink()) return item !== null
  return item.isFile() && item.nlink > 1 && item.mtimeMs < (await stat(backup)).ctimeMs
}

/** The file without this edit, but with all that came later. Null where these can't be told apart. */
async function withOthers(
  { op, after }: FileChangeMeta,
  backup: string,
  current: string,
  { backupDir }: UndoContext,
): Promise<Uint8Array | null> {
  const edited = op === 'edit' && after ? await keptVersion(after, backupDir) : null
  if (!edited || (await stat(current)).size > largestText) return null
  const [before, left, now] = await Promise.all([readFile(backup), readFile(edited), readFile(current)])
  return workOnFile('withoutEdit', { before, after: left, now })
}

async function removeCreated(path: string, context: UndoContext): Promise<string> {
  const kept = await backupFile(context, path) // the user may have worked on it, or want it after all
  try {
    await context.trash(path)
    return translate('已撤销：新建的文件已移到回收站')
  } catch {
    await rm(path)
    return translate('已撤销。这个盘没有回收站，新建的文件留在 {0}', kept)
  }
}

/**
 * Whether the file is as it was before an earlier change, which the user has taken back already. To restore what stood there
 * before this one would bring the earlier change back.
 */
async function isEarlier({ path, after }: FileChangeMeta, backup: string, backupDir: string): Promise<boolean> {
  const now = await contentHash(path)
  if (now === null || now === after) return false
  const [, time, name] = backupName.exec(basename(backup)) ?? []
  const today = basename(dirname(backup))
  for (const day of (await readdir(backupDir)).filter(day => day <= today)) {
    for (const other of await readdir(join(backupDir, day)).catch(() => [])) {
      const [, otherTime, otherName] = backupName.exec(other) ?? []
      const isBefore = otherName === name && Number(otherTime) < Number(time)
      if (isBefore && (await contentHash(join(backupDir, day, other))) === now) return true
    }
  }
  return false
}

/** When the copy was made, and of what. */
const backupName = /^(\d+)-\w+?-(.*)$/s

const undoMove: Undo = async (change, context) => {
  const { path, to } = change
  if (!to || !(await isOurs(change, context.backupDir))) throw new Error(translate('这个操作不能撤销'))
  if (!(await isThere(to))) return translate('移动后的文件不在了')
  await assertFree(path, to)
  await moveItem(to, path, context)
  return translate('已移回原位置')
}

const undoFolder: Undo = async ({ path, created }) => {
  if (!created) throw new Error(translate('这个操作不能撤销'))
  if (!(await isThere(path))) return translate('文件夹已经不在了')
  if ((await readdir(path)).length > 0) throw new Error(translate('文件夹里已经有文件了，不能撤销'))
  await rmdir(path)
  return translate('已删除新建的空文件夹')
}

const undoDeletion: Undo = async ({ path, backup }) => {
  if (!backup || !(await isThere(backup))) throw new Error(translate('删除的内容在回收站里，可以从回收站还原'))
  await assertFree(path)
  await copyBack(backup, path)
  return translate('已从备份恢复')
}

const undos: Partial<Record<FileChangeMeta['op'], Undo>> = {
  write: undoContent,
  edit: undoContent,
  move: undoMove,
  mkdir: undoFolder,
  delete: undoDeletion,
}

async function assertFree(path: string, from?: string): Promise<void> {
  if (!(await makeWay(path, from))) throw new Error(translate('原位置已有同名文件，无法撤销'))
}
