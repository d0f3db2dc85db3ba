/** What changing a text does to the markup around it, in Word files and in slides. */

import { lineRuns, wordsOf } from '../../../../shared/edits/line-runs'
import { type TextLine, type TextPiece, textOf } from '../../../../shared/office/text-lines'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'

const spokenWords = (text: string) => wordsOf(text).filter(word => /[\p{L}\p{N}]/u.test(word))

/** Whether a text has most of its words from there. */
export function isMostlyOf(text: string, words: ReadonlySet<string>): boolean {
  const own = spokenWords(text)
  return 2 * own.filter(word => words.has(word)).length > own.length
}

export const pictureSigns = /[\u{f0000}-\u{ffffd}]/u // letters of no language, for pictures that an edit brings

/** A date is like another one, and so is a picture. */
export const wordsLike = (text: string) =>
  new Set(spokenWords(text.toLowerCase().replace(/\d+/g, '0').replace(pictureSigns, translate('[图片]'))))

/** A word in more lines than these doesn't tell them apart. */
const manyLines = 200

/** Finds the line that shares the most words with a text, if these are at least half of the words of both. */
export function likestIn(lines: readonly string[]): (text: string) => number | undefined {
  const places = new Map<string, number[]>()
  const sizes = lines.map((line, i) => {
    const words = wordsLike(line)
    for (const word of words) {
      const known = places.get(word)
      if (!known) places.set(word, [i])
      else if (known.length < manyLines) known.push(i)
    }
    return words.size
  })
  return text => {
    const words = wordsLike(text)
    const shared = new Map<number, number>()
    for (const word of words) for (const i of places.get(word) ?? []) shared.set(i, (shared.get(i) ?? 0) + 1)
    const alike = [...shared].filter(([i, count]) => 2 * count >= Math.max(words.size, sizes[i] ?? 0))
    return alike.sort((one, other) => other[1] - one[1])[0]?.[0]
  }
}

/** Whether the next text has most words of this one, however often. */
export const isLike = (text: string, next: string) => isMostlyOf([...wordsLike(text)].join(' '), wordsLike(next))

/** A sentence, a few words, or nothing. "Auto Glass, Inc." and "2301 E Third St." are no sentences. */
export function kindOf(line: string): 'sentence' | 'words' | '' {
  const text = line.trim()
  const isName = text.endsWith('.') && !/(?<!\S)\p{Ll}/u.test(text)
  return text && (/[.。!！?？;；:：,，]$/.test(text) && !isName ? 'sentence' : 'words')
}

/** A greeting says nothing yet, nor does the place for a text in a template. */
export const saysMuch = (line: string) => kindOf(line) === 'sentence' && /[.。!！?？]$/.test(line.trim())

/** The parts of an amount may each have a look of its own. */
const partsOf = (text: string) => wordsOf(text).flatMap(word => word.split(/(?<=[.,])|(?=[.,])/))

/** New words in the place of those from one to another. */
interface Replacement {
  from: number
  to: number
  words: string[]
}

/** Where "[Day] at" is "3 May at" now, "3 May" has come as a whole, not "3" before the space and "May " behind it. */
function replacements(before: readonly string[], after: readonly string[]): Replacement[] {
  const found: Replacement[] = []
  let [i, j] = [0, 0]
  for (const { t, count } of lineRuns(before, after)) {
    const [from, last] = [i, found.at(-1)]
    if (t !== '+') i += count
    if (t !== '-') j += count
    if (t === ' ') continue
    const words = t === '+' ? after.slice(j - count, j) : []
    if (last?.to === from) Object.assign(last, { to: i, words: [...last.words, ...words] })
    else found.push({ from, to: i, words })
  }
  const whole: Replacement[] = []
  for (const one of found) {
    const [last, isNew] = [whole.at(-1), one.from === one.to]
    const kept = before.slice(last?.to, one.from)
    const row = [...kept, ...(isNew ? one.words : before.slice(one.from, one.to))]
    const size = row.length - kept.length
    // Words that only came or went may as well have done so before the kept ones, if they end like these.
    const canJoin = (isNew || one.words.length === 0) && kept.every((word, at) => word === row[size + at])
    if (!last || !canJoin) whole.push(one)
    else if (isNew) last.words = [...last.words, ...row.slice(0, size)]
    else last.to += size
  }
  return whole
}

/** For who reads both: a name is replaced as a whole, not each word between its blanks. */
export function readableReplacements(before: readonly string[], after: readonly string[]): Replacement[] {
  const whole: Replacement[] = []
  for (const one of replacements(before, after)) {
    const last = whole.at(-1)
    const between = before.slice(last?.to, one.from)
    if (last && spokenWords(between.join('')).length === 0)
      Object.assign(last, { to: one.to, words: [...last.words, ...between, ...one.words] })
    else whole.push(one)
  }
  return whole
}

/** The pieces with another text. Words that stay keep theirs; new ones come to that of the word in whose place they are. */
export function rewritten<Piece extends TextPiece>(pieces: readonly Piece[], next: string): Piece[] {
  if (pieces.length === 0) throw new ToolInputError(translate('Word 文件里的空行不能写字，请写进它旁边的段落'))
  const before = partsOf(textOf(pieces))
  const texts = pieces.map(() => '')
  let [place, target, end, done] = [0, 0, pieces[0]?.text.length ?? 0, 0]
  const goToPlace = (isEnough = () => false) => {
    while (place >= end && target < pieces.length - 1 && !isEnough()) end += pieces[++target]?.text.length ?? 0
  }
  const keepTo = (to: number) => {
    for (const letter of before.slice(done, to).join('')) {
      goToPlace()
      texts[target] += letter
      place += letter.length
    }
  }
  for (const { from, to, words } of replacements(before, partsOf(next))) {
    keepTo(from)
    goToPlace(() => from === to && !pieces[target]?.isField && !pieces[target]?.isSign)
    texts[target] += words.join('')
    place += before.slice(from, to).join('').length
    done = to
  }
  keepTo(before.length)
  return pieces.map((piece, at) => ({ ...piece, text: texts[at] ?? '' }))
}

export interface Change {
  start: number
  end: number
  markup: string
}

/** Of changes that lie in each other, the outer one counts. */
export function changed(xml: string, changes: Change[]): string {
  let [written, done] = ['', 0]
  const isNew = ({ start, end }: Change) => Number(end === start)
  changes.sort((one, other) => one.start - other.start || isNew(other) - isNew(one) || other.end - one.end)
  for (const { start, end, markup } of changes) {
    if (start < done) continue
    written += xml.slice(done, start) + markup
    done = end
  }
  return written + xml.slice(done)
}

/** A picture or a formula that was moved, or what looks like one, would be a text in the document. */
export function assertSigns(asked: string, before: readonly TextLine[], after: readonly TextLine[]): void {
  const picture = translate('[图片]')
  const count = (text: string) =>
    (text.match(/~~|\\(?:frac|sqrt)|[\^_]\{/g)?.length ?? 0) + text.split(picture).length - 1
  const countIn = (lines: readonly TextLine[], isSign: boolean) =>
    count(textOf(lines.flatMap(({ pieces }) => pieces.filter(piece => Boolean(piece.isSign) === isSign))))
  const [wished, signs] = [count(asked), countIn(after, true)]
  if (wished >= signs && wished <= signs + countIn(before, false)) return
  throw new ToolInputError(
    translate('图片（{0}）、公式和删除线（~~）只能原样留在原处，或者整个去掉；不能移动、改动或新加', picture),
  )
}
