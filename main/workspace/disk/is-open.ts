import { dirname } from 'node:path'
import { dataFolderName, isInsideFolders, leadsInside, realPathOf, realPlaceOf } from '../../shell/disk/folders'

/** Without the skills and the runs of workflows, with which the model works. */
const ownData = new RegExp(`[\\\\/]${dataFolderName}(?:$|[\\\\/](?!(?:skills|workflows[\\\\/]runs)(?:[\\\\/]|$)))`, 'i')

/**
 * Whether the model may reach a path by one of the folders. A folder that has our own data in it does not open that, or
 * the model could allow itself everything. One that lies in there does: an agent's memory.
 */
export function isOpen(path: string, roots: readonly string[]): boolean {
  return roots.some(root => isInsideFolders(path, [root]) && !isOwnData(realPathOf(path), realPathOf(root)))
}

/** The same while the program goes on. */
export async function mayBeReached(path: string, roots: readonly string[]): Promise<boolean> {
  for (const root of roots)
    if ((await leadsInside(path, [root])) && !isOwnData(await realPlaceOf(path), await realPlaceOf(root))) return true
  return false
}

const isOwnData = (place: string, root: string) => ownData.test(place.slice(dirname(root).length))
