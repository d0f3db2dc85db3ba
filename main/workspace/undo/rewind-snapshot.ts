import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { fileDate } from '../../../shared/basics/format'
import { lowerCaseId } from '../../../shared/basics/random-id'
import { shape } from '../../../shared/basics/shape'
import { translate } from '../../../shared/texts/translate'
import { isInsideFolders, log, readJsonFile } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { sideBySide } from '../disk/side-by-side'
import { failureText } from '../failure-text'
import { discard, keepCopy } from './backups'
import { replaceItem } from './replace-item'
import { rewindRefusal } from './rewind-journal'
import type { UndoContext } from './undo-change'

/** What stood at the paths before a rewind, in `manifest.json` beside the copies. */
interface RewindManifest {
  v: 1
  at: number
  /** Without a copy there was nothing. */
  items: { path: string; copy?: string }[]
}

export interface RewindSnapshot {
  id: string
  /** Paths that could not be kept, with the reason. */
  failed: Map<string, string>
}

/** Keeps what stands at the paths now, so that a rewind can be taken back. */
export async function snapshotBeforeRewind(paths: readonly string[], backupDir: string): Promise<RewindSnapshot> {
  const id = Date.now().toString(36) + lowerCaseId(4)
  const folder = join(backupDir, fileDate(Date.now()), `rewind-${id}`)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const failed = new Map<string, string>()
  const items = await sideBySide(paths, async (path, i) => {
    try {
      return [{ path, ...((await isThere(path)) && { copy: await keepCopy(path, folder, `${i}`) }) }]
    } catch (error) {
      failed.set(path, failureText(error))
      log('rewind: could not keep', path, failureText(error))
      return []
    }
  })
  const manifest: RewindManifest = { v: 1, at: Date.now(), items: items.flat() }
  await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest), { mode: 0o600 })
  return { id, failed }
}

/** An item without a copy has its path removed, so a copy that can't be read must not count as none. */
const itemShape = shape.record({ path: shape.text, copy: stored => (stored == null ? null : shape.text(stored)) })
const manifestShape = shape.record<RewindManifest>({ items: shape.list(itemShape) })

/** Puts back what a rewind has changed. Answers for how many paths. */
export async function restoreRewindSnapshot(id: string, { folders, backupDir, trash }: UndoContext): Promise<number> {
  const folder = await findRewindSnapshot(id, backupDir)
  const manifest = folder && manifestShape(readJsonFile(join(folder, 'manifest.json')))
  if (!manifest) throw new Error(translate('找不到还原前的备份，无法撤销'))
  let restored = 0
  const putBack = async ({ path, copy }: RewindManifest['items'][number]) => {
    if (await rewindRefusal(path, folders)) return
    if (copy && !isInsideFolders(copy, [folder])) return
    try {
      if (copy) await replaceItem(copy, path)
      else if (await isThere(path)) await discard(path, trash)
      restored++
    } catch (error) {
      log('rewind: could not undo', path, failureText(error))
    }
  }
  // Folders before what lies in them: those of one depth are in nobody's way.
  const depthOf = ({ path }: { path: string }) => path.split(sep).length
  for (const depth of [...new Set(manifest.items.map(depthOf))].sort((a, b) => a - b)) {
    const level = manifest.items.filter(item => depthOf(item) === depth)
    await sideBySide(level, putBack)
  }
  log(`rewind: undone (${restored} path(s))`)
  return restored
}

async function findRewindSnapshot(id: string, backupDir: string): Promise<string | null> {
  if (!/^[a-z\d]+$/i.test(id)) return null
  const days = await readdir(backupDir).catch(() => [])
  for (const day of days) {
    const folder = join(backupDir, day, `rewind-${id}`)
    if (await isThere(join(folder, 'manifest.json'))) return folder
  }
  return null
}
