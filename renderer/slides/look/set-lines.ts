import type { Box, TableElement, TextElement } from '../../../shared/slides/elements'
import { pen } from '../stage/pen'
import { renderStage, type StageOptions } from '../stage/stage'

type Stage = Pick<StageOptions, 'theme' | 'page'>

/** The lines in which the browser sets these words: for each the box that its letters fill. */
export const linesOf = (element: TextElement | TableElement, stage: Stage) => measured(element, stage, linesIn)

/** The same letter by letter: a line may be as low as it is for the tail of one alone. */
export const lettersOf = (element: TextElement, stage: Stage) => measured(element, stage, lettersIn)

function measured(element: TextElement | TableElement, stage: Stage, boxesIn: (words: Node) => Box[]): Box[] {
  const holder = document.createElement('div')
  holder.style.cssText = 'position:absolute;left:0;top:0;visibility:hidden'
  holder.innerHTML = renderStage({ els: [element] }, { ...stage, templateMedia: {}, partsOnly: false })
  document.body.append(holder)
  const words = document.createTreeWalker(holder, NodeFilter.SHOW_TEXT)
  const boxes: Box[] = []
  while (words.nextNode()) boxes.push(...boxesIn(words.currentNode))
  holder.remove()
  return boxes
}

function linesIn(words: Node): Box[] {
  const range = document.createRange()
  range.selectNodeContents(words)
  return inkIn(range, words)
}

function lettersIn(words: Node): Box[] {
  return Array.from({ length: words.textContent?.length ?? 0 }, (_, i) => {
    const range = document.createRange()
    range.setStart(words, i)
    range.setEnd(words, i + 1)
    return inkIn(range, words)
  }).flat()
}

/** Where there is ink, between the top and the foot of these letters. */
function inkIn(range: Range, { parentElement: parent }: Node): Box[] {
  const text = range.toString()
  // A bullet alone is no word.
  if (!pen || !parent || !/[\p{L}\p{N}]/u.test(text)) return []
  const { fontStyle, fontWeight, fontSize, fontFamily, textTransform } = getComputedStyle(parent)
  pen.font = [fontStyle, fontWeight, fontSize, fontFamily].join(' ')
  const {
    fontBoundingBoxAscent,
    actualBoundingBoxAscent: above,
    actualBoundingBoxDescent: below,
  } = pen.measureText(textTransform === 'uppercase' ? text.toUpperCase() : text)
  const blank = pen.measureText(' ').width
  // The space at which a line breaks has a box of its own behind it.
  const isSpaceAtEnd = ({ y, width }: DOMRect, before?: DOMRect) => before?.y === y && width < 1.5 * blank
  return [...range.getClientRects()]
    .filter((box, i, boxes) => box.width > 2 && !isSpaceAtEnd(box, boxes[i - 1]))
    .map(({ x, y, width }) => ({ x, y: y + fontBoundingBoxAscent - above, w: width, h: above + below }))
}
