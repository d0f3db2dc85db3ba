import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { log } from '../../shell'

const dayMs = 86_400_000

/** Removes the copies of days that have long passed. Folders with other names are not ours to remove. */
export async function pruneBackups(backupDir: string, days = 30): Promise<void> {
  for (const name of await readdir(backupDir).catch(() => [])) {
    const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(name) ?? []
    if (!year || Date.now() - new Date(Number(year), Number(month) - 1, Number(day)).getTime() <= days * dayMs) continue
    await rm(join(backupDir, name), { recursive: true, force: true }).catch(error => log('backups not removed:', error))
  }
}
