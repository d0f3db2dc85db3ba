import { runsLeftwards } from '../../shared/slides/paragraphs'
import { baseOf, isLevel, leftOf, type Word, withWholeRows } from './pdf-rows'

const leftward = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
const rightward = /(?![\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc])\p{L}/u

/** PDFs hold their words as they were drawn: signs of another font first, Hebrew and Arabic from the left. Here each line is as it is read. */
export function inReadingOrder<Item extends Word>(items: Item[]): Item[] {
  const ends = items.flatMap(({ hasEOL }, i) => (hasEOL || i === items.length - 1 ? [i + 1] : []))
  return withWholeRows(ends.map((end, i) => items.slice(ends[i - 1] ?? 0, end))).flatMap(readLine)
}

function readLine<Item extends Word>(line: Item[]): Item[] {
  if (!isLevel(line)) return line
  // The reader also sees spaces where a line goes on further left. The gaps tell better where words end.
  const drawn = line.filter(({ str }) => str.trim())
  const words = drawn.flatMap(word => inPieces(word, drawn))
  const hasLeftward = words.some(({ str }) => leftward.test(str))
  const read = hasLeftward ? readLeftwards(words) : byPlace(words)
  if (!hasLeftward && read.every((word, i) => word === words[i])) return line
  return read.map((word, i) => ({
    ...word,
    str: withGap(word, i, read).replace(drawnLetters, letters => letters.normalize('NFKC')),
    hasEOL: i === read.length - 1 && line.at(-1)?.hasEOL === true,
  }))
}

/** A Chinese line leaves gaps for signs of another typeface, such as “ and ”. Where one stands there, it is cut. */
function inPieces<Item extends Word>(word: Item, words: readonly Item[]): Item[] {
  if (word.str.search(chinese) < 0) return [word]
  const lengthOf = (text: string) => text.replace(chinese, '  ').length
  const unit = word.width / lengthOf(word.str)
  const isFilled = (place: number) =>
    words.some(one => one !== word && Math.abs(leftOf(one) + one.width / 2 - place) < one.width / 2)
  const pieces: Item[] = []
  let left = leftOf(word)
  for (const str of word.str.split(' ')) {
    const width = unit * lengthOf(str)
    const last = pieces.at(-1)
    if (last && !isFilled(left - unit / 2)) {
      pieces[pieces.length - 1] = { ...last, str: `${last.str} ${str}`, width: left + width - leftOf(last) }
    } else pieces.push({ ...word, str, width, transform: word.transform.with(4, left) })
    left += width + unit
  }
  return pieces.length > 1 ? pieces : [word]
}

const chinese = /[\u2e80-\uffef]/g

/** A word goes before those at its height that begin right of its middle, unless its place is taken: slides draw over words. */
function byPlace<Item extends Word>(words: Item[]): Item[] {
  const placed: Item[] = []
  for (const word of words) {
    const middle = leftOf(word) + word.width / 2
    const last = placed.findLastIndex(other => leftOf(other) <= middle || Math.abs(baseOf(other) - baseOf(word)) > 1)
    const before = placed[last]
    const isTaken = before && leftOf(before) + before.width > middle
    placed.splice(isTaken ? placed.length : last + 1, 0, word)
  }
  return placed
}

function readLeftwards<Item extends Word>(line: Item[]): Item[] {
  const words = line.toSorted((a, b) => leftOf(a) - leftOf(b))
  const text = words.map(withGap).join('')
  const drawn = closesFirst.test(text) ? words.map(asDrawn) : words
  return runsLeftwards(text) ? turnRuns(turn(drawn), rightward, leftward) : turnRuns(drawn, leftward, rightward)
}

/** Arabic letters by the form that they take within a word. */
const drawnLetters = /[\ufb50-\ufdff\ufe70-\ufefc]+/g

/** Turns all that lies between words with the one kind of letters, as far as there is none of the other. */
function turnRuns<Item extends Word>(words: Item[], own: RegExp, other: RegExp): Item[] {
  const read: Item[] = []
  for (let start = 0; start < words.length; ) {
    const stop = words.findIndex(({ str }, i) => i >= start && other.test(str))
    const run = words.slice(start, stop < 0 ? undefined : Math.max(stop, start + 1))
    const [first, last] = [run.findIndex(({ str }) => own.test(str)), run.findLastIndex(({ str }) => own.test(str))]
    if (first < 0) read.push(...run)
    else read.push(...run.slice(0, first), ...turn(run.slice(first, last + 1)), ...run.slice(last + 1))
    start += run.length
  }
  return read
}

const pairs = '()[]{}<>«»'

/** Most programs name a bracket by how it looks on the paper, some by what it means. */
const closesFirst = /^[^()[\]{}]*[)\]}]/

/** Between words from the right, a bracket that opens looks like one that closes. */
function asDrawn<Item extends Word>(word: Item): Item {
  if (/[\p{L}\p{N}]/u.test(word.str)) return word
  return { ...word, str: [...word.str].map(sign => pairs[pairs.indexOf(sign) ^ 1] ?? sign).join('') }
}

function turn<Item extends Word>(words: Item[]): Item[] {
  return [...words].reverse().map(word => {
    const { str } = asDrawn(word)
    return str === word.str ? word : { ...word, str: [...str].reverse().join('') }
  })
}

/** A word, and the space between it and the next. */
function withGap(word: Word, i: number, words: readonly Word[]): string {
  const next = words[i + 1]
  if (!next || /\s$/.test(word.str) || /^\s/.test(next.str)) return word.str
  const gap = Math.max(leftOf(word) - leftOf(next) - next.width, leftOf(next) - leftOf(word) - word.width)
  return gap > word.height / 7 ? `${word.str} ` : word.str
}
