import { lstat } from 'node:fs/promises'

/** Whether anything has this name, even a link that leads nowhere. */
export async function isThere(path: string): Promise<boolean> {
  return (await lstat(path).catch(() => null)) !== null
}
