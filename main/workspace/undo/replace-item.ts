import { mkdir, rename, rm, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { lowerCaseId } from '../../../shared/basics/random-id'
import { isThere } from '../../shell/disk/is-there'
import { assertWhole, copyItem } from './backups'

/** Puts a kept copy of a file or folder in the place of what is there now. That goes only when all of it is copied. */
export async function replaceItem(from: string, path: string): Promise<void> {
  await assertWhole(from)
  const folder = dirname(path)
  await mkdir(folder, { recursive: true })
  const beside = join(folder, `.tavrin-${Date.now().toString(36)}${lowerCaseId(5)}`)
  const [next, old] = [`${beside}-next`, `${beside}-old`]
  try {
    await copyItem(from, next)
    const now = new Date()
    if (await isThere(path)) await utimes(next, now, now) // programs that build from it must see the change
    // A file takes another's place in one step. With folders it needs two.
    await rename(next, path).catch(() => swap(next, path, old))
  } catch (error) {
    await rm(next, { recursive: true, force: true })
    throw error
  }
}

async function swap(next: string, path: string, old: string): Promise<void> {
  await rename(path, old)
  try {
    await rename(next, path)
  } catch (error) {
    await rename(old, path)
    throw error
  }
  await rm(old, { recursive: true, force: true })
}
