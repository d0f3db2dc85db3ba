// Titles that stand on something, or beside it, and seem to run over its edge.
import { colorDistance } from '../../../shared/slides/colors'
import type { TextElement } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { runsText } from '../../../shared/slides/paragraphs'
import { rightOf } from '../layouts/pieces/geometry'
import { changed } from './keep-clear'
import { type Looked, ownTexts, wordsBox } from './looked'

/** A title that ends right before a drawing seems to run into it: it takes two lines, where there is room for them. */
export function breakBeforeDrawings({ slide, theme, m, ground }: Looked): void {
  for (const text of ownTexts(slide)) {
    const box = wordsBox(text, m, theme)
    if (!titleTypes.includes(text.fills?.type ?? '') || box.h > 1.5 * text.line) continue
    const isDrawn = [0, 0.5].some(share => {
      const line = { ...box, y: box.y + share * box.h, h: 0.5 * box.h, w: text.size }
      const [last, next] = [-1, 0].map(by => ground.main({ ...line, x: rightOf(box) + by * text.size }))
      return colorDistance(last ?? '', next ?? '') > 12
    })
    const broken = isDrawn ? onTwoLines(text) : undefined
    // The second may not stand on the line that is drawn under titles.
    const isFree = !!broken && ground.evenness(wordsBox(broken, m, theme)) > ground.evenness(box) - 0.02
    if (isFree) text.paras = broken.paras
  }
}

/** The title of a cover that begins on a cloud or a sheet stays on that, however pale it is: a little smaller, or on two lines. */
export function keepOnTone({ slide, theme, m, ground }: Looked): void {
  for (const text of slide.bare ? ownTexts(slide).filter(({ name }) => name === 'Title') : []) {
    const isOnTone = (tried: TextElement) => !ground.leavesTone(wordsBox(tried, m, theme))
    if (wordsBox(text, m, theme).h > 1.5 * text.line || isOnTone(text)) continue
    const smaller = [0.95, 0.9, 0.85].map(scale => changed(text, { scale, down: 0 }))
    const better = [...smaller, onTwoLines(text)].find(tried => tried && isOnTone(tried))
    if (better) Object.assign(text, better)
  }
}

/** Nothing where there is no room for them. */
function onTwoLines(text: TextElement): TextElement | undefined {
  const [para, ...others] = text.paras
  if (!para || others.length > 0 || para.runs.length > 1 || text.turn || text.h < 2 * text.line) return undefined
  const words = runsText(para.runs)
  const places = Array.from(words.matchAll(/[ \u00a0]/g), ({ index }) => index)
  const [middle] = places.toSorted(
    (one, other) => Math.abs(2 * one - words.length) - Math.abs(2 * other - words.length),
  )
  if (middle === undefined) return undefined
  const lines = `${words.slice(0, middle)}\n${words.slice(middle + 1)}`
  return { ...text, paras: [{ ...para, runs: [{ ...para.runs[0], text: lines }] }] }
}
