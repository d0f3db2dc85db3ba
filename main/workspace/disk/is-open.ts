import { dirname } from 'node:path'
import { dataFolderName, isInsideFolders, realPathOf } from '../../shell/disk/folders'

/** Without the skills and the runs of workflows, with which the model works. */
const ownData = new RegExp(`[\\\\/]${dataFolderName}(?:$|[\\\\/](?!(?:skills|workflows[\\\\/]runs)(?:[\\\\/]|$)))`, 'i')

/**
 * Whether the model may reach a path by one of the folders. A folder that has our own data in it does not open that, or
 * the model could allow itself everything. One that lies in there does: an agent's memory.
 */
export function isOpen(path: string, roots: readonly string[]): boolean {
  return roots.some(
    root => isInsideFolders(path, [root]) && !ownData.test(realPathOf(path).slice(dirname(realPathOf(root)).length)),
  )
}
