/*
 * Makes a copy of laid out slides for the file, in which words are moved against the shift that
 * they get there. The shift comes from `lowered`: a text's box moves by it, a table only carries
 * it along as `raised`.
 */
import type { LayoutResult, SlideElement, TextElement } from '../../../shared/slides/elements'
import { paragraphShape } from '../../../shared/slides/paragraphs'
import { tableLine } from '../../../shared/slides/tables'
import type { DeckTheme } from '../../../shared/slides/themes'
import { turned } from '../layouts/values/turned'
import { lowered } from '../stage/lowered'
import { facesOf } from '../stage/paragraphs'

/** The slides with their own words higher by as much as PowerPoint sets them lower: it then shows them where we do. */
export function forFile(laid: LayoutResult): LayoutResult {
  // A slide's own theme goes before that of the deck, as the shift depends on the typeface.
  const slides = laid.slides.map(slide => ({
    ...slide,
    filled: undefined,
    els: slide.els.map(element => raised(element, slide.theme ?? laid.theme)),
  }))
  return { ...laid, slides }
}

function raised(element: SlideElement, theme: DeckTheme): SlideElement {
  // Elements with `tpl` go through as they are, and so does what is neither text nor table.
  if (element.tpl) return element
  if (element.t === 'table')
    return { ...element, raised: lowered({ size: element.size, line: tableLine(element, theme) }, theme.body.css) }
  return element.t === 'text' ? raisedWords(element, theme) : element
}

/**
 * The first paragraph decides for the whole box; without one, the size and line of the text itself
 * do.
 */
export function raisedWords(text: TextElement, theme: DeckTheme): TextElement {
  const [para] = text.paras
  const up = lowered(para ? paragraphShape(para, text, theme) : text, facesOf(text, theme))
  // The way up is turned with the box: 4 up at 90 degrees become 4 to the right.
  const [across, down] = turned([0, -up], text.turn ?? 0)
  return { ...text, x: text.x + across, y: text.y + down }
}
