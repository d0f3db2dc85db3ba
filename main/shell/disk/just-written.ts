/**
 * On Windows, a virus scanner or the search looks into new files. Meanwhile neither they nor the folder around them can be
 * renamed or deleted.
 */
import { rename, rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

const [patientMs, tryEveryMs] = [5000, 100]

/** Renames a file or folder that we have just written. */
export async function renameNew(from: string, to: string): Promise<void> {
  for (let waited = 0; ; waited += tryEveryMs) {
    try {
      return await rename(from, to)
    } catch (error) {
      const mayBeHeld = ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
      if (process.platform !== 'win32' || !mayBeHeld || waited >= patientMs) throw error
      await wait(tryEveryMs)
    }
  }
}

/** A file or folder. Never fails: what was made there is of use, whether it goes or not. */
export async function removeTemporary(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
}
