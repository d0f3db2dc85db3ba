import type { DeckSpec } from '../../../shared/slides/deck'
import type { Box, LaidSlide, LayoutResult, SlideElement, TextElement } from '../../../shared/slides/elements'
import { paragraphShape } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import { seenBox, shareAbove } from '../layouts/pieces/geometry'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { onPlate } from '../layouts/pieces/plates'
import type { Ground } from './ground'
import { linesOf } from './set-lines'

export const besideTitle = ['Subtitle', 'Authors']

/** Meant to be faint. */
export const ornaments = ['Watermark', 'Mark']

export interface Telling {
  tell(text: string): void
  /** Whether the model has been told anything of the slide, or of these words on it. */
  isTold(words?: string): boolean
}

export interface Looked extends Pick<Telling, 'tell'> {
  slide: LaidSlide
  theme: DeckTheme
  m: TextMeasurer
  ground: Ground
}

/** Words with the lines in which they stand. */
export interface Written {
  text: TextElement
  lines: Box[]
}

export function tellingOf(laid: LayoutResult, { slides }: DeckSpec, i: number): Telling {
  const at = `slide ${i + 1} (`
  return {
    tell: text => void laid.warnings.push(`${at}${slides[i]?.layout}): ${text}`),
    isTold: (words = '') => laid.warnings.some(text => text.startsWith(at) && text.includes(words)),
  }
}

/** A template has its page numbers as it wants them. */
export function ownTexts({ els, theme }: LaidSlide): TextElement[] {
  const others = theme ? [...ornaments, 'Slide Number', onPlate] : ornaments
  return els.filter(element => element.t === 'text').filter(({ tpl, name = '' }) => !tpl && !others.includes(name))
}

/** Ours, written into the shapes of one of the template's slides. */
export const isWrittenInShape = (element: SlideElement): element is TextElement =>
  !!element.tpl && element.t === 'text' && !!element.inherits

/** Where its designer wanted one, be it over an edge of the page. */
export const isPictureInPlace = ({ t, fills }: SlideElement) => !!fills && (t === 'image' || t === 'draw')

/** Those that stand on what lies beneath them. */
export const textsOnGround = (slide: LaidSlide) => ownTexts(slide).filter(({ highlight }) => !highlight)

export const kindOf = ({ name, size, color }: TextElement) => `${name} ${size} ${color}`

export const leastSize = ({ name }: TextElement) => (name === 'References' ? 9 : 10)

/** Where the words really stand: a box is often much larger. */
export function wordsBox(text: TextElement, m: TextMeasurer, theme: DeckTheme): Box {
  const { x, y, w, h, paras, valign = 'top' } = text
  const [natural, block] = [m.width(paras, text), m.text(paras, w, text)]
  const width = Math.min(w, natural)
  const height = text.nowrap ? text.line * paras.length : Math.min(h, block.h)
  const left = { l: 0, c: 0.5, r: 1 }[paras[0] ? paragraphShape(paras[0], text, theme).align : 'l']
  const above = shareAbove[valign]
  const box = { x: x + (w - width) * left, y: y + Math.max(0, h - height) * above, w: width, h: height }
  return text.turn ? seenBox({ ...text, ...box, x: x + (w - width) / 2, y: y + (h - height) / 2 }) : box
}

/** The same, line by line where the ground changes: what lies beside a short line is under no word. */
export function linesOn({ theme, m, ground }: Looked, text: TextElement): Box[] {
  const box = wordsBox(text, m, theme)
  const isEven = ground.readable(ground.main(box), box, 1.1) < 0.02
  const lines = text.turn || isEven ? [] : linesOf(text, { theme, page: ground.page })
  return lines.length > 0 ? lines : [box]
}
