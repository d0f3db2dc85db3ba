import { sizeText } from '../../../shared/basics/format'
import { valueText } from '../../../shared/basics/values'
import { wordsIn } from '../../../shared/basics/word-count'
import { looksBinary } from '../../../shared/formats/older-encoding'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { extentText } from '../../../shared/workspace'
import { largestText, readGuarded } from '../disk/guarded-file'
import { statOf } from '../disk/stat-of'
import type { FileTool, FileToolContext } from '../file-tool'
import { newToolPath, requiredText } from '../tool-path'
import { workOnFile } from '../work-on-file'
import { changeFile } from './edit/change-file'
import { assertText } from './edit/text-name'
import { saveCopy } from './save-copy'
import { withoutWaysOut } from './ways-out'

/** Makes a file or replaces all that is in it. */
export const writeFile: FileTool = async (args, context) => {
  const { roots } = context
  const path = await newToolPath(args.path, roots)
  const file = valueText(args.file)
  if (file) return saveCopy(file, path, context)
  const written = requiredText(args, 'content')
  const content = contentFor(path, written, context)
  assertText(path, context)
  const before = await statOf(path)
  if (before?.isDirectory()) throw new ToolInputError(translate('这是一个文件夹：{0}', path))
  const old = before && (await readGuarded(path, roots, largestText))
  if (old) assertText(path, context, old)
  const bytes = old && before.size <= largestText && !looksBinary(old) ? old : null
  const words = wordsIn(path, content)
  const change = await workOnFile('newContent', { bytes, content, marked: needsMark(path, context) }, context.signal)
  if (before && !bytes) {
    change.diff.unshift({ t: '@', s: translate('…原来的内容（{0}）没法逐行比较', sizeText(Number(before.size))) })
  }
  return changeFile(
    {
      op: 'write',
      path,
      before,
      ...change,
      words,
      question: { title: translate(before ? '覆盖文件 {0}' : '新建文件 {0}', path), created: !before },
      done: [
        translate('{0} {1}（{2}）', translate(before ? '已覆盖' : '已创建'), path, extentText({ ...change, words })),
        noteOnNumbers(path, content),
        /\.[ct]sv$/i.test(path) && content !== written && noteOnFormulas,
      ]
        .filter(Boolean)
        .join(' '),
    },
    context,
  )
}

function contentFor(path: string, written: string, context: FileToolContext): string {
  // Calendars insist on it, and Windows' own shell may miss what a script jumps to.
  if (/\.(?:ics|bat|cmd)$/i.test(path)) return written.replace(/\r?\n/g, '\r\n')
  return cellsFor(path, written, context)
}

/** Where no programs run, a table is for Excel and its like. */
export function cellsFor(path: string, written: string, { commands }: FileToolContext): string {
  return !commands && /\.[ct]sv$/i.test(path) ? withoutWaysOut(written) : written
}

const noteOnFormulas = 'Note: formulas that lead to other servers, files or programs were written as text.'
const longNumber = /(?:^|[,;\t"])\d{16,}(?:$|[,;\t"])/m

/** Empty where there is nothing to say. */
function noteOnNumbers(path: string, content: string): string {
  if (!/\.csv$/i.test(path) || !longNumber.test(content)) return ''
  return 'Note: Excel and its like keep only 15 digits of a number and lose the rest of the longer ones here. If the user will open it there, write those as ="1234567890123456".'
}

/**
 * Excel takes a table without a byte-order mark for one in the system's old encoding. Where commands run, so do programs,
 * and many would read the mark as a part of the first column's name. Word takes a page under its name in the same way, and
 * Windows PowerShell a script: it would make a folder "GrÃ¶ÃŸen".
 */
export function needsMark(path: string, { commands }: FileToolContext): boolean {
  return /\.(?:doc|ps[md]?1)$/i.test(path) || (!commands && /\.csv$/i.test(path))
}
