/**
 * On Windows, a virus scanner or the search looks into new files. Meanwhile neither they nor the folder around them can be
 * renamed or deleted.
 */
import { lstat, open, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const [patientMs, tryEveryMs] = [5000, 100]

/**
 * Gives a file or folder that we have just written its name. A file is on the disk before: a power cut would else leave
 * the name, and nothing under it.
 */
export async function renameNew(from: string, to: string): Promise<void> {
  if ((await lstat(from)).isFile()) await syncFile(from)
  await renamePatiently(from, to)
  await syncFile(dirname(to)).catch(() => {}) // not every file system does that for folders
}

/** Resolves when the disk has all that was written to a file. */
export async function syncFile(path: string): Promise<void> {
  const isWindows = process.platform === 'win32'
  const file = await open(path, isWindows ? 'r+' : 'r').catch(error => {
    if (isWindows) return null // which does it only for those who may write, so not for git's objects, nor for folders
    throw error
  })
  await file?.sync().finally(() => file.close())
}

async function renamePatiently(from: string, to: string): Promise<void> {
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
