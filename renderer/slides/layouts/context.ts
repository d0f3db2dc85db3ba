import type { SlideLayout, SlideOf } from '../../../shared/slides/deck'
import type { Box, Size, SlideElement, TemplateCopy } from '../../../shared/slides/elements'
import type { DeckLanguages } from '../../../shared/slides/language'
import type { DesignFrame, FilledSlide, PlaceLook } from '../../../shared/slides/template-designs'
import type { HouseMarks, MovingMark, OwnShapes, TemplateFrame } from '../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from './pieces/measurer'
import type { PartsOfTalk } from './values/parts-of-talk'

/** A layout places what one slide holds. It keeps nothing, so the same slide always comes out the same. */
export type Layout<Name extends SlideLayout> = (slide: SlideOf<Name>, context: LayoutContext) => Placed

export interface Placed {
  /** Later ones lie on top. */
  els: SlideElement[]
  /** The whole page is drawn: no footer, number or backdrop is added. */
  bare?: boolean
  /** One of the template's own slides is drawn beneath, in place of its design. */
  onSlide?: FilledSlide
}

export interface LayoutContext {
  m: TextMeasurer
  theme: DeckTheme
  page: Box
  contentFrame: ContentFrame
  /** The sizes of pictures and videos, by address. */
  sizes: ReadonlyMap<string, Size>
  /** Mermaid diagrams as SVG, by their trimmed source. Those with a fault are missing. */
  drawings: ReadonlyMap<string, string>
  /** The deck is written in Chinese. */
  cjk: boolean
  languages: DeckLanguages
  /** Those of the template's own slides. */
  quotes?: HouseMarks
  /** The deck is in Arabic, Hebrew or the like. */
  isLeftwards?: boolean
  logo?: Logo
  /** The slide's points appear one click at a time. */
  build: boolean
  /** The template's design that the slide goes into. */
  frame?: TemplateFrame
  /** The number that the company's slides have beside their titles. */
  mark?: { text: string; look: PlaceLook; shapes?: OwnShapes }
  /** What moves on from slide to slide. */
  moving?: MovingMark
  /** So may the slide's number: where its middle stands on the one of this number. */
  numberAt?(number: number): number
  /** What titles have at most, so that all are of one size. */
  titleSize?: number
  /** What points and columns of words have at most, so that all are of one size. */
  wordsSize?: number
  /** Nothing follows the slide. */
  isLast?: boolean
  /** How many section slides there have been, this one included. */
  part: number
  /** On such a slide: all parts of the talk. */
  parts?: PartsOfTalk
  html?: ImportedSlide
  /** The template's design that the slide stands in. */
  design?: DesignFrame
  /** Its writer asked for a usual layout: what stays empty there is none of his business. */
  isDesignOurs?: boolean
  /** Where content begins that stands in a place of a design: the title over it is none of its business. */
  top?: number
  /** In some of the design's places, some words are stressed: then all points have to show what is. */
  hasStress?: boolean
  /** In some of them, several points have others under them: then a single one over others is a point, too. */
  hasPoints?: boolean
  /** One of the lists in a design has no heading of its own. */
  hasPlainPoints?: boolean
  /** The size that words have in that place. */
  wordsThere?: number
  /** Keeps what is copied from the template's slides for the deck's. */
  keep(copy: TemplateCopy): unknown
  today: Date
  /** Tells the model what it should change. The slide is drawn all the same. */
  warn(text: string): void
  /** Tells it what is drawn otherwise than it may expect, and right so. */
  explain(text: string): void
}

/** Where content may stand. Its top depends on the title. */
export interface ContentFrame {
  x: number
  w: number
  bottom: number
}

/** The logo in the size that it has beside a slide's title. */
export interface Logo extends Size {
  src: string
}

/** What has been read out of a slide written in HTML. */
export interface ImportedSlide {
  els: SlideElement[]
  warnings: string[]
  /** What stands in places of a design, by how it was written. */
  inPlaces?: ReadonlyMap<string, PageInPlace>
}

export interface PageInPlace extends ImportedSlide {
  /** Where it was read. */
  room: Box
  /** Why it can't stand there but as a picture. */
  outside?: string
}
