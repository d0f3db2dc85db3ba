/*
 * Creates a folder inside the turn's roots once approval is given. A folder that is already there
 * counts as success without a question, while anything else at the path is an error.
 */
import { mkdir } from 'node:fs/promises'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { isFolder } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { approveAction } from '../approve-action'
import { changed, denied, type FileTool, looked } from '../file-tool'
import { newToolPath, resolveToolPath } from '../tool-path'

/** Makes a folder, and the folders above it that are missing. */
export const createDirectory: FileTool = async (args, context) => {
  const path = await newToolPath(args.path, context.roots)
  if (isFolder(path)) return looked(translate('文件夹已存在：{0}', path), { op: 'mkdir', path })
  if (await isThere(path)) throw new ToolInputError(translate('目标已存在：{0}', path))
  const question = { risk: 'write', title: translate('新建文件夹 {0}', path) } as const
  if (!(await approveAction(context, question))) return denied({ op: 'mkdir', path })
  context.signal.throwIfAborted()
  await resolveToolPath(path, context.roots) // the question may have been open for long
  // The answer is the topmost folder that had to be made: for a/b/c with only a there, newFolder
  // is a/b. Undefined means that the folder appeared meanwhile, so nothing is marked as created.
  const newFolder = await mkdir(path, { recursive: true })
  const made = newFolder !== undefined && { created: true, newFolder }
  return changed(translate('已创建文件夹 {0}', path), { op: 'mkdir', path, ...made })
}
