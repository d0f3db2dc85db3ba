import { constants, createReadStream } from 'node:fs'
import { type FileHandle, lstat, open } from 'node:fs/promises'
import { translate } from '../../../shared/texts/translate'
import { realPathOf } from '../../shell'
import { ToolInputError } from '../tool-failure'
import { assertInside } from '../tool-path'

/** Longer files are neither read as a whole nor edited. */
export const largestText = 20 * 1024 * 1024

/** The start of a file, up to `most` bytes. */
export function readGuarded(path: string, roots: readonly string[], most: number): Promise<Buffer> {
  return withGuarded(path, roots, constants.O_RDONLY, async file => {
    const { size } = await file.stat()
    const bytes = Buffer.allocUnsafe(Math.min(most, size))
    let length = 0
    while (length < bytes.length) {
      const { bytesRead } = await file.read(bytes, length, bytes.length - length, length)
      if (bytesRead === 0) break // it has become shorter
      length += bytesRead
    }
    return bytes.subarray(0, length)
  })
}

/** A file's content, such as a stream of another one. */
type Pieces = Iterable<Uint8Array> | AsyncIterable<Uint8Array>

/**
 * Replaces what a file holds. It stays the same file, with its rights, its owner and its other names. When the disk is
 * full, its old content comes back from the backup.
 */
export function overwriteGuarded(
  path: string,
  roots: readonly string[],
  content: Pieces,
  backup: string,
): Promise<void> {
  return withGuarded(path, roots, constants.O_WRONLY, async file => {
    try {
      await file.truncate()
      await writeAll(file, content)
    } catch (error) {
      await file.truncate()
      await writeAll(file, createReadStream(backup))
      throw error
    }
  })
}

/** Fails when something has appeared at the path. */
export function createGuarded(path: string, roots: readonly string[], content: Pieces): Promise<void> {
  const flags = constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL
  return withGuarded(path, roots, flags, file => writeAll(file, content))
}

/**
 * Between the check of a path and its use a folder may become a link that leads out. So the file is checked once it is
 * open: it must be the very file that lies inside the folders now.
 */
async function withGuarded<T>(
  path: string,
  roots: readonly string[],
  flags: number,
  use: (file: FileHandle) => Promise<T>,
): Promise<T> {
  assertInside(path, roots)
  const file = await open(path, flags | (constants.O_NONBLOCK ?? 0)) // opening a pipe would wait for its other end
  try {
    const opened = await file.stat({ bigint: true })
    const place = realPathOf(path)
    const lying = await lstat(place, { bigint: true })
    if (opened.ino !== lying.ino || opened.dev !== lying.dev)
      throw new ToolInputError(translate('路径不在授权的文件夹内：{0}', path))
    assertInside(place, roots)
    if (!opened.isFile()) throw new ToolInputError(translate('不是普通文件：{0}', path))
    return await use(file)
  } finally {
    await file.close()
  }
}

async function writeAll(file: FileHandle, pieces: Pieces): Promise<void> {
  let position = 0
  for await (const piece of pieces) {
    const end = position + piece.length
    while (position < end) {
      const done = piece.length - (end - position)
      position += (await file.write(piece, done, end - position, position)).bytesWritten
    }
  }
}
