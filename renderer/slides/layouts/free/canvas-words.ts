/*
 * Lays out the text and points of a free slide, with the panel behind them if their box has a fill
 * or border. Both kinds first settle size, padding and colours, then hand over a function that
 * makes their paragraphs for a given size. The shared part tries sizes from the wanted one
 * downwards until the words fit, warns if they don't or become much smaller, and places them in
 * the final box.
 */
import { contrast } from '../../../../shared/slides/colors'
import type { ElementOf } from '../../../../shared/slides/deck'
import type { TextPara } from '../../../../shared/slides/elements'
import { markWidth, stressRuns } from '../../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { type Fitted, shrink } from '../pieces/fit'
import { limited } from '../pieces/geometry'
import { type Layer, rect } from '../pieces/shapes'
import { bulletParas, numberWidth, spaced, type TextBlock, type TextStyle, textAt } from '../pieces/text'
import { inPoints } from '../pieces/warnings'
import {
  type BoxPaint,
  boxFor,
  type CanvasContext,
  canvasBoxStyle,
  canvasColor,
  type ElementLayout,
  isDark,
  wordsColor,
} from './canvas-context'

type WordsElement = ElementOf<'text' | 'bullets'>

interface WordsLook extends Pick<TextStyle, 'size' | 'font' | 'bold'> {
  paint?: BoxPaint
  pad: number
  color: string
  stress?: string
}

export const layoutText: ElementLayout<'text'> = (element, context) => {
  const look = { ...lookOf(element, 120, context.theme), font: element.font, bold: element.bold }
  // A line break starts a new paragraph, and an empty line stays as a paragraph of its own. These
  // don't depend on the size, so they are made once and handed out at each try.
  const paras = element.text.split(/\r?\n/).map(text => ({ runs: stressRuns(text, look.stress), align: element.align }))
  return layoutWords(element, look, () => paras, context)
}

export const layoutPoints: ElementLayout<'bullets'> = (element, context) => {
  const look = lookOf(element, 60, context.theme)
  return layoutWords(element, look, size => canvasItemParas(element, size, look, context.theme), context)
}

function lookOf(element: WordsElement, largest: number, theme: DeckTheme): WordsLook {
  const paint = canvasBoxStyle(element, theme)
  const size = limited(element.size ?? 16, 6, largest)
  // Only a painted box has padding unless it is asked for: 10 points for words of 16, and never
  // more than 18.
  const pad = element.pad ?? (paint ? Math.round(limited(0.6 * size, 6, 18)) : 0)
  const color = wordsColor(element, theme)
  // Words that can't be read on the page stand on another element, which may well have the accent colour.
  const plain = isDark(paint) || color === theme.accent || contrast(color, theme.bg) <= 2.5
  // Without a stress colour, points also lose the accent on their marks, which then take the
  // colour of the words.
  return { paint, size, pad, color, stress: plain ? undefined : theme.accent }
}

function layoutWords(
  element: WordsElement,
  look: WordsLook,
  parasAt: (size: number) => TextPara[],
  context: CanvasContext,
): Layer {
  const { subject, warn } = context
  const { paint, pad } = look
  const { w, h, fixed } = element
  // Without a fixed height any height will do, so the words keep their size and the box grows with
  // them.
  const [block, fits] = fitCanvasText(parasAt, w - 2 * pad, fixed ? h - 2 * pad : Infinity, look, context)
  if (!fits) {
    warn(
      `${subject}: its words don't fit its box (${inPoints`${w} × ${h}`}) even at ${block.size} pt — make the box bigger, or say it in fewer words`,
    )
  } else if (block.size < 0.75 * look.size) {
    warn(
      `${subject}: made smaller to fit its box (${look.size} → ${block.size} pt) — a bigger box keeps it at the size you gave`,
    )
  }

  const box = boxFor(element, block.h + 2 * pad, context)
  const isText = element.type === 'text'
  // Only text can choose its vertical place, and only in a fixed box; otherwise words in a painted
  // fixed box stand in the middle. A single paragraph that was measured as one line is marked not
  // to wrap.
  const shown: TextBlock = {
    ...block,
    w: Math.max(4, box.w - 2 * pad),
    h: Math.max(4, box.h - 2 * pad),
    valign: fixed ? (isText && element.valign) || (paint ? 'middle' : 'top') : 'top',
    ...(isText && block.paras.length === 1 && block.h <= block.line + 1 && { nowrap: true }),
  }
  const words = textAt(isText ? 'Text' : 'Points', shown, box.x + pad, box.y + pad, look.color)
  // The panel comes first, so that the words are drawn over it.
  return [paint && rect(box, paint.fill, { ...paint, name: 'Box' }), words]
}

/** The paragraphs are made anew for each size, as their gaps and indents go with it. */
function fitCanvasText(
  parasAt: (size: number) => TextPara[],
  w: number,
  most: number,
  { size: start, font = 'body', bold }: WordsLook,
  { m }: CanvasContext,
): Fitted<TextBlock> {
  // The lower end is 0.6 of the wanted size but at least 10, and not above the start: 24 may go
  // down to 14.4, 12 to 10, and 8 stays 8.
  const sizes = { from: start, to: Math.min(start, Math.max(10, 0.6 * start)), step: start > 24 ? 1 : 0.5 }
  const measure = (size: number) => {
    // Large words and bold ones in the heading font have their lines closer together.
    const pitch = size >= 26 || (font === 'head' && bold) ? 1.24 : 1.36
    return m.text(parasAt(size), Math.max(8, w), { ...spaced(size, pitch), font, bold })
  }
  return shrink(sizes, measure, ({ h }) => h <= most + 0.5)
}

function canvasItemParas(element: ElementOf<'bullets'>, size: number, look: WordsLook, theme: DeckTheme): TextPara[] {
  const { items, marker } = element
  // A given gap is meant for the wanted size and shrinks with the words: 8 points at 16 pt become
  // 6 at 12 pt.
  const gap = element.gap === undefined ? Math.round(0.5 * size) : (element.gap * size) / look.size
  const markColor = canvasColor(element.markerColor, theme) ?? look.stress ?? look.color
  const paras = bulletParas(items, look.stress, gap)
  // Without a marker of the element's own, the paragraphs keep the marks they came with, and only
  // the top level is coloured here.
  if (!marker) return paras.map(para => (para.level ? para : { ...para, markColor }))

  const indent = marker === 'none' ? 0 : marker === 'number' ? numberWidth(size) : markWidth(marker, size)
  let number = 0
  return paras.map(para => {
    // Points of a lower level leave before the count goes up, so the numbers of the top level run
    // on past them.
    if (para.level) return { ...para, indent: indent + 16, markAt: indent + 1 }
    const bare = { runs: para.runs, before: para.before }
    if (marker === 'none') return bare
    const marked = { ...bare, markColor, indent, markAt: 0 }
    // Numbered points are built from the bare paragraph, so no other mark is carried along beside
    // the number.
    return marker === 'number' ? { ...marked, number: ++number } : { ...para, ...marked, mark: marker }
  })
}
