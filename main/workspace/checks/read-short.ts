import { readFile, stat } from 'node:fs/promises'
import { decodeTextBytes } from '../../shell/disk/text-encoding'

/** Empty when it is missing, or too long to be checked. */
export async function readShort(path: string): Promise<string> {
  const info = await stat(path).catch(() => null)
  if (!info?.isFile() || info.size >= 400_000) return ''
  return readFile(path).then(decodeTextBytes, () => '')
}
