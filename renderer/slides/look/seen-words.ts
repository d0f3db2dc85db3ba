import { colorOfChannels } from '../../../shared/slides/colors'
import type { Box, MathElement, TableElement, TextElement } from '../../../shared/slides/elements'
import type { SeenLine } from '../../../shared/slides/template-pages'
import { grown } from '../layouts/pieces/geometry'
import { pen } from '../stage/pen'
import { elementHtml, type StageOptions } from '../stage/stage'
import { whileUnseen } from '../stage/unseen'

/** The lines in which the browser sets the words of an element. A formula is one, with some air above and below. */
export function linesOf(element: TextElement | TableElement | MathElement, stage: StageOptions): SeenLine[] {
  if (element.t !== 'math') return whileUnseen(elementHtml(element, stage, 0), linesIn)
  const { size, color } = element
  return [{ box: grown(element, 0, -0.2 * size), size, color }]
}

export function linesIn(shown: Node): SeenLine[] {
  const words = document.createTreeWalker(shown, NodeFilter.SHOW_TEXT)
  const lines: SeenLine[] = []
  while (words.nextNode()) lines.push(...linesOfText(words.currentNode))
  return lines
}

function linesOfText(words: Node): SeenLine[] {
  const { parentElement: parent, textContent: text } = words
  if (!pen || !parent || !text) return []
  const { fontStyle, fontWeight, fontSize, fontFamily, textTransform, color, position } = getComputedStyle(parent)
  // The bullet or the number before a point is no word.
  if (position === 'absolute' || !/[\p{L}\p{N}]/u.test(text)) return []
  pen.font = [fontStyle, fontWeight, fontSize, fontFamily].join(' ')
  const letters = pen.measureText(textTransform === 'uppercase' ? text.toUpperCase() : text)
  const { fontBoundingBoxAscent: top, fontBoundingBoxDescent: foot } = letters
  const inkOf = ({ x, y, width: w, height: h }: DOMRect): Box => {
    const isUpright = Math.abs(h - top - foot) < 2
    const [above, below] = [letters.actualBoundingBoxAscent, letters.actualBoundingBoxDescent]
    return isUpright ? { x, y: y + top - above, w, h: above + below } : { x, y, w, h }
  }
  const size = Number.parseFloat(fontSize)
  const ink = colorOfChannels((color.match(/\d+/g) ?? []).slice(0, 3).map(Number))
  // In code, lines begin with spaces, and have some before a remark: nothing is seen there.
  const rects = [...text.matchAll(/\S+(?: \S+)*/g)].flatMap(({ 0: { length }, index }) => {
    const range = document.createRange()
    range.setStart(words, index)
    range.setEnd(words, index + length)
    return [...range.getClientRects()]
  })
  // The space at which a line was broken is a box of its own.
  return rects.filter(({ width }) => width > 0.35 * size).map(rect => ({ box: inkOf(rect), size, color: ink }))
}
