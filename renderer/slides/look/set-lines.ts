import type { Box, TableElement, TextElement } from '../../../shared/slides/elements'
import { renderStage, type StageOptions } from '../stage/stage'

const pen = document.createElement('canvas').getContext('2d')

/** The lines in which the browser sets these words: for each the box that its letters fill. */
export function linesOf(element: TextElement | TableElement, stage: Pick<StageOptions, 'theme' | 'page'>): Box[] {
  const holder = document.createElement('div')
  holder.style.cssText = 'position:absolute;left:0;top:0;visibility:hidden'
  holder.innerHTML = renderStage({ els: [element] }, { ...stage, templateMedia: {}, partsOnly: false })
  document.body.append(holder)
  const words = document.createTreeWalker(holder, NodeFilter.SHOW_TEXT)
  const lines: Box[] = []
  while (words.nextNode()) lines.push(...linesIn(words.currentNode))
  holder.remove()
  return lines
}

function linesIn(words: Node): Box[] {
  const [text, parent] = [words.textContent ?? '', words.parentElement]
  // A bullet alone is no word.
  if (!pen || !parent || !/[\p{L}\p{N}]/u.test(text)) return []
  const { fontStyle, fontWeight, fontSize, fontFamily } = getComputedStyle(parent)
  pen.font = [fontStyle, fontWeight, fontSize, fontFamily].join(' ')
  const {
    fontBoundingBoxAscent,
    actualBoundingBoxAscent: above,
    actualBoundingBoxDescent: below,
  } = pen.measureText(text)
  const range = document.createRange()
  range.selectNodeContents(words)
  return [...range.getClientRects()]
    .filter(({ width }) => width > 2)
    .map(({ x, y, width }) => ({ x, y: y + fontBoundingBoxAscent - above, w: width, h: above + below }))
}
