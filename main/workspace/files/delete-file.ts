/*
 * Moves an item to the trash after approval, with a backup copy where one can be made. The same
 * check of the path runs before the question and again right before the trash call. Counting files
 * and backing up may both fail without stopping the deletion.
 */
import { lstat } from 'node:fs/promises'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { isInsideFolders, samePath } from '../../shell'
import { approveAction } from '../approve-action'
import { changed, denied, type FileTool, type FileToolContext } from '../file-tool'
import { resolveToolPath } from '../tool-path'
import { backupFile, eachFileBelow, folderSizeUpTo } from '../undo/backups'

/** Moves a file or folder to the trash. */
export const deleteFile: FileTool = async (args, context) => {
  const { path, dir, isLink } = await checkDeletion(args, context)
  // A failed count gives null and not 0, so a folder that could not be read is not called empty in
  // the question.
  const files = dir ? await countFiles(path).catch(() => null) : null
  const question = {
    risk: 'delete',
    title: translate(files === 0 ? '删除空文件夹 {0}' : dir ? '删除文件夹 {0}' : '删除文件 {0}', path),
    detail: !files
      ? translate('会移到回收站，可以从回收站还原')
      : files > mostCounted
        ? translate('里面有 {0} 多个文件。会移到回收站，可以从回收站还原', mostCounted)
        : translate('里面有 {0} 个文件。会移到回收站，可以从回收站还原', files),
  } as const
  if (!(await approveAction(context, question))) return denied({ op: 'delete', path })
  const backup = isLink ? null : await backUp(path, dir, context)
  context.signal.throwIfAborted()
  await checkDeletion(args, context) // the question may have been open for long
  await context.trash(path)
  return changed(translate('已把 {0} 移到回收站', path), {
    op: 'delete',
    path,
    ...(backup && { backup }),
    ...(dir && { dir }),
  })
}

const mostCounted = 1000

async function countFiles(folder: string): Promise<number> {
  let count = 0
  // Ends at 1001, which is enough for the question to say more than 1000 without walking through a
  // huge folder.
  for await (const _ of eachFileBelow(folder)) if (++count > mostCounted) break
  return count
}

async function checkDeletion(args: Record<string, unknown>, { roots }: FileToolContext) {
  const path = await resolveToolPath(args.path, roots)
  const item = await lstat(path).catch(() => null)
  if (!item) throw new ToolInputError(translate('不存在：{0}', path))
  const isLink = item.isSymbolicLink()
  // A real folder is also refused when a root lies in it: with the root /a/b, /a can't be deleted.
  // A link is refused only when its own path is a root.
  if (roots.some(root => samePath(root, path) || (!isLink && isInsideFolders(root, [path])))) {
    throw new ToolInputError(translate('不能删除授权的根文件夹本身'))
  }
  return { path, dir: item.isDirectory(), isLink }
}

/** Larger folders can only come back from the trash. */
const largestFolder = 64 * 1024 * 1024

/** The item also lies in the trash, so a copy that fails does not matter. */
async function backUp(path: string, dir: boolean, context: FileToolContext): Promise<string | null> {
  try {
    // The size matters only for folders; a single file is copied whatever its size.
    if (dir && (await folderSizeUpTo(path, largestFolder)) > largestFolder) return null
    return await backupFile(context, path)
  } catch {
    return null
  }
}
