import type { PassageMatch } from '../../../shared/channels/web'
import { ipcClient } from '../../state'

const mostKept = 300
const lookups = new Map<string, Promise<PassageMatch | null>>()

/** The place in a page that backs a claim; null when the page was never read. Each is looked for once. */
export function lookupPassage(url: string, context: string, quote: string): Promise<PassageMatch | null> {
  const key = [url, context, quote].join('\0')
  const known = lookups.get(key)
  if (known) return known
  const lookup = ipcClient.passage(url, context, quote).catch(() => null)
  lookups.set(key, lookup)
  void lookup.then(match => {
    // The page may still be read.
    if (!match && lookups.get(key) === lookup) lookups.delete(key)
  })
  const [oldest] = lookups.keys()
  if (lookups.size > mostKept && oldest !== undefined) lookups.delete(oldest)
  return lookup
}

export interface Excerpt {
  before: string
  marked: string
  after: string
}

const length = 420

/** So much of a passage as fits on a card, with the quoted words in it. It begins and ends with a sentence if it can. */
export function passageExcerpt({ passage, mark }: Pick<PassageMatch, 'passage' | 'mark'>): Excerpt {
  if (!mark) {
    const before = passage.length > length ? `${passage.slice(0, length)}…` : passage
    return { before, marked: '', after: '' }
  }
  const [from, to] = mark
  const start = excerptStart(passage, from)
  const end = excerptEnd(passage, to, Math.max(to + 120, start + length))
  return {
    before: (start > 0 ? '…' : '') + passage.slice(start, from).trimStart(),
    marked: passage.slice(from, to),
    after: passage.slice(to, end) + (end < passage.length ? '…' : ''),
  }
}

function excerptStart(passage: string, mark: number): number {
  const start = mark - 150
  if (start <= 0) return 0
  const text = passage.slice(start, mark)
  const sentence = /[。！？；]|[.!?;]\s+/.exec(text)
  if (sentence) return start + sentence.index + sentence[0].length
  const space = text.slice(0, 40).search(/\s/)
  return start + space + 1
}

function excerptEnd(passage: string, mark: number, end: number): number {
  if (end >= passage.length) return passage.length
  const text = passage.slice(mark, end)
  const sentence = [...text.matchAll(/[。！？；]|[.!?;](?=\s)/g)].at(-1)
  if (sentence) return mark + sentence.index + 1
  const space = text.lastIndexOf(' ')
  return space > 0 && space >= text.length - 40 ? mark + space : end
}
