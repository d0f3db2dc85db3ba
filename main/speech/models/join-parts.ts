/** Model files that were cut into parts, to get past a limit on the size of files. */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { lstat, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { shape } from '../../../shared/basics/shape'
import { readJsonFile, renameNew, sizeOfFile } from '../../shell'

/**
 * While this file is in a folder, the rescan of the models treats the folder as not yet joined.
 */
export const partsFile = 'parts.json'

/**
 * `size` is that of the joined file in bytes, and `parts` are in the order of their content.
 */
interface SplitFileEntry {
  file: string
  size: number
  parts: string[]
  sha256: string
  /** By position. */
  partSha256?: string[]
}

/**
 * An empty digest in `partSha256` is skipped by the comparison in `joinFile`, so that part is not
 * called bad.
 */
const entryShape = shape.record<SplitFileEntry>(
  { file: shape.text, size: shape.number, parts: shape.list(shape.text), sha256: shape.text },
  { partSha256: shape.list(shape.or(shape.text, '')) },
)

/** Joins what the folder's parts.json lists, then deletes the parts and the list. Without a readable list, nothing. */
export async function joinModelParts(dir: string): Promise<void> {
  const stored = readJsonFile(join(dir, partsFile))
  if (stored === null) return
  // The list may be a single entry or an array of them.
  for (const listed of [stored].flat()) {
    const entry = entryShape(listed)
    if (!entry) throw new Error(`${partsFile} has an entry that names no split file`)
    await checkNames(dir, entry)
    // A target of the full size was joined by an earlier run, whose parts may be gone, so they are
    // not asked for.
    if ((await sizeOfFile(join(dir, entry.file))) !== entry.size) await joinFile(dir, entry)
  }
  // Reached only when no entry has failed. After an error the list stays, and the next rescan
  // tries again.
  await rm(join(dir, partsFile))
}

/** The list comes from elsewhere, and what it names is read, replaced and deleted. */
async function checkNames(dir: string, { file, parts }: SplitFileEntry): Promise<void> {
  for (const name of [file, ...parts]) {
    // Refuses separators, colons, NUL and names that are empty or just dots, such as "..". `lstat`
    // doesn't follow links, so a link is refused too. A name that doesn't exist passes, as the
    // target usually doesn't exist yet.
    const foreign = /[\\/:\0]|^\.*$/.test(name) || (await lstat(join(dir, name)).catch(() => null))?.isFile() === false
    if (foreign) throw new Error(`${JSON.stringify(name)} is no plain file of the model's folder`)
  }
  // The parts are deleted at the end, and the joined file would go with them.
  if (parts.includes(file)) throw new Error(`${file} is listed as a part of itself`)
}

/**
 * The target gets its name only after the digest of the whole has matched, and the parts go last,
 * so a crash in between loses no content.
 */
async function joinFile(dir: string, entry: SplitFileEntry): Promise<void> {
  const { file, parts, sha256, partSha256 } = entry
  const sizes = await Promise.all(parts.map(part => sizeOfFile(join(dir, part))))
  const missing = parts.filter((_, i) => sizes[i] === null)
  if (missing.length > 0) throw new Error(`missing ${missing.join(', ')}`)

  const remove = (names: string[]) => Promise.all(names.map(name => rm(join(dir, name), { force: true })))
  const joining = `${file}.joining`
  // A rest of an interrupted run would make the exclusive `open` in `concatenate` fail.
  await remove([joining])
  try {
    const digests = await concatenate(dir, parts, joining)
    if (digests.whole !== sha256.toLowerCase()) {
      // Only parts that are proven bad are deleted, so that just these have to be fetched again.
      // Without digests of the parts, all of them stay.
      const bad = parts.filter((_, i) => partSha256?.[i] && partSha256[i].toLowerCase() !== digests.parts[i])
      await remove(bad)
      throw new Error(`checksum mismatch for ${file}${bad.length > 0 ? ` (bad: ${bad.join(', ')})` : ''}`)
    }
    await renameNew(join(dir, joining), join(dir, file))
  } finally {
    await remove([joining])
  }
  await remove(parts)
}

/** Answers the digests of what it has written. */
async function concatenate(dir: string, parts: string[], target: string): Promise<{ whole: string; parts: string[] }> {
  const whole = createHash('sha256')
  const digests: string[] = []
  // `wx` fails if the file exists, rather than appending to it.
  const file = await open(join(dir, target), 'wx')
  try {
    for (const part of parts) {
      const own = createHash('sha256')
      for await (const piece of createReadStream(join(dir, part), { highWaterMark: 1024 ** 2 })) {
        whole.update(piece)
        own.update(piece)
        // Awaited before the next piece is read, which keeps the order and holds about 1 MiB at a
        // time.
        await file.appendFile(piece)
      }
      digests.push(own.digest('hex'))
    }
    await file.datasync() // the parts are deleted next
  } finally {
    await file.close()
  }
  return { whole: whole.digest('hex'), parts: digests }
}
