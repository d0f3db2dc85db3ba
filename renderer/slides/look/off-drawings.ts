import type { TextElement } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { runsText } from '../../../shared/slides/paragraphs'
import { changed } from './keep-clear'
import { wellBroken } from './line-breaks'
import { type Looked, ownTexts } from './looked'
import { linesOf } from './set-lines'

/** Smaller ones end where their place does. */
const largeTitle = 28

/**
 * A large title whose lines begin on a free ground and end on what is drawn beside that, such as the picture of a cover,
 * breaks before it as far as its place is high enough, or is set a little smaller.
 */
export function keepOffDrawings(looked: Looked): void {
  for (const text of ownTexts(looked.slide)) {
    const isTitle = text.name === 'Title' || titleTypes.includes(text.fills?.type ?? '')
    const [para, ...others] = text.paras
    if (!isTitle || !para || others.length > 0 || text.turn || text.downwards || text.size < largeTitle) continue
    if (para.runs.length > 1 || runsText(para.runs).includes('\n') || !runsOnto(text, looked)) continue
    const free = [1, 0.9, 0.8, 0.7]
      .map(scale => changed(text, { scale, down: 0 }))
      .flatMap(tried => brokenOffDrawings(tried, looked) ?? [])[0]
    if (free) Object.assign(text, free)
  }
}

const linesIn = (text: TextElement, { theme, ground }: Looked) => linesOf(text, { theme, page: ground.page })

function runsOnto(text: TextElement, looked: Looked): boolean {
  const { ground } = looked
  return linesIn(text, looked).some(
    line =>
      ground.evenness({ ...line, w: line.w / 2 }) > 0.995 &&
      ground.evenness(line) < 0.985 &&
      // Many a page has a pale drawing behind all its words.
      ground.readable(text.color, line, 4.5) < 0.995,
  )
}

/** In the widest lines that end before any drawing. */
function brokenOffDrawings(text: TextElement, looked: Looked): TextElement | undefined {
  const { theme, m, ground } = looked
  const [para = { runs: [] }] = text.paras
  // Upwards, a title may grow a little beyond its place, as the house's own do.
  const most = text.h + (text.valign === 'bottom' ? 0.3 * text.line : 1)
  const shares = [1, 0.95, 0.9, 0.85, 0.8, 0.75, 0.7, 0.65, 0.6, 0.55, 0.5]
  for (const share of shares) {
    const w = share * text.w
    const [broken = para] = wellBroken({ ...text, paras: [para], w }, { theme, m }, true)
    const lines = filledLines(
      runsText(broken.runs).split(' '),
      words => m.width([{ ...para, runs: [{ text: words }] }], text) <= w,
    )
    const tried = { ...text, paras: [{ ...para, runs: [{ ...para.runs[0], text: lines.join('\n') }] }] }
    const isFree = linesIn(tried, looked).every(
      line => ground.evenness({ ...line, w: line.w + 0.3 * text.size }) > 0.99,
    )
    if (isFree && m.text(tried.paras, text.w, text).h <= most) return tried
  }
  return undefined
}

/** Each takes as many words as it holds. */
function filledLines(words: string[], isFitting: (line: string) => boolean): string[] {
  const lines: string[] = []
  for (const word of words) {
    const longer = [...lines.slice(-1), word].join(' ')
    if (lines.length > 0 && isFitting(longer)) lines.splice(-1, 1, longer)
    else lines.push(word)
  }
  return lines
}
