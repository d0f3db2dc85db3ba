import type { Align } from '../../../../shared/slides/deck'
import type { Size, TextElement, TextPara } from '../../../../shared/slides/elements'
import { leastPitch } from '../../../../shared/slides/fonts'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { css, px, tag } from '../../markup'
import { renderFormula } from '../../stage/formulas'
import { paragraphsHtml } from '../../stage/paragraphs'
import { headingIn, type TextBlock, type TextStyle } from './text'

export interface WordsStyle extends TextStyle {
  /** The colour of stressed words. Without one they are only bold. */
  stress?: string
  align?: Align
  italic?: boolean
}

const pen = document.createElement('canvas').getContext('2d')

/** Measures in one hidden box, with the markup that the stage draws. */
export class TextMeasurer {
  private readonly box = document.createElement('div')

  constructor(readonly theme: DeckTheme) {
    this.box.style.cssText = css({ position: 'absolute', left: -10_000, top: 0, visibility: 'hidden' })
    document.body.append(this.box)
  }

  /** The paragraphs as they wrap in that width. */
  text(paras: TextPara[], w: number, wanted: TextStyle): TextBlock {
    const style = this.asInHouse(wanted)
    const line = Math.max(style.line, Math.round(leastPitch(this.theme[style.font ?? 'body']) * style.size))
    const html = paragraphsHtml(paras, { ...style, line, color: '#000000' }, this.theme)
    return { ...style, line, paras, w, h: paras.length > 0 ? this.sizeOf(html, px(w)).h : 0 }
  }

  /** A model's text as one paragraph. A blank one has no height and is not drawn. */
  words(text: string | undefined, w: number, { stress, align, italic, ...style }: WordsStyle): TextBlock {
    return this.text(text?.trim() ? [headingIn({ align, italic }, text, stress)] : [], w, style)
  }

  /** The width of the longest paragraph, when none wraps. */
  width(paras: TextPara[], style: Omit<TextStyle, 'line'>): number {
    const look = { ...this.asInHouse(style), line: style.size, color: '#000000', nowrap: true }
    return this.sizeOf(paragraphsHtml(paras, look, this.theme), 'max-content').w
  }

  /** These letters are shown in another typeface than that of the theme, which isn't there or doesn't have them. */
  isReplaced(text: string): boolean {
    const letters = text.match(/\p{L}/gu) ?? []
    const foreign = letters.filter(letter => letter > '\u024f')
    const sample = (2 * foreign.length > letters.length ? foreign : letters).slice(0, 40).join('')
    // Chinese and Japanese are as wide in any.
    if (!pen || !sample || /[\u3040-\u9fff]/.test(sample)) return false
    const [own = ''] = this.theme.body.css.split(',')
    const [first, second] = [`${own}, monospace`, 'monospace'].map(face => {
      pen.font = `40px ${face}`
      return pen.measureText(sample).width
    })
    return first === second
  }

  math(tex: string, size: number, display = true): Size {
    const style = css({ display: 'flex', 'font-size': size, 'white-space': 'nowrap' })
    return this.sizeOf(tag('div', { style }, renderFormula(tex, display)), 'max-content')
  }

  done(): void {
    this.box.remove()
  }

  /**
   * Where titles are never bold, headings have the typeface of the text, and large figures are as light as titles.
   */
  private asInHouse<Style extends Pick<TextStyle, 'size' | 'font' | 'bold'>>(style: Style): Style {
    if (!this.theme.isHeadLight || style.font !== 'head' || !style.bold) return style
    return { ...style, ...(style.size >= 28 ? { bold: false } : { font: 'body' }) }
  }

  private sizeOf(html: string, width: string): Size {
    this.box.style.width = width
    this.box.innerHTML = html
    const { width: w, height: h } = this.box.getBoundingClientRect()
    return { w, h }
  }
}

/** How high the words of a text are, also in a share of its width. */
export const heightOf = ({ paras, w, ...look }: TextElement, m: Pick<TextMeasurer, 'text'>, share = 1) =>
  m.text(paras, share * w, look).h
