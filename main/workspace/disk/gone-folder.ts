import { isFolder, isInsideFolders } from '../../shell'

/**
 * The folder of the user's around a path that is no longer where it was. They may have renamed it: what is written then
 * would make a second one under the old name, where nobody looks for it.
 */
export function goneFolder(path: string, folders: readonly string[]): string | undefined {
  return folders.find(folder => !isFolder(folder) && isInsideFolders(path, [folder]))
}
