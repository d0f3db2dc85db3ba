import type { TextItem } from 'pdfjs-dist/types/src/display/api'
import { runsLeftwards } from '../../shared/slides/paragraphs'

type Word = Pick<TextItem, 'str' | 'transform' | 'width' | 'height' | 'hasEOL'>

const leftward = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
const rightward = /(?![\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc])\p{L}/u

/** PDFs hold Hebrew and Arabic lines as they are drawn, from the left. Here each is in the order in which it is read. */
export function inReadingOrder<Item extends Word>(items: Item[]): Item[] {
  if (!items.some(({ str }) => leftward.test(str))) return items
  const ends = items.flatMap(({ hasEOL }, i) => (hasEOL || i === items.length - 1 ? [i + 1] : []))
  return ends.flatMap((end, i) => readLine(items.slice(ends[i - 1] ?? 0, end)))
}

function readLine<Item extends Word>(line: Item[]): Item[] {
  const isTurned = line.some(({ transform }) => transform[1])
  if (isTurned || !line.some(({ str }) => leftward.test(str))) return line
  const drawn = line.filter(({ str }) => str).sort((a, b) => leftOf(a) - leftOf(b))
  const text = drawn.map(({ str }) => str).join('')
  const read = runsLeftwards(text) ? turnRuns(turn(drawn), rightward, leftward) : turnRuns(drawn, leftward, rightward)
  return read.map((word, i) => {
    const next = read[i + 1]
    const str = word.str.replace(drawnLetters, letters => letters.normalize('NFKC'))
    return {
      ...word,
      str: next && isApart(word, next) ? `${str} ` : str,
      hasEOL: !next && line.at(-1)?.hasEOL === true,
    }
  })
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

/** Signs alone are as they are drawn: a bracket that opens looks like one that closes. */
function turn<Item extends Word>(words: Item[]): Item[] {
  const mirrored = (sign: string) => pairs[pairs.indexOf(sign) ^ 1] ?? sign
  return [...words].reverse().map(word => {
    const isWord = /[\p{L}\p{N}]/u.test(word.str)
    return isWord ? word : { ...word, str: [...word.str].reverse().map(mirrored).join('') }
  })
}

const leftOf = ({ transform }: Word): number => transform[4] ?? 0

function isApart(a: Word, b: Word): boolean {
  const gap = Math.max(leftOf(a) - leftOf(b) - b.width, leftOf(b) - leftOf(a) - a.width)
  return gap > a.height / 5 && !/\s$/.test(a.str) && !/^\s/.test(b.str)
}
