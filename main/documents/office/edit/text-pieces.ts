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

/** The parts of an amount may each have a look of its own. */
const partsOf = (text: string) => wordsOf(text).flatMap(word => word.split(/(?<=[.,])|(?=[.,])/))

/** The pieces with another text. Words that stay keep theirs; new ones come to that of the word in whose place they are. */
export function rewritten<Piece extends TextPiece>(pieces: readonly Piece[], next: string): Piece[] {
  if (pieces.length === 0) throw new ToolInputError(translate('Word 文件里的空行不能写字，请写进它旁边的段落'))
  const [before, after] = [partsOf(textOf(pieces)), partsOf(next)]
  const texts = pieces.map(() => '')
  let [place, target, end, i, j] = [0, 0, pieces[0]?.text.length ?? 0, 0, 0]
  const isFull = () => pieces[target]?.isField || pieces[target]?.isSign
  const goToPlace = () => {
    while (place >= end && target < pieces.length - 1) end += pieces[++target]?.text.length ?? 0
  }
  let isInPlace = false
  for (const { t, count } of lineRuns(before, after)) {
    if (t === '+') {
      while (!isInPlace && isFull() && place >= end && target < pieces.length - 1)
        end += pieces[++target]?.text.length ?? 0
      texts[target] += after.slice(j, j + count).join('')
      j += count
      continue
    }
    isInPlace = t === '-'
    if (isInPlace) goToPlace()
    for (const word of before.slice(i, i + count)) {
      for (const letter of t === ' ' ? word : '') {
        goToPlace()
        texts[target] += letter
        place += letter.length
      }
      if (t === '-') place += word.length
    }
    i += count
    if (t === ' ') j += count
  }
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
