import type { LayoutResult, SlideElement, TextElement } from '../../../shared/slides/elements'
import { paragraphShape } from '../../../shared/slides/paragraphs'
import { tableLine } from '../../../shared/slides/tables'
import type { DeckTheme } from '../../../shared/slides/themes'
import { lowered } from '../stage/lowered'
import { facesOf } from '../stage/paragraphs'

/** The slides with their own words higher by as much as PowerPoint sets them lower: it then shows them where we do. */
export function forFile(laid: LayoutResult): LayoutResult {
  const slides = laid.slides.map(slide => ({
    ...slide,
    filled: undefined,
    els: slide.els.map(element => raised(element, slide.theme ?? laid.theme)),
  }))
  return { ...laid, slides }
}

export function raised<Element extends SlideElement>(element: Element, theme: DeckTheme): Element {
  if (element.tpl) return element
  if (element.t === 'table')
    return { ...element, raised: lowered({ size: element.size, line: tableLine(element, theme) }, theme.body.css) }
  if (element.t !== 'text') return element
  const up = lowered(firstLine(element, theme), facesOf(element, theme))
  const turn = ((element.turn ?? 0) * Math.PI) / 180
  return { ...element, x: element.x + up * Math.sin(turn), y: element.y - up * Math.cos(turn) }
}

const firstLine = (text: TextElement, theme: DeckTheme) =>
  text.paras[0] ? paragraphShape(text.paras[0], text, theme) : text
