import { stat } from 'node:fs/promises'
import { leadsInside } from '../../shell'

/**
 * The folder of the user's around a path that is no longer where it was. They may have renamed it: what is written then
 * would make a second one under the old name, where nobody looks for it.
 */
export async function goneFolder(path: string, folders: readonly string[]): Promise<string | undefined> {
  for (const folder of folders) {
    const isThere = (await stat(folder).catch(() => null))?.isDirectory()
    if (!isThere && (await leadsInside(path, [folder]))) return folder
  }
  return undefined
}
