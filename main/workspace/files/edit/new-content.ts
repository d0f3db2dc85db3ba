import { escapeForPattern } from '../../../../shared/basics/values'
import { wordsIn } from '../../../../shared/basics/word-count'
import { lineRuns } from '../../../../shared/edits/line-runs'
import { type PlainSigns, plainMarks, plainSpaces } from '../../../../shared/edits/plain-signs'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import {
  type DecodedText,
  decodeWithEncoding,
  encodeLikeFile,
  lettersMissingIn,
  type TextEncoding,
} from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { editMissHint } from './edit-miss-hint'
import { type LineDiff, lineDiff } from './line-diff'

/** A piece of a file's text, and what comes in its place: at its only one, or at `all`. */
interface Edit {
  path: string
  old: string
  next: string
  all: boolean
}

/** Programs that open a file which is `marked` miss its umlauts without a byte-order mark. */
interface Rewritten<Bytes> {
  /** What the file holds now. */
  bytes: Bytes
  marked: boolean
}

export interface NewContent extends LineDiff {
  /** In the encoding that the file had. */
  bytes: Uint8Array
  hash: string
}

/**
 * Works out what a file will hold, and the change as cards show it. Touches nothing, so a thread can do it. `bytes` is null
 * for a file that is new, too large to be read, or no text.
 */
export function newContent({
  bytes,
  content: written,
  marked,
}: Rewritten<Uint8Array | null> & { content: string }): NewContent {
  const old = bytes && decodeWithEncoding(bytes)
  const content = withEndsOf(old?.text ?? '', written)
  const enc = encodingFor(content, old, marked)
  return { ...hashed(encodeLikeFile(content, enc, marked)), ...lineDiff(old?.text ?? '', content) }
}

/** The same for an edit, with the places that it has replaced and the words that the text then has. */
export function editText({ path, old: piece, next, all, bytes, marked }: Rewritten<Uint8Array> & Edit) {
  if (!piece) throw new ToolInputError(translate('old_string 不能为空'))
  const old = decodeWithEncoding(bytes)
  if (old.lossy) throw new ToolInputError(translate('文件的编码无法识别，改动后没法原样写回：{0}', path))
  const { text, count, before, after } = replaceText(old.text, piece, next, all)
  // That it is an old Chinese text is certain. Another guess may be wrong, and would then stay in the file for good.
  const missing = old.enc === 'gb18030' ? [] : lettersMissingIn(old.enc, next)
  if (missing.length > 0) {
    throw new ToolInputError(
      translate(
        '文件似乎是 {0} 编码，存不了 {1}。请换成别的字，或用 write_file 重写整个文件',
        old.enc,
        missing.join(' '),
      ),
    )
  }
  const content = hashed(encodeLikeFile(text, encodingFor(text, old, marked), marked))
  return { ...content, ...lineDiff(before, after), count, words: wordsIn(path, text) }
}

/**
 * Lines that end as on Windows go on to do so, though models write plain line feeds. Unless that is all that changes: then
 * somebody wants it. A script with such a first line would not run.
 */
function withEndsOf(old: string, next: string): string {
  const isOfWindows = old.includes('\r\n') && !/(?:^|[^\r])\n/.test(old)
  if (!isOfWindows || next.includes('\r\n') || next.startsWith('#!')) return next
  return withLineFeeds(old).trimEnd() === next.trimEnd() ? next : next.replaceAll('\n', '\r\n')
}

/** A file keeps its encoding. Plain letters alone tell none, and a line that names its program must come first. */
function encodingFor(text: string, old: DecodedText | null, marked: boolean): TextEncoding {
  if (old && !old.lossy && (old.enc !== 'utf8' || otherLetters.test(old.text))) return old.enc
  return marked && otherLetters.test(text) && !text.startsWith('#!') ? 'utf8bom' : 'utf8'
}

const otherLetters = /[^\x00-\x7f]/

const hashed = (bytes: Uint8Array) => ({ bytes, hash: contentHashOf(bytes) })

interface Replacement {
  /** The file's new text. */
  text: string
  count: number
  /** The old and the new text as the model sees them. */
  before: string
  after: string
}

/**
 * Models write line feeds also for files whose lines end as on Windows, and plain spaces, quotes and brackets for those of
 * any kind. There `old` fits lines of either end, and signs of any kind where it fits nothing else. What comes in its
 * place gets the file's ends and signs; the rest of the file stays as it is.
 */
function replaceText(text: string, old: string, next: string, all: boolean): Replacement {
  const byLineFeeds = text.includes('\r\n') && !old.includes('\r\n')
  const before = byLineFeeds ? withLineFeeds(text) : text
  const exact = occurrenceLines(before, old)
  const linesLike = ({ plain }: PlainSigns) => occurrenceLines(plain(before), plain(old))
  const fitsAnySpace = (all || exact.length === 0) && /\S/.test(old) && plainSpaces.plain(old).includes(' ')
  const spaced = fitsAnySpace ? linesLike(plainSpaces) : exact
  const signs = spaced.length === 0 && /[\p{L}\p{N}]/u.test(old) ? plainMarks : plainSpaces
  const lines = signs === plainMarks ? linesLike(plainMarks) : spaced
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
  const isExact = count === exact.length
  if (isExact && !byLineFeeds) {
    const after = text.replaceAll(old, () => next)
    return { text: after, count, before, after }
  }
  const pattern = old
    .split('\n')
    .map(isExact ? escapeForPattern : signs.patternOf)
    .join(byLineFeeds ? '\\r?\\n' : '\n')
  const places = new RegExp(pattern, 'g')
  const isForSigns = next !== old && signs.plain(next) === signs.plain(old)
  const replaced = text.replace(places, found => {
    const own = withLineFeeds(found)
    const put = own === old || isForSigns ? next : withSignsOf(own, next, signs)
    return byLineFeeds ? withLineFeeds(put).replaceAll('\n', '\r\n') : put
  })
  return { text: replaced, count, before, after: byLineFeeds ? withLineFeeds(replaced) : replaced }
}

/** The next text, with the old one's signs around the words that stay. Blanks in a row are one gap, which stays or goes whole. */
function withSignsOf(old: string, next: string, { plain }: PlainSigns): string {
  const piecesOf = (text: string): string[] => text.match(/\p{Zs}+|[\s\p{P}]|[^\s\p{P}]+/gu) ?? []
  const [before, after] = [piecesOf(old), piecesOf(next)]
  let [i, j] = [0, 0]
  const kept = lineRuns(before.map(plain), after.map(plain)).map(({ t, count }) => {
    const words = t === ' ' ? before.slice(i, i + count) : t === '+' ? after.slice(j, j + count) : []
    if (t !== '+') i += count
    if (t !== '-') j += count
    return words.join('')
  })
  return kept.join('')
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
