import { setImmediate as pause } from 'node:timers/promises'
import { oneLine } from '../../../shared/basics/values'
import type { WebPage } from '../../../shared/workspace'
import { eastAsian, keyboardSigns, passageTokens } from './passage-tokens'
import { type Passage, splitPassages } from './split-passages'

/** A page as quotes are looked for in it. */
export interface PassageIndex {
  passages: Passage[]
  /** A passage as it is shown. */
  shown(passage: Passage): string
  /** The first passage that holds these plain words, or most of them when they go on in the next. */
  withWords(words: string): Passage | undefined
  /** For each term the numbers of the passages that hold it. */
  places: ReadonlyMap<string, number[]>
}

/** A long page takes some time, and an answer often cites the same few pages again and again. */
const lately = new Map<WebPage, Promise<PassageIndex>>()
const mostKept = 8

export function passageIndexOf(page: WebPage): Promise<PassageIndex> {
  const index = lately.get(page) ?? readPassages(page)
  lately.delete(page)
  lately.set(page, index)
  for (const old of [...lately.keys()].slice(0, -mostKept)) lately.delete(old)
  return index
}

/** Letters that are read before others get their turn: some milliseconds. */
const lettersAtOnce = 10_000

async function readPassages({ text, pdf }: WebPage): Promise<PassageIndex> {
  const passages = splitPassages(text)
  const shown = (passage: Passage) => (pdf === undefined ? passage.text : joinLines(passage.text))
  const places = new Map<string, number[]>()
  /** Of all passages, and where each begins: a sentence may go on in the next, as on a new page of a PDF. */
  let words = ''
  /** Its last sign. To take it from the words would copy them all each time. */
  let last = ''
  const starts: number[] = []
  let rested = 0
  for (const [i, passage] of passages.entries()) {
    const more = plainWords(shown(passage))
    if (!hasNoGap.test(last + more.slice(0, 1))) words += ' '
    starts.push(words.length)
    words += more
    last = more.slice(-1)
    for (const term of new Set(passageTokens(passage.text))) {
      const known = places.get(term)
      if (known) known.push(i)
      else places.set(term, [i])
    }
    if (passage.at - rested < lettersAtOnce) continue
    rested = passage.at
    await pause()
  }
  return {
    passages,
    shown,
    places,
    withWords(wanted) {
      const at = words.indexOf(wanted)
      const middle = at + wanted.length / 2
      return at < 0 ? undefined : passages[starts.findLastIndex(start => start <= middle)]
    },
  }
}

/** Letters and marks beside which a space says nothing: some texts have it between Chinese and numbers, others don't. */
const gapless = `[${eastAsian}\u3001-\u303f\uff01-\uff60]`
const hasNoGap = new RegExp(gapless, 'u')
const gaps = new RegExp(`(?<=${gapless}) | (?=${gapless})`, 'gu')

/** The lines of a PDF are those of its layout. */
function joinLines(text: string): string {
  return text.replace(/(\S)\n(?=\S)/gu, (_, before) => (hasNoGap.test(before) ? before : `${before} `))
}

/** Without what copies of a text differ in: letter case, white space, the forms of signs, and what a PDF joins or parts. */
export function plainWords(text: string): string {
  const words = keyboardSigns(oneLine(text)).replace(gaps, '')
  return words.replaceAll('\u00ad', '').normalize('NFKC').toLowerCase()
}
