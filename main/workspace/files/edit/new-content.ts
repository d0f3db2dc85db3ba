import { translate } from '../../../../shared/texts/translate'
import { escapeForPattern } from '../../../../shared/values'
import { decodeWithEncoding, encodeLikeFile } from '../../../shell/disk/text-encoding'
import { contentHashOf } from '../../disk/content-hash'
import { ToolInputError } from '../../tool-failure'
import { editMissHint } from './edit-miss-hint'
import { type LineDiff, lineDiff } from './line-diff'
import { lineRuns } from './line-runs'

/**
 * What a tool wants of a file. `bytes` is what it holds now; null for one that is new, or too large to be read. One that
 * is `marked` gets a byte-order mark.
 */
export type Rewrite =
  | { op: 'write'; bytes: Uint8Array | null; content: string; marked: boolean }
  | { op: 'edit'; bytes: Uint8Array; path: string; old: string; next: string; all: boolean }

export interface NewContent extends LineDiff {
  /** In the encoding that the file had. */
  bytes: Uint8Array
  hash: string
  /** How many places an edit replaced. */
  count: number
}

/** Works out what a file will hold, and the change as cards show it. Touches nothing, so a thread can do it. */
export function newContent(rewrite: Rewrite): NewContent {
  if (rewrite.op === 'write') {
    const { bytes, content, marked } = rewrite
    const old = bytes && decodeWithEncoding(bytes)
    const enc = old && !old.lossy ? old.enc : marked ? 'utf8bom' : 'utf8'
    return { ...hashed(encodeLikeFile(content, enc)), count: 1, ...lineDiff(old?.text ?? '', content) }
  }
  const { text, enc, lossy } = decodeWithEncoding(rewrite.bytes)
  if (lossy) throw new ToolInputError(translate('文件的编码无法识别，改动后没法原样写回：{0}', rewrite.path))
  const edit = replaceText(text, rewrite.old, rewrite.next, rewrite.all)
  return { ...hashed(encodeLikeFile(edit.text, enc)), count: edit.count, ...lineDiff(edit.before, edit.after) }
}

const hashed = (bytes: Uint8Array) => ({ bytes, hash: contentHashOf(bytes) })

interface Replacement {
  /** The file's new text. */
  text: string
  count: number
  /** The old and the new text as the model sees them. */
  before: string
  after: string
}

/** Those that models can't tell from a plain one: of fixed width, or without a break. */
const spaces = /[ \u00a0\u2000-\u200a\u202f\u205f\u3000]/g
const withPlainSpaces = (text: string) => text.replace(spaces, ' ')

/**
 * Models write line feeds also for files whose lines end as on Windows, and plain spaces for those of any kind. There
 * `old` fits lines of either end, and any space where it fits nothing else. What comes in its place gets the file's ends
 * and spaces; the rest of the file stays as it is.
 */
function replaceText(text: string, old: string, next: string, all: boolean): Replacement {
  const byLineFeeds = text.includes('\r\n') && !old.includes('\r\n')
  const before = byLineFeeds ? withLineFeeds(text) : text
  const exact = occurrenceLines(before, old)
  const plain = withPlainSpaces(old)
  const fitsAnySpace = (all || exact.length === 0) && /\S/.test(old) && plain.includes(' ')
  const lines = fitsAnySpace ? occurrenceLines(withPlainSpaces(before), plain) : exact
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
    .map(escapeForPattern)
    .join(byLineFeeds ? '\\r?\\n' : '\n')
  const places = new RegExp(isExact ? pattern : pattern.replace(spaces, spaces.source), 'g')
  const isForSpaces = next !== old && withPlainSpaces(next) === plain
  const replaced = text.replace(places, found => {
    const own = withLineFeeds(found)
    const put = own === old || isForSpaces ? next : withSpacesOf(own, next)
    return byLineFeeds ? withLineFeeds(put).replaceAll('\n', '\r\n') : put
  })
  return { text: replaced, count, before, after: byLineFeeds ? withLineFeeds(replaced) : replaced }
}

/** The next text, with the old one's spaces between the words that stay. */
function withSpacesOf(old: string, next: string): string {
  const piecesOf = (text: string): string[] => text.match(/\s|\S+/g) ?? []
  const [before, after] = [piecesOf(old), piecesOf(next)]
  let [i, j] = [0, 0]
  const kept = lineRuns(before.map(withPlainSpaces), after.map(withPlainSpaces)).map(({ t, count }) => {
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
