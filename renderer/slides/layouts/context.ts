import type { SlideLayout, SlideOf } from '../../../shared/slides/deck'
import type { Box, ImageElement, Size, SlideElement } from '../../../shared/slides/elements'
import type { TemplateFrame } from '../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { Diagram } from '../drawings/mermaid'
import type { TextMeasurer } from './pieces/measurer'

/** A layout places what one slide holds. It keeps nothing, so the same slide always comes out the same. */
export type Layout<Name extends SlideLayout> = (slide: SlideOf<Name>, context: LayoutContext) => Placed

export interface Placed {
  /** Later ones lie on top. */
  els: SlideElement[]
  /** The whole page is drawn: no footer, number or backdrop is added. */
  bare?: boolean
}

export interface LayoutContext {
  m: TextMeasurer
  theme: DeckTheme
  page: Box
  contentFrame: ContentFrame
  /** The sizes of pictures and videos, by address. */
  sizes: ReadonlyMap<string, Size>
  /** Mermaid diagrams by their trimmed source. */
  drawings: ReadonlyMap<string, Diagram>
  /** What a layout says itself, in the language of the deck: nothing if that is a third one. */
  say(chinese: string, english: string): string
  logo?: Logo
  /** The slide's points appear one click at a time. */
  build: boolean
  /** The template's design that the slide goes into. */
  frame?: TemplateFrame
  /** How many section slides there have been, this one included. */
  part: number
  html?: ImportedSlide
  /** Where content begins that stands in a place of the template's own page: the title over it is none of its business. */
  top?: number
  /** Tells the model what it should change. The slide is drawn all the same. */
  warn(text: string): void
}

/** Where content may stand. Its top depends on the title. */
export interface ContentFrame {
  x: number
  w: number
  bottom: number
  /** Of the letters that the template has there: those of a slide begin with it, and shrink only where they don't fit. */
  size?: number
}

/** In the size that it has beside a slide's title. */
export type Logo = Omit<ImageElement, 'x' | 'y'>

/** What has been read out of a slide written in HTML. */
export interface ImportedSlide {
  els: SlideElement[]
  warnings: string[]
}
