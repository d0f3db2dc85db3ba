import { digestOfFile, shortDigest } from '../../shell/disk/digests'

/** Tells later whether a file is still as a tool left it. */
export function contentHashOf(bytes: Uint8Array): string {
  return shortDigest(bytes, 16)
}

/** The hash of a file on disk, as `contentHashOf` has it of its bytes. Null when it can't be read. */
export async function contentHash(path: string): Promise<string | null> {
  return (await digestOfFile(path, 'sha1'))?.slice(0, 16) ?? null
}
