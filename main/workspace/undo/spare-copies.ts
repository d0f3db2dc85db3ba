import { type BigIntStats, constants } from 'node:fs'
import { copyFile, mkdir, rename, rm, utimes } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { fileDate } from '../../../shared/basics/format'
import { lowerCaseId } from '../../../shared/basics/random-id'
import type { RewindEntry } from '../../../shared/workspace'
import { leadsInside, log, syncFile } from '../../shell'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { finishCopy } from './backups'
import { itemsIn } from './moved-files'
import { changedSince, checkOut, type Stored, storedAround } from './stored-files'

/** Nobody waits for the copies of more before a command. */
const mostFiles = 500
const mostBytes = 100 * 1024 * 1024

interface Place {
  roots: readonly string[]
  backupDir: string
  /** Versions of files that the chat's commands have made. The user's come first. */
  left: ReadonlySet<string>
}

/** Where a file is now that a command may have moved. */
export type PlaceNow = (path: string) => string

/**
 * No line tells all that it changes, least of all one that runs a program in Python. So the newest files that git has not
 * stored are copied before it runs, the `named` ones too, but for those that are `known`. What is called then tells which
 * files have changed since, and keeps the copies of these. What git had stored comes from there. Without a `backup` is what
 * was too much.
 */
export async function keepSpares(
  folders: readonly string[],
  place: Place,
  { named, known }: { named: Iterable<string>; known: ReadonlyMap<string, unknown> },
): Promise<(placeNow: PlaceNow) => Promise<RewindEntry[]>> {
  const at = Date.now()
  const day = join(place.backupDir, fileDate(at))
  const newSpare = () => join(day, `${at}-${lowerCaseId(5)}.tmp`)
  const repositories = new Map<string, Stored>()
  const searched = await sideBySide([...new Set(folders)], async folder => {
    const stored = await storedAround(folder)
    if (stored) repositories.set(stored.top, stored)
    const unstored = stored?.except ?? []
    return [...unstored, ...(await itemsIn(stored ? unstored : [folder]))]
  })
  const files = await newestFirst([...named, ...searched.flat()], place)
  const spares = files.filter(({ path }) => !known.has(path)).map(file => ({ ...file, spare: newSpare() }))
  await mkdir(day, { recursive: true, mode: 0o700 }).catch(() => {})
  // A full disk keeps no command from running: it may be the one that makes room.
  await sideBySide(whatFits(spares), ({ path, spare }) =>
    copyFile(path, spare, constants.COPYFILE_FICLONE).catch(() => rm(spare, { force: true })),
  )

  const entryOf = async (path: string, spare: string, finish: () => Promise<void>): Promise<RewindEntry> => {
    const entry = { op: 'write' as const, path, at }
    try {
      await finish()
      await syncFile(spare)
      return { ...entry, backup: await finishCopy(spare, path) }
    } catch (error) {
      log('no copy of a file that a command has changed:', error)
      return entry
    } finally {
      await rm(spare, { force: true })
    }
  }
  return async placeNow => {
    const unstored = await sideBySide(spares, async ({ path, file, spare }) => {
      const now = await statOf(placeNow(path)).catch(() => null)
      if (!now || versionOf(now) !== versionOf(file))
        return [await entryOf(path, spare, () => utimes(spare, file.atime, file.mtime))]
      await rm(spare, { force: true })
      return []
    })
    const stored = await sideBySide([...repositories.values()], async repository => {
      const changed = await sideBySide(await changedSince(repository), async path => {
        const now = placeNow(path)
        const isOnlyMoved = now !== path && ((await statOf(now).catch(() => null))?.mtimeMs ?? at) < at
        return isOnlyMoved || known.has(path) || !(await leadsInside(path, place.roots)) ? [] : [path]
      })
      const paths = changed.flat()
      if (paths.length === 0) return []
      const folder = newSpare()
      await checkOut(repository, paths.slice(0, mostFiles), folder, mostBytes).catch(error =>
        log('no copies from git:', error),
      )
      const copies = await sideBySide(paths, path => {
        const spare = newSpare()
        return entryOf(path, spare, () => rename(join(folder, relative(repository.top, path)), spare))
      })
      await rm(folder, { recursive: true, force: true })
      return copies
    })
    return [...unstored, ...stored].flat()
  }
}

async function newestFirst(paths: readonly string[], { roots, left }: Place) {
  const files = await sideBySide([...new Set(paths)], async path => {
    const file = (await leadsInside(path, roots)) ? await statOf(path).catch(() => null) : null
    return file?.isFile() ? [{ path, file, isOwn: left.has(versionOf(file)) }] : []
  })
  return files.flat().sort((a, b) => Number(a.isOwn) - Number(b.isOwn) || Number(b.file.mtimeNs - a.file.mtimeNs))
}

function whatFits<File extends { file: BigIntStats }>(files: File[]): File[] {
  let room = mostBytes
  return files.slice(0, mostFiles).filter(({ file }) => {
    const fits = Number(file.size) <= room
    if (fits) room -= Number(file.size)
    return fits
  })
}
