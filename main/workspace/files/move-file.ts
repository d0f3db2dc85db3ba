import { rename } from 'node:fs/promises'
import { extname } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { mayHoldSecrets, placesOfCopy } from '../../safety'
import { samePath } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { approveWrite } from '../approve-action'
import { demandLeave, readGuarded } from '../disk/guarded-file'
import { statOf } from '../disk/stat-of'
import { withFoldersFor } from '../disk/with-folders'
import { changed, denied, type FileTool, type FileToolContext } from '../file-tool'
import { existingToolPath, newToolPath } from '../tool-path'
import { copyWhole, discard, markOfChange } from '../undo/backups'
import { assertText, isText } from './edit/text-name'

/** Moves or renames a file or folder. */
export const moveFile: FileTool = async (args, context) => {
  const { path, to } = await checkMove(args, context)
  const question = { title: translate('移动 {0}', path), detail: `→ ${to}` }
  if (!(await approveWrite(context, question, [path, ...placesOfCopy(path, to)])))
    return denied({ op: 'move', path, to })
  context.signal.throwIfAborted()
  await checkMove(args, context) // the question may have been open for long
  const made = await moveItem(path, to, context)
  const mark = await markOfChange(context.backupDir, path, to)
  return changed(translate('已移动到 {0}', to), { op: 'move', path, to, ...made, ...mark })
}

async function checkMove(
  args: Record<string, unknown>,
  context: FileToolContext,
): Promise<{ path: string; to: string }> {
  const path = await existingToolPath(args.from, context.roots)
  const to = await newToolPath(args.to, context.roots)
  if (!(await isThere(path))) throw new ToolInputError(translate('不存在：{0}', path))
  const isRespelt = path !== to && samePath(path, to) // "preise" as "Preise", which is the same file on Windows
  if (!isRespelt && (await isThere(to))) throw new ToolInputError(translate('目标已存在：{0}', to))
  const isOtherKind = extname(path).toLowerCase() !== extname(to).toLowerCase()
  if (isOtherKind && (await statOf(path))?.isFile() && isText(await readGuarded(path, context.roots, 8000)))
    assertText(to, context)
  if (mayHoldSecrets(path) && !mayHoldSecrets(to)) demandLeave(path, context) // there, it could be read unasked
  return { path, to }
}

/**
 * Makes the folders that it needs. Also to another disk, unless the signal comes before all is there. What was there then
 * goes to the trash.
 */
export async function moveItem(
  path: string,
  to: string,
  { trash, signal }: Pick<FileToolContext, 'trash'> & Partial<Pick<FileToolContext, 'signal'>>,
): ReturnType<typeof withFoldersFor> {
  return withFoldersFor(to, async () => {
    try {
      await rename(path, to)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
      await copyWhole(path, to, signal)
      await discard(path, trash)
    }
  })
}
