import { chmodSync, existsSync, mkdirSync, renameSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { deleteTree } from '../../../desktop/system/delete-files.mjs'
import { dataFolderName } from '../disk/folders'

/** Names that the program had before, with those of their data folders. The latest comes first. */
const formerNames = [
  { product: 'Orva', data: dataFolderName },
  { product: 'Zivel', data: 'zivel-data' },
]

/** Below the data root, where the browser's own files lie too. */
export function dataFolderIn(root: string): string {
  return join(root, dataFolderName)
}

/** Another place for all per-user data, if one is set. */
export function dataRootFromEnvironment(env: NodeJS.ProcessEnv): string | null {
  return env.TAVRIN_USER_DATA || env.ORVA_USER_DATA || env.ZIVEL_USER_DATA || null
}

/**
 * Takes over the data of an earlier version. Answers what it did, for the log. Throws when it could not, and has then
 * left the old data where it was and made no data folder, so that the next start tries again.
 *
 * `appData` is where earlier versions kept their folders; null when this root was chosen on purpose.
 */
export async function migrateDataFolder(root: string, appData: string | null): Promise<string | null> {
  const target = dataFolderIn(root)
  const renamed = join(root, 'zivel-data')
  if (existsSync(target)) return null
  if (existsSync(renamed)) {
    renameSync(renamed, target)
    return `renamed ${renamed} → ${target}`
  }
  const former = formerNames.find(({ product, data }) => appData && existsSync(join(appData, product, data)))
  return former && appData ? takeOver(join(appData, former.product), former.data, root) : null
}

/** Moves the whole former folder. Where something holds it in place, its data is copied. */
async function takeOver(former: string, data: string, root: string): Promise<string> {
  const target = dataFolderIn(root)
  const copying = `${target}.copying`
  deleteTree(copying) // of a start that was cut short
  if (moveWhole(former, root)) {
    chmodSync(root, 0o700) // earlier versions let others look in
    if (data !== basename(target)) renameSync(join(root, data), target)
    return `moved ${former} → ${root}`
  }
  try {
    mkdirSync(root, { recursive: true, mode: 0o700 })
    await cp(join(former, data), copying, { recursive: true, preserveTimestamps: true })
    renameSync(copying, target) // only now is it a data folder: a copy cut short is begun anew
  } catch (error) {
    deleteTree(copying)
    throw error
  }
  return `copied ${join(former, data)} → ${target}`
}

function moveWhole(former: string, root: string): boolean {
  // Without a data folder it only holds what an earlier start left of the browser's files.
  const aside = existsSync(root) ? `${root}.before-${Date.now()}` : null
  try {
    if (aside) renameSync(root, aside)
    renameSync(former, root)
    return true
  } catch {
    if (aside && existsSync(aside)) renameSync(aside, root)
    return false
  }
}
