import type { Align } from '../../../../shared/slides/deck'
import type { Size, TextPara } from '../../../../shared/slides/elements'
import { leastPitch, plainFaceName, twinOf } from '../../../../shared/slides/fonts'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { css, px, tag } from '../../markup'
import { renderFormula } from '../../stage/formulas'
import { paragraphsHtml } from '../../stage/paragraphs'
import { pen } from '../../stage/pen'
import { paragraph, type TextBlock, type TextStyle } from './text'

export interface WordsStyle extends TextStyle {
  /** The colour of stressed words. Without one they are only bold. */
  stress?: string
  align?: Align
}

/**
 * How much wider words may be where the deck is shown: in the typeface that it names, which this computer lacks, as it does
 * any other with the same widths.
 */
export function wideningOf(face: string): number {
  const twin = twinOf(face)
  return isHere(face) || (twin && isHere(twin)) ? 1 : 1.06
}

const known = new Map<string, boolean>()

function isHere(face: string): boolean {
  const widthIn = (families: string) => {
    if (!pen) return 0
    pen.font = `72px ${families}`
    return pen.measureText('Hamburgefonstiv 1234').width
  }
  const isFound =
    known.get(face) ??
    ['monospace', 'serif'].some(other => widthIn(`'${plainFaceName(face)}', ${other}`) !== widthIn(other))
  known.set(face, isFound)
  return isFound
}

/** Measures in one hidden box, with the markup that the stage draws. */
export class TextMeasurer {
  private readonly box = document.createElement('div')

  constructor(readonly theme: DeckTheme) {
    this.box.style.cssText = css({ position: 'absolute', left: -10_000, top: 0, visibility: 'hidden' })
    document.body.append(this.box)
  }

  /** The paragraphs as they wrap in that width. */
  text(paras: TextPara[], w: number, style: TextStyle): TextBlock {
    const line = Math.max(style.line, Math.round(leastPitch(this.theme[style.font ?? 'body']) * style.size))
    const html = paragraphsHtml(paras, { ...style, line, color: '#000000' }, this.theme)
    const h = paras.length > 0 ? this.sizeOf(html, px(w / this.widening(style))).h : 0
    return { ...style, line, paras, w, h }
  }

  /** A model's text as one paragraph, `nowrap` only if it fits so. A blank one has no height and is not drawn. */
  words(text: string | undefined, w: number, { stress, align, ...style }: WordsStyle): TextBlock {
    const paras = text?.trim() ? [paragraph(text, stress, { align })] : []
    const isOneLine = style.nowrap && this.width(paras, style) <= w * this.widening(style)
    return this.text(paras, w, { ...style, nowrap: isOneLine })
  }

  /** The width of the longest paragraph, when none wraps. */
  width(paras: TextPara[], style: Omit<TextStyle, 'line'>): number {
    const look = { ...style, line: style.size, color: '#000000', nowrap: true }
    return this.widening(style) * this.sizeOf(paragraphsHtml(paras, look, this.theme), 'max-content').w
  }

  math(tex: string, size: number, display = true): Size {
    const style = css({ display: 'flex', 'font-size': size, 'white-space': 'nowrap' })
    return this.sizeOf(tag('div', { style }, renderFormula(tex, display)), 'max-content')
  }

  done(): void {
    this.box.remove()
  }

  private widening({ font = 'body' }: Pick<TextStyle, 'font'>): number {
    return wideningOf(this.theme[font].latin)
  }

  private sizeOf(html: string, width: string): Size {
    this.box.style.width = width
    this.box.innerHTML = html
    const { width: w, height: h } = this.box.getBoundingClientRect()
    return { w, h }
  }
}
