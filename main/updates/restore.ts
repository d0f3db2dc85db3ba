/*
 * Works out at startup what the previous run left behind and turns it into fields for the update
 * state. Records are read first, because settling them may empty the folder, and the running
 * version is noted last for the next start to compare with.
 */
import { translate } from '../../shared/texts/translate'
import type { UpdateState } from '../../shared/updates'
import { log } from '../shell'
import { ownFiles, type UpdateFolder } from './update-folder'
import { isNewer } from './versions'

/** What the last run and its swap have left: a version that is new, one that was taken back, or one that still waits. */
export async function restoreUpdateState(folder: UpdateFolder, current: string): Promise<Partial<UpdateState>> {
  const { last, pending } = folder
  const notes = pending?.version === current ? pending.notes : undefined
  // With 1.2.0 noted and 1.3.0 running, this tells of an update from 1.2.0. A first run has
  // nothing noted, and an older version than before is no update.
  const updated = last && isNewer(current, last) ? { from: last, notes } : undefined
  if (updated) log('update: now running', current, 'after', last)
  const found = await whatWaits(folder, current)
  try {
    if (last !== current) folder.write(ownFiles.last, { version: current })
  } catch {
    // at worst the next start tells of this update again
  }
  return { ...found, ...(updated && { updated }) }
}

async function whatWaits(folder: UpdateFolder, current: string): Promise<Partial<UpdateState> | undefined> {
  const { report, pending } = folder
  if (report) log('update: putting the app in says', report)
  // A rollback to something older than the running version no longer matters. Otherwise the
  // version is blocked, and clean also takes the report away, so it is handled once.
  if (report?.result === 'rolledback' && isNewer(report.version, current)) {
    folder.setBlocked('rolledback', report.version, true)
    folder.clean()
    return rolledBack(report.version, current)
  }
  if (report) folder.remove(ownFiles.report)
  if (!pending) return undefined
  const { version, kind, attempts = 0, notes, date } = pending
  // Already running or overtaken, so its files can go.
  if (!isNewer(version, current)) folder.clean()
  else if (kind === 'app' && attempts >= 2) {
    log('update: the app of', version, "couldn't be put in — the installer next")
    // Makes chooseFile pick the installer for this version.
    folder.setBlocked('appFailed', version, true)
    folder.clean()
  } else if (await folder.holds(pending)) {
    log(`update: ready from before ${version}${kind === 'app' ? ' (the app)' : ''}`)
    return { phase: 'ready', version, notes, date }
  } else folder.remove(ownFiles.pending)
  return undefined
}

/**
 * Also used by the Updater when a check finds a version blocked this way.
 */
export function rolledBack(version: string, current: string): Partial<UpdateState> {
  const error = translate('新版本 {0} 在这台电脑上没能正常启动，已自动退回 {1}，等下一个版本再更新', version, current)
  return { phase: 'error', version, error }
}
