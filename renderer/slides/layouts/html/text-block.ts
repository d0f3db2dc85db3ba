import type { TextElement, TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { twoDecimals } from '../../../../shared/slides/paths'
import { lettersOf } from '../../stage/lowered'
import { rounded } from '../pieces/geometry'
import { type Layer, layers, movedDown } from '../pieces/shapes'
import { lengthIn } from '../values/css-paint'
import { lineMetrics } from './lines'
import { leadMarkOf, listMarkOf, type Marking } from './list-marks'
import {
  borderBox,
  contentBox,
  fontSizeOf,
  type Inherited,
  meeting,
  type Reading,
  type Style,
  tellHidden,
} from './reading'
import { RunReader } from './runs'

/** A block of words as one text box, over the backgrounds of its spans and the things that stand among its words. */
export function textBlockElements(
  block: Element,
  own: Inherited,
  reading: Reading,
  readObject: (object: Element) => Layer,
): Layer {
  const style = getComputedStyle(block)
  const content = contentBox(borderBox(block), style)
  const words = new RunReader(style, own, reading, readObject)
  const { size, color, face } = words.look
  const marking = listMarkOf(block, size, color) ?? leadMarkOf(block, content.x, color)
  words.readChildren(block, marking?.element)
  const paras = words.paragraphs().map((runs, i) => ({ runs, ...sideOf(style), ...markFields(marking, i) }))
  if (paras.length === 0) return [words.highlights, words.objects]

  const blank = paras.filter(({ runs }) => !runsText(runs).trim()).length
  const sizes = paras.map(({ runs }) => Math.max(...runs.map(run => (!run.script && run.size) || size)))
  const pitch = lengthIn(style.lineHeight) / size
  const { middle, raised, line, lines } = lineMetrics(words.fragments, blank, Math.max(...sizes), pitch, content)
  const letters = lettersOf(face.css)
  // Letters stand in the middle of their line, as in PowerPoint's own shapes: in a browser, those of some typefaces are higher.
  const [first = size] = sizes
  const lower = sizeInRow(block, first) * (letters.height / 2 - letters.foot)
  const y = middle - line / 2 + (first - size) * letters.foot + lower
  const outside = marking?.outside ?? 0
  // A box that was just wide enough for its words must not be rounded down.
  const w = Math.ceil(100 * (Math.max(4, content.w) + outside)) / 100
  const letter = twoDecimals(lengthIn(style.letterSpacing))
  // A wider typeface, where this one is missing, must not break what the page has on one line.
  const isUnbroken = lines <= paras.length || ['nowrap', 'pre'].includes(style.whiteSpace)
  const text: TextElement = {
    t: 'text',
    name: 'Text',
    ...rounded({ x: content.x - outside, y, w, h: line * lines }),
    paras,
    size: twoDecimals(size),
    line: twoDecimals(line),
    color,
    font: 'body',
    face,
    valign: 'top',
    ...(letter !== 0 && { letter }),
    alpha: twoDecimals(own.opacity),
    ...(isUnbroken && { nowrap: true }),
  }
  const objects = layers(words.objects).map(object => movedDown(object, raised + lower))
  const isSeen = !!meeting(text, own.clip)
  if (!isSeen) tellHidden(block, reading)
  return [words.highlights, objects, isSeen && text]
}

/** What stands on one line with others is moved as far as these. */
function sizeInRow({ parentElement: row }: Element, size: number): number {
  const style = row && getComputedStyle(row)
  return style?.alignItems.includes('baseline') ? fontSizeOf(style) : size
}

/** "start" and "end" are the other way round where lines begin at the right. */
function sideOf({ textAlign, direction }: Style): Pick<TextPara, 'align' | 'isAtLeft'> {
  if (/center/.test(textAlign)) return { align: 'c' }
  const isLeftwards = direction === 'rtl'
  const isAtRight = /right/.test(textAlign) || textAlign === (isLeftwards ? 'start' : 'end')
  return isAtRight ? { align: 'r' } : { align: 'l', ...(isLeftwards && { isAtLeft: true }) }
}

/** The first paragraph has the mark; the others line up with its words. */
function markFields(marking: Marking | undefined, index: number): Omit<TextPara, 'runs'> {
  if (!marking) return {}
  const indent = twoDecimals(marking.indent)
  return index === 0 ? { ...marking.mark, indent } : { indent, markAt: indent }
}
