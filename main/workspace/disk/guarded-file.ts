import { constants } from 'node:fs'
import { type FileHandle, lstat, open } from 'node:fs/promises'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { ChangedMeanwhile, ToolInputError } from '../../../shared/tools/tool-failure'
import { holdsKeys, keyStart } from '../../safety'
import { realPlaceOf } from '../../shell'
import { assertInside } from '../tool-path'
import { statOf, versionOf } from './stat-of'

/** Longer files are neither read as a whole nor edited. */
export const largestText = 20 * 1024 * 1024
/** Of what is only handed on. */
export const largestCopy = 500 * 1024 * 1024

/** What the model may see of the open folders. */
export interface Reader {
  roots: readonly string[]
  mode: ApprovalMode
  /** Versions of files that the model has read or written, by `versionOf`. */
  known?: ReadonlySet<string> | undefined
  /** Files with keys that the user lets it read in this call. */
  allowed?: ReadonlySet<string>
  signal?: AbortSignal
}

/** Thrown where the model would read keys or passwords. `withLeave` asks the user. */
export class NeedsLeave extends Error {
  constructor(readonly file: string) {
    super(translate('{0} 可能存有密码或密钥，没有读取', file))
  }
}

export function demandLeave(file: string, { mode, allowed }: Reader): void {
  if (mode !== 'full' && !allowed?.has(file)) throw new NeedsLeave(file)
}

/**
 * Opens a file whose content the model gets. What it is called to reach it says little: the file that is open is judged,
 * by the place where it lies. A link may also name what lies under a plain name.
 */
export function openForModel<T>(path: string, reader: Reader, use: (file: FileHandle) => Promise<T>): Promise<T> {
  return withGuarded(path, reader.roots, constants.O_RDONLY, async (file, place) => {
    const start = await startOf(file, keyStart)
    const secret = [place, path].find(name => holdsKeys(name, start))
    const info = secret && (await statOf(place))
    if (secret && !(info && reader.known?.has(versionOf(info)))) demandLeave(secret, reader)
    return use(file)
  })
}

/** The start of a file for the model, up to `most` bytes. */
export function readForModel(path: string, reader: Reader, most: number): Promise<Buffer> {
  return openForModel(path, reader, file => startOf(file, most))
}

/** The same for what the model doesn't get to see. */
export function readGuarded(path: string, roots: readonly string[], most: number): Promise<Buffer> {
  return withGuarded(path, roots, constants.O_RDONLY, file => startOf(file, most))
}

async function startOf(file: FileHandle, most: number): Promise<Buffer> {
  const { size } = await file.stat()
  const bytes = Buffer.allocUnsafe(Math.min(most, size))
  let length = 0
  while (length < bytes.length) {
    const { bytesRead } = await file.read(bytes, length, bytes.length - length, length)
    if (bytesRead === 0) break // it has become shorter
    length += bytesRead
  }
  return bytes.subarray(0, length)
}

/** `use` also gets where the file really lies. */
export async function withGuarded<T>(
  path: string,
  roots: readonly string[],
  flags: number,
  use: (file: FileHandle, place: string) => Promise<T>,
): Promise<T> {
  await assertInside(path, roots)
  const file = await open(path, flags | (constants.O_NONBLOCK ?? 0)) // opening a pipe would wait for its other end
  try {
    return await use(file, await checkedPlace(file, path, roots))
  } finally {
    await file.close()
  }
}

/**
 * Between the check of a path and its use a folder may become a link that leads out. So the file is checked once it is
 * open: it must be the very file that lies inside the folders now.
 */
export async function checkedPlace(file: FileHandle, path: string, roots: readonly string[]): Promise<string> {
  const opened = await file.stat({ bigint: true })
  const place = await realPlaceOf(path)
  const lying = await lstat(place, { bigint: true })
  await assertInside(place, roots)
  if (opened.ino !== lying.ino || driveOf(opened) !== driveOf(lying)) throw new ChangedMeanwhile(path)
  if (!opened.isFile()) throw new ToolInputError(translate('不是普通文件：{0}', path))
  return place
}

/** On Windows, some versions of Node.js tell only half of the number for an open file, and all of it for a path. */
const driveOf = ({ dev }: { dev: bigint }) => (process.platform === 'win32' ? BigInt.asUintN(32, dev) : dev)
