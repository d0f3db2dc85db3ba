import { numberBetween } from '../../../../shared/basics/values'
import { wordsIn, wordsTold } from '../../../../shared/basics/word-count'
import { isDocument } from '../../../../shared/formats/file-kinds'
import { translate } from '../../../../shared/texts/translate'
import { looked } from '../../file-tool'
import type { SomeLines } from '../lines-of'
import { markOfPage } from '../page-marks'
import type { FileToRead } from '../read-file'

const usualLines = 2000
const mostLines = 5000

/** The lines of a text that the call asks for. */
export function partOf(file: FileToRead, text: string) {
  const { path, args } = file
  const all = text.split('\n')
  const total = all.length - Number(text.endsWith('\n')) // which ends the last line, and begins none
  const { start, count } = rangeOf(args)
  const lines = all.slice(start - 1, start - 1 + count)
  const page = isDocument(path) && markOfPage(all.slice(0, start - 1), lines[0])
  const words = wordsTold(wordsIn(path, text))
  return shownPart(file, { lines, total }, { words, above: page ? `${page}\n…\n` : '' })
}

export function rangeOf({ offset, limit }: Record<string, unknown>) {
  const ranged = offset != null || limit != null
  return {
    ranged,
    start: numberBetween(offset, 1, 1, Number.MAX_SAFE_INTEGER),
    count: numberBetween(limit, usualLines, 1, mostLines),
    mostLetters: ranged ? 120_000 : 60_000,
  }
}

/** The lines that were asked for, as far as they fit, with a header that says which they are. */
export function shownPart(
  { path, args, context }: FileToRead,
  { lines: wanted, total }: SomeLines,
  { words = '', above = '' } = {},
) {
  const { ranged, start, mostLetters } = rangeOf(args)
  const fitting = linesWithin(wanted, mostLetters)
  const tooLong = fitting === 0 && wanted.length > 0
  const lines = wanted.slice(0, Math.max(1, fitting)) // at least the start of one, if there is any
  const end = Math.min(start - 1 + lines.length, total)
  const more = tooLong || end < total

  const shown = start > 1 || more ? translate('，这里是第 {0}-{1} 行', start, end) : ''
  const header = translate('文件：{0}（共 {1} 行{2}）', path, total, words + shown)
  const body = above + lines.join('\n').slice(0, mostLetters)
  const tail = tooLong
    ? tailOfLongLine(start, mostLetters, end < total)
    : more
      ? tailOfPart(end, ranged || context.isApart === true)
      : ''
  return looked(`${header}\n\n${body}${tail}`, { op: 'read', path, count: total })
}

/** How many lines fit as a whole. */
function linesWithin(lines: string[], mostLetters: number): number {
  if (lines.join('\n').length <= mostLetters) return lines.length
  let letters = 0
  return lines.findIndex(line => {
    letters += line.length + 1
    return letters > mostLetters
  })
}

function tailOfLongLine(line: number, mostLetters: number, hasMore: boolean): string {
  return translate(
    '\n\n…（第 {0} 行太长，只显示了前 {1} 字{2}。要找其中的内容，用 search_files 更省 token）',
    line,
    mostLetters,
    hasMore ? translate('；后面的行可以用 offset={0} 读取', line + 1) : '',
  )
}

function tailOfPart(end: number, isBrief: boolean): string {
  return translate(
    '\n\n…（没有读完，可以用 offset={0} 继续读取{1}）',
    end + 1,
    isBrief
      ? ''
      : translate(
          '。这个文件很长：如果只需要其中一部分，先用 search_files 找到相关内容在第几行，再用 offset/limit 只读那几行，能省下很多 token',
        ),
  )
}
