import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'

/** Tells later whether a file is still as a tool left it. */
export function contentHashOf(bytes: Uint8Array): string {
  return createHash('sha1').update(bytes).digest('hex').slice(0, 16)
}

/** The same of a file on disk; null when it can't be read. */
export async function contentHash(path: string): Promise<string | null> {
  const hash = createHash('sha1')
  try {
    await pipeline(createReadStream(path), hash)
    return hash.digest('hex').slice(0, 16)
  } catch {
    return null
  }
}
