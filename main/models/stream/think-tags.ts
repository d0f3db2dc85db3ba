/** A piece of an answer, sorted. */
export interface SortedPiece {
  think: boolean
  text: string
  /** All text before this piece was thinking too. */
  retro?: boolean
}

const open = '<think>'
const close = '</think>'

/**
 * Parts thinking from answer where a model writes both into one text, with tags between them that may arrive in
 * pieces. Some models leave out the opening tag: then everything before the closing one was thinking. An answer may also
 * speak of such tags: thinking comes first, and its end has no quotes around it.
 */
export class ThinkTagSplitter {
  private thinking = false
  private tagSeen = false
  private textSeen = false
  /** The tags in this answer are words. */
  private spoken = false
  /** The last sign of the text. */
  private last = ''
  /** May be the start of a tag. */
  private held = ''

  push(text: string): SortedPiece[] {
    const pieces: SortedPiece[] = []
    const hadText = this.textSeen
    let rest = this.held + text
    for (;;) {
      const tag = this.nextTag(rest)
      if (!tag) break
      const before = rest.slice(0, tag.at)
      this.spoken = this.isSpoken(tag.text, before)
      if (this.spoken) break
      rest = rest.slice(tag.at + tag.text.length)
      if (tag.text === close && !this.thinking) {
        pieces.push({ think: true, text: before, retro: hadText })
      } else {
        this.sort(pieces, before)
        this.thinking = !this.thinking
      }
      this.tagSeen = true
    }
    this.held = this.startOfTag(rest)
    this.sort(pieces, rest.slice(0, rest.length - this.held.length))
    return pieces
  }

  flush(): SortedPiece[] {
    const pieces: SortedPiece[] = []
    this.sort(pieces, this.held)
    this.held = ''
    return pieces
  }

  private sort(pieces: SortedPiece[], text: string): void {
    if (!text) return
    pieces.push({ think: this.thinking, text })
    if (this.thinking) return
    this.textSeen ||= text.trim() !== ''
    this.last = text.slice(-1)
  }

  private isSpoken(tag: string, before: string): boolean {
    if (this.thinking || this.tagSeen) return false
    return tag === open ? this.textSeen || before.trim() !== '' : /[`'"“‘「]$/.test(this.last + before)
  }

  /** After a first tag, a closing one outside of thinking is an ordinary text about tags. */
  private get possibleTags(): string[] {
    if (this.spoken) return []
    if (this.thinking) return [close]
    return this.tagSeen ? [open] : [open, close]
  }

  private nextTag(text: string): { at: number; text: string } | undefined {
    return this.possibleTags
      .map(tag => ({ at: text.indexOf(tag), text: tag }))
      .filter(({ at }) => at >= 0)
      .sort((a, b) => a.at - b.at)[0]
  }

  private startOfTag(text: string): string {
    const from = text.lastIndexOf('<')
    const end = from < 0 ? '' : text.slice(from)
    return this.possibleTags.some(tag => tag.startsWith(end)) ? end : ''
  }
}
