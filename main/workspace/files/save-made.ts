import { extname } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tool'
import { contentHashOf } from '../disk/content-hash'
import { statOf } from '../disk/stat-of'
import { ToolInputError } from '../tool-failure'
import { changeFile } from './change-file'
import type { FileToolContext } from './file-tool'

/** Puts a copy of what the conversation has, such as a deck that was made in it, into an open folder. */
export async function saveMade(id: string, path: string, context: FileToolContext): Promise<ToolResult> {
  const made = await context.fileOfChat(id)
  if (!made) throw new ToolInputError(translate('这个对话里没有文件 {0}', id))
  const before = await statOf(path)
  if (before?.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const ending = `.${made.ext}`
  if (extname(path).toLowerCase() !== ending) {
    throw new ToolInputError(translate('{0} 是 {1} 文件，path 也要以 {1} 结尾', id, ending))
  }
  const { bytes } = made
  const question = { title: translate(before ? '覆盖文件 {0}' : '新建文件 {0}', path), created: !before }
  const done = translate('已把 {0} 保存到 {1}', id, path)
  const change = { bytes, hash: contentHashOf(bytes), diff: [], added: 0, removed: 0 }
  return changeFile({ op: 'write', path, before, ...change, question, done }, context)
}
