import { constants, copyFile, mkdir, rm, utimes } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { fileDate } from '../../../shared/basics/format'
import { lowerCaseId } from '../../../shared/basics/random-id'
import type { RewindEntry } from '../../../shared/workspace'
import { notStoredAround } from '../../safety'
import { leadsInside, log, syncFile } from '../../shell'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { finishCopy } from './backups'
import { itemsIn } from './moved-files'

/** Nobody waits for the copies of more before a command. */
const mostFiles = 500
const mostBytes = 100 * 1024 * 1024

export type Copy = RewindEntry & { backup: string }

interface Place {
  roots: readonly string[]
  backupDir: string
  left: ReadonlySet<string>
}

/**
 * No line tells all that it changes, least of all one that runs a program in Python. So the newest files that git has not
 * stored are copied before it runs, but for those that are `known`. What is called then tells which of them have changed
 * since, wherever they were moved, and keeps the copies of these.
 */
export async function keepSpares(
  folders: readonly string[],
  place: Place,
  known: ReadonlyMap<string, unknown>,
): Promise<(moves: readonly RewindEntry[]) => Promise<Copy[]>> {
  const at = Date.now()
  const day = join(place.backupDir, fileDate(at))
  const files = (await newestIn(folders, place)).filter(({ path }) => !known.has(path))
  const spares = files.map(file => ({ ...file, spare: join(day, `${at}-${lowerCaseId(5)}.tmp`) }))
  await mkdir(day, { recursive: true, mode: 0o700 }).catch(() => {})
  // A full disk keeps no command from running: it may be the one that makes room.
  await sideBySide(spares, ({ path, spare }) =>
    copyFile(path, spare, constants.COPYFILE_FICLONE).catch(() => rm(spare, { force: true })),
  )
  return async moves => {
    const changed = await sideBySide(spares, async ({ path, file, spare }) => {
      try {
        const moved = moves.find(one => path === one.path || path.startsWith(one.path + sep))
        const now = await statOf(moved ? moved.to + path.slice(moved.path.length) : path)
        if (now && versionOf(now) === versionOf(file)) return []
        await utimes(spare, file.atime, file.mtime)
        await syncFile(spare)
        return [{ op: 'write' as const, path, backup: await finishCopy(spare, path), at }]
      } catch (error) {
        log('no copy of a file that a command has changed:', error)
        return []
      } finally {
        await rm(spare, { force: true })
      }
    })
    return changed.flat()
  }
}

async function newestIn(folders: readonly string[], { roots, left }: Place) {
  const found = await sideBySide([...new Set(folders)], async folder => {
    const named = await notStoredAround(folder)
    return [...(named ?? []), ...(await itemsIn(named ?? [folder]))]
  })
  const files = await sideBySide([...new Set(found.flat())], async path => {
    const file = (await leadsInside(path, roots)) ? await statOf(path).catch(() => null) : null
    return file?.isFile() && !left.has(versionOf(file)) ? [{ path, file }] : []
  })
  let room = mostBytes
  const newest = files.flat().sort((a, b) => Number(b.file.mtimeNs - a.file.mtimeNs))
  return newest.slice(0, mostFiles).filter(({ file }) => {
    const fits = Number(file.size) <= room
    if (fits) room -= Number(file.size)
    return fits
  })
}
