import type { BigIntStats } from 'node:fs'
import { extname } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { extentText } from '../../../shared/workspace'
import { samePath } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { contentHashOf } from '../disk/content-hash'
import { fileAt, fileInside } from '../disk/file-at'
import { largestText, readGuarded } from '../disk/guarded-file'
import { statOf } from '../disk/stat-of'
import type { ChatFile, FileToolContext } from '../file-tool'
import { existingToolPath } from '../tool-path'
import { undoneVersion } from '../undo/undone-version'
import { workOnFile } from '../work-on-file'
import { changeFile } from './edit/change-file'
import type { LineDiff } from './edit/line-diff'
import { assertText, isText } from './edit/text-name'

/**
 * Puts a copy of what the conversation has, such as a deck that was made in it, of an earlier version or of a file into an
 * open folder, as it is. A name means the folder's file, unless that is the one to be written.
 */
export async function saveCopy(id: string, path: string, context: FileToolContext): Promise<ToolResult> {
  const isTarget = samePath(await existingToolPath(id, context.roots), path)
  const file: ChatFile | null =
    (/^[a-z]\d+$/i.test(id) ? await context.fileOfChat(id) : null) ??
    (await undoneVersion(id, context)) ??
    (isTarget ? null : await fileAt(id, context)) ??
    (await context.fileOfChat(id)) ??
    (await fileInside(id, outer => context.fileOfChat(outer)))
  if (!file) throw new ToolInputError(translate('这个对话里没有文件 {0}', id))
  assertFits(id, file, path, context)
  const before = await statOf(path)
  if (before?.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const { bytes } = file
  const lines = await changeIn(path, before, bytes, context)
  const extent = before && lines.size === undefined ? translate('（{0}）', extentText(lines)) : ''
  return changeFile(
    {
      op: 'write',
      path,
      before,
      bytes,
      hash: contentHashOf(bytes),
      ...lines,
      question: {
        title: translate(before ? '覆盖文件 {0}' : '新建文件 {0}', path),
        detail: translate('内容来自 {0}', file.name ?? id), // the user knows no "d2"
        created: !before,
      },
      done: translate('已把 {0} 保存到 {1}', id, path) + extent,
    },
    context,
  )
}

/** A text can have the name of any text. */
function assertFits(id: string, { ext, bytes }: ChatFile, path: string, context: FileToolContext): void {
  if (extname(path).toLowerCase() === (ext && `.${ext}`)) return
  if (!isText(bytes)) throw new ToolInputError(translate('{0} 是 {1} 文件，path 也要以 {1} 结尾', id, `.${ext}`))
  assertText(path, context)
}

/** What the user sees of it: the lines of a text, as if the model had written them. */
async function changeIn(
  path: string,
  before: BigIntStats | null,
  bytes: Uint8Array,
  { roots, signal }: FileToolContext,
): Promise<LineDiff & { size?: number }> {
  const isShort = bytes.length <= largestText && (before?.size ?? 0) <= largestText
  if (!isShort || !isText(bytes)) return { diff: [], added: 0, removed: 0, size: bytes.length }
  const old = before ? await readGuarded(path, roots, largestText) : null
  const content = decodeTextBytes(bytes)
  const { diff, added, removed } = await workOnFile('newContent', { bytes: old, content, marked: false }, signal)
  return { diff, added, removed }
}
