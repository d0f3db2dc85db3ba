import { translate } from '../../../shared/texts/translate'
import { escapeForPattern } from '../../../shared/values'
import { statOf } from '../stat-of'
import { decodeWithEncoding, encodeLikeFile } from '../text-encoding'
import { ToolInputError } from '../tool-failure'
import { requiredText, resolveToolPath, textOf } from '../tool-path'
import { changeFile } from './change-file'
import { editMissHint } from './edit-miss-hint'
import type { FileTool } from './file-tool'
import { largestText, readGuarded } from './guarded-file'
import { lineDiff } from './line-diff'
import { sizeText } from './size-text'

/** Replaces an exact piece of a file's text. */
export const editFile: FileTool = async (args, context) => {
  const path = resolveToolPath(args.path, context.roots)
  const before = await statOf(path)
  if (!before) throw new ToolInputError(translate('文件不存在：{0}。新文件请用 write_file', path))
  if (before.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  if (before.size > largestText) {
    throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(before.size))))
  }
  const [old, next] = [textOf(args.old_string), requiredText(args, 'new_string')]
  if (!old) throw new ToolInputError(translate('old_string 不能为空'))
  const { text, enc, lossy } = decodeWithEncoding(await readGuarded(path, context.roots, largestText))
  if (lossy) throw new ToolInputError(translate('文件的编码无法识别，改动后没法原样写回：{0}', path))

  const edit = replaceText(text, old, next, args.replace_all === true)
  const change = lineDiff(edit.before, edit.after)
  return changeFile(
    {
      op: 'edit',
      path,
      before,
      bytes: encodeLikeFile(edit.text, enc),
      ...change,
      question: { title: translate('修改文件 {0}', path) },
      done: translate('已修改 {0}（替换了 {1} 处，+{2} −{3} 行）', path, edit.count, change.added, change.removed),
    },
    context,
  )
}

interface Replacement {
  /** The file's new text. */
  text: string
  count: number
  /** The old and the new text as the model sees them. */
  before: string
  after: string
}

/**
 * Models write line feeds also for files whose lines end as on Windows. There `old` fits lines of either end, and what
 * comes in its place gets the file's ends; the rest of the file stays as it is.
 */
function replaceText(text: string, old: string, next: string, all: boolean): Replacement {
  const byLineFeeds = text.includes('\r\n') && !old.includes('\r\n')
  const before = byLineFeeds ? withLineFeeds(text) : text
  const lines = occurrenceLines(before, old)
  if (lines.length === 0) throw new ToolInputError(editMissHint(before, withLineFeeds(old)))
  if (lines.length > 1 && !all) {
    const named = lines.slice(0, 8).map(line => translate('第 {0} 行', line))
    throw new ToolInputError(
      translate(
        'old_string 在文件里出现了 {0} 次（{1}），请多带一些上下文让它唯一，或设置 replace_all',
        lines.length,
        named.join(translate('、')),
      ),
    )
  }
  const count = lines.length
  if (!byLineFeeds) {
    const after = text.replaceAll(old, () => next)
    return { text: after, count, before, after }
  }
  const anyEnd = new RegExp(old.split('\n').map(escapeForPattern).join('\\r?\\n'), 'g')
  const replaced = text.replace(anyEnd, () => withLineFeeds(next).replaceAll('\n', '\r\n'))
  return { text: replaced, count, before, after: withLineFeeds(replaced) }
}

/** The numbers of the lines where a text starts, without overlaps. */
function occurrenceLines(text: string, needle: string): number[] {
  const lines: number[] = []
  let [line, lineStart] = [1, 0]
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length)) {
    for (let end = text.indexOf('\n', lineStart); end >= 0 && end < at; end = text.indexOf('\n', lineStart)) {
      line++
      lineStart = end + 1
    }
    lines.push(line)
  }
  return lines
}

function withLineFeeds(text: string): string {
  return text.replaceAll('\r\n', '\n')
}
