/*
 * Replaces a passage in an existing file, as a loop around single attempts. Each attempt reads the
 * file anew, has the new content worked out by workOnFile and hands it to changeFile, which asks
 * and writes. If the file has changed by then, ChangedMeanwhile starts the next attempt from the
 * current content.
 */
import { sizeText } from '../../../../shared/basics/format'
import { valueText } from '../../../../shared/basics/values'
import { translate } from '../../../../shared/texts/translate'
import { ChangedMeanwhile, ToolInputError } from '../../../../shared/tools/tool-failure'
import { extentText } from '../../../../shared/workspace'
import { fileAt } from '../../disk/file-at'
import { largestText, readForModel } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import type { FileTool } from '../../file-tool'
import { existingToolPath, requiredText } from '../../tool-path'
import { workOnFile } from '../../work-on-file'
import { noSuchFile } from '../search/no-such-file'
import { cellsFor, needsMark } from '../write-file'
import { changeFile } from './change-file'
import { assertText } from './text-name'

/** Each try that fails is a change that somebody else has made. Only a program that never ends with it makes so many. */
const mostTries = 50

/**
 * Replaces an exact piece of a file's text. A file that somebody else has changed meanwhile still has that piece, or the
 * model is told that it hasn't.
 */
export const editFile: FileTool = async (args, context) => {
  for (let tries = 1; ; tries++) {
    try {
      return await replacePiece(args, context)
    } catch (error) {
      // Other errors go straight to the caller, as does the fiftieth conflict or one that comes
      // after the turn was aborted.
      if (!(error instanceof ChangedMeanwhile) || tries === mostTries || context.signal.aborted) throw error
    }
  }
}

const replacePiece: FileTool = async (args, context) => {
  const path = await existingToolPath(args.path, context.roots)
  // Taken before the content is read, so that a change between the two shows up when changeFile
  // compares versions.
  const before = await statOf(path)
  if (!before) {
    // What is found here can be read but has no file on disk to change, so the model is told to
    // save a copy first.
    const elsewhere = (await fileAt(path, context)) ?? (await context.fileOfChat(valueText(args.path)))
    if (!elsewhere) throw await noSuchFile(path, context, translate('文件不存在：{0}。新文件请用 write_file', path))
    assertText(path, context, elsewhere.bytes)
    throw new ToolInputError(
      translate(
        '{0} 不是文件夹里的文件，不能直接改：先用 write_file 的 file 存一份到文件夹，再改那一份',
        valueText(args.path),
      ),
    )
  }
  if (before.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const file = await readForModel(path, context, largestText)
  assertText(path, context, file)
  if (before.size > largestText) {
    throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(before.size))))
  }
  const edit = {
    path,
    old: valueText(args.old_string),
    next: cellsFor(path, requiredText(args, 'new_string'), context),
    all: args.replace_all === true,
  }
  // The count serves only the message; everything else in the result goes on to changeFile.
  const { count, ...change } = await workOnFile(
    'editText',
    { bytes: file, ...edit, marked: needsMark(path, context) },
    context.signal,
  )
  const done = translate('已修改 {0}（替换了 {1} 处，{2}）', path, count, extentText(change))
  const question = { title: translate('修改文件 {0}', path) }
  // Approval happens in there, so a new attempt goes through it again with its own diff.
  return changeFile({ op: 'edit', path, before, ...change, question, done }, context)
}
