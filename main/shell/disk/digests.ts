import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'

/** A name for a content, of so many hex digits. Not for what a stranger could forge. */
export function shortDigest(content: string | Uint8Array, digits: number): string {
  return createHash('sha1').update(content).digest('hex').slice(0, digits)
}

/** In lower-case hex. Null for a file that can't be read. */
export async function digestOfFile(path: string, algorithm: 'sha1' | 'sha256'): Promise<string | null> {
  const hash = createHash(algorithm)
  try {
    for await (const block of createReadStream(path)) hash.update(block)
    return hash.digest('hex')
  } catch {
    return null
  }
}
