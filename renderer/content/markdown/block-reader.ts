import type { Links, Token } from 'marked'
import { normalizeMathDelimiters } from './math'
import { markdownBlocks } from './renderer'
import { trimIncompleteMarkdown } from './trim-incomplete'

const noLinks: Links = {}

/** The targets that a text, cut into sections, defines for its links. Only sections that may hold any are read. */
export function linkTargets(sections: string[]): Links {
  const links = sections
    .filter(section => /^[ >]*\[[^\]\n]+\]:/m.test(section))
    .map(section => markdownBlocks(normalizeMathDelimiters(section)).links)
  const all: Links = Object.assign({}, ...links.reverse()) // of two, the first one counts
  return Object.keys(all).length > 0 ? all : noLinks
}

export interface MarkdownBlocks {
  tokens: Token[]
  /** Targets that links name from anywhere in the text. Another object means other targets. */
  links: Links
}

/** So much text is read again with every change before its beginning is put aside. */
const restLength = 4000

/** A model that is stuck may write spaces without end, which would take minutes to read. No more of them are kept. */
const manySpaces = ' '.repeat(1000)

/** Cuts a growing Markdown text into blocks. However long it gets, only its end is read again. */
export class BlockReader {
  /** The text that is done with, and its blocks. */
  private read = ''
  private finished: Token[] = []
  private targets = noLinks
  private links = noLinks
  /** How long the rest has to be before the next try to finish a part of it. */
  private tryAt = restLength

  /** `targets`: of the whole text, once it is complete. They mostly stand at its end, and everything is read again. */
  blocks(whole: string, growing: boolean, targets = noLinks): MarkdownBlocks {
    const text = whole.includes(manySpaces) ? whole.replace(/ {1000,}/g, manySpaces) : whole
    if (!text.startsWith(this.read) || targets !== this.targets) this.forget(targets)
    const rest = text.slice(this.read.length)
    const source = normalizeMathDelimiters(growing ? trimIncompleteMarkdown(rest) : rest)
    const { tokens, links } = markdownBlocks(source, this.links)
    if (Object.keys(links).length > Object.keys(this.links).length) this.links = links
    const blocks = { tokens: [...this.finished, ...tokens], links: this.links }
    if (growing && source.length > this.tryAt) this.finish(rest, source, tokens)
    return blocks
  }

  /** Puts the beginning of the rest aside, up to the last empty line that surely stands between two blocks. */
  private finish(rest: string, source: string, tokens: Token[]): void {
    this.tryAt = source.length + restLength
    const blocksUpTo = new Map<number, number>()
    let end = 0
    for (const [i, token] of tokens.entries()) {
      end += token.raw.length
      blocksUpTo.set(end, i + 1)
    }
    const gaps = [...rest.trimEnd().matchAll(/\n[ \t]*\n\s*(?=^\S)/gm)].reverse()
    for (const gap of gaps) {
      const part = rest.slice(0, gap.index + gap[0].length)
      const partSource = normalizeMathDelimiters(part)
      const count = blocksUpTo.get(partSource.length)
      // Some blocks stay behind: the next words may still change the last one, and join a list before it.
      if (count === undefined || count > tokens.length - 3 || !source.startsWith(partSource)) continue
      this.finished = [...this.finished, ...tokens.slice(0, count)]
      this.read += part
      this.tryAt = restLength
      return
    }
  }

  private forget(targets: Links): void {
    this.read = ''
    this.finished = []
    this.links = this.targets = targets
    this.tryAt = restLength
  }
}
