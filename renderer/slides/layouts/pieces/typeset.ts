import type { SlideElement, TextElement } from '../../../../shared/slides/elements'
import { hasChinese } from '../../../../shared/slides/fonts'
import { paragraphShape, runsText } from '../../../../shared/slides/paragraphs'
import { isWhole, sizeForWords, type Typesetter } from './whole-words'

/** What a layout has written, without a word that is broken in two or a last line of one word. */
export function typeset(els: SlideElement[], context: Typesetter): SlideElement[] {
  const sizes = new Map(els.filter(isWrapped).map(text => [text, sizeForWords(text, context)]))
  return els.map(element => {
    if (!isWrapped(element)) return element
    // The steps, or the cards, of a slide have letters of one size.
    const alike = [...sizes].filter(([{ name, size }]) => name === element.name && size === element.size)
    const size = Math.min(...alike.map(([, size]) => size))
    return inEvenLines({ ...element, size, line: Math.round((size * element.line) / element.size) }, context)
  })
}

const isWrapped = (element: SlideElement): element is TextElement =>
  element.t === 'text' && !element.nowrap && !element.turn

/** Two or three lines are about as long as each other: the box is no wider than that needs. */
function inEvenLines(text: TextElement, { m, theme }: Typesetter): TextElement {
  const { x, w, line, paras } = text
  const [para, ...others] = paras
  // In a narrow column, another computer's typeface needs all the room that there is. Chinese is as wide in any.
  if (!para || others.length > 0 || (w < 300 && !hasChinese(runsText(para.runs)))) return text
  const heightAt = (share: number) => m.text(paras, share * w, text).h
  const h = heightAt(1)
  if (h < 1.5 * line || h > 3.5 * line) return text
  let share = 1
  const isAsGood = (tried: number) => heightAt(tried) === h && isWhole({ ...text, w: tried * w }, { m, theme })
  while (share > 0.5 && isAsGood(share - 0.05)) share -= 0.05
  const spare = Math.max(0, 0.9 - share) * w
  const before = { l: 0, c: 0.5, r: 1 }[paragraphShape(para, text, theme).align]
  return { ...text, x: x + before * spare, w: w - spare }
}

/** Short words in tight boxes, which another computer's wider font must not break. */
const nowrapNames = new Set(['Time', 'Venue', 'Value', 'Tag', 'Number', 'Watermark', 'Goal Label', 'Label'])

/** A text that needs several lines keeps them: on one it would run into its neighbours. */
export function keptOnOneLine(element: SlideElement): SlideElement {
  if (element.t !== 'text' || element.paras.length !== 1 || !nowrapNames.has(element.name ?? '')) return element
  return element.h < 1.9 * element.line ? { ...element, nowrap: true } : element
}
