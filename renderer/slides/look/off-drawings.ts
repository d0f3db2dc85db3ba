import type { Box, TextElement } from '../../../shared/slides/elements'
import { areaOf, bottomOf, overlapOf } from '../layouts/pieces/geometry'
import { besideTitle, type Looked, ownTexts } from './looked'
import { linesOf } from './set-lines'
import { inRows } from './whole-addresses'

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
