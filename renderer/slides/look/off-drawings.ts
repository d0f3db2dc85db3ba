import type { Box, TextElement } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { runsText } from '../../../shared/slides/paragraphs'
import { areaOf, bottomOf, overlapOf } from '../layouts/pieces/geometry'
import { changed } from './keep-clear'
import { wellBroken } from './line-breaks'
import { besideTitle, type Looked, ownTexts } from './looked'
import { linesOf } from './set-lines'
import { inRows } from './whole-addresses'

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

/** What stands under a cover's title, such as an address, takes another line rather than run onto what hides its end. */
export function endBeforeDrawings(looked: Looked): void {
  const { slide, ground, m } = looked
  for (const text of ownTexts(slide)) {
    if (!underTitles.includes(text.name ?? '') || text.turn || text.downwards || text.nowrap) continue
    const isRead = (line: Box) => ground.readable(text.color, line, 2) > 0.99
    if (linesIn(text, looked).every(isRead)) continue
    const others = ownTexts(slide).flatMap(other => (other === text ? [] : linesIn(other, looked)))
    const isFree = (line: Box) =>
      isRead(line) && bottomOf(line) < 0.96 * ground.page.h && !others.some(other => areaOf(overlapOf(other, line)) > 0)
    const shares = [0.95, 0.9, 0.85, 0.8, 0.75, 0.7, 0.65, 0.6, 0.55, 0.5, 0.45, 0.4]
    const free = shares
      .map(share => inShorterLines(text, share * text.w, m))
      .find(tried => linesIn(tried, looked).every(isFree))
    if (free) Object.assign(text, free)
  }
}

const underTitles = [...besideTitle, 'Contact']

/** Broken at dots, and only else between words. */
function inShorterLines(text: TextElement, w: number, m: Looked['m']): TextElement {
  const isFitting = (words: string) => m.width([{ runs: [{ text: words }] }], text) <= w
  const paras = text.paras.map(para => {
    const rows = inRows(para, isFitting)
    const [run, ...others] = rows.runs
    if (!run || others.length > 0) return rows
    const lines = run.text.split('\n').flatMap(row => filledLines(row.split(' '), isFitting))
    return { ...rows, runs: [{ ...run, text: lines.join('\n') }] }
  })
  // Some programs make words smaller that go beyond their box.
  return { ...text, paras, h: Math.max(text.h, m.text(paras, text.w, text).h) }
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
