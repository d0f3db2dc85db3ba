import type { Dash } from '../deck'
import type { BoxFinish, PanelLook } from './box-looks'

/** Shapes for key figures, with the words about them below. */
export interface FigureLook {
  shape: 'box' | 'ellipse'
  /** Those in a row take turns in them, and their numbers in these. */
  fills: string[]
  ink: string[]
  w: number
  h: number
  radius?: number
  stroke?: string
  strokeW?: number
  /** Of the numbers. */
  size: number
  font: 'head' | 'body'
  isBold: boolean
  /** Of the words below. */
  label: { size: number; isBold: boolean }
}

export interface SubheadLook {
  /** None: that of headings in any house. */
  color?: string
  font: 'head' | 'body'
  bold: boolean
  underline?: boolean
}

/** The headings over two sides that are compared. */
export interface SideHeads {
  /** Of the old or worse one, and of the new or better one. */
  colors: [string, string]
  isInCapitals: boolean
}

/** Shapes for steps that follow each other. */
export interface StepLook {
  /** Slanted ones stand in each other, and have only a few words: the others are below. */
  shape: 'box' | 'ellipse' | 'homePlate' | 'chevron' | 'parallelogram'
  /** The first of the arrows has no notch. */
  hasFlatStart?: boolean
  /** Those in a row take turns in them. None: there is only an outline. */
  fills: string[]
  /** The last one has a colour of its own. */
  last?: string
  radius?: number
  stroke?: string
  strokeW?: number
  h: number
  /** Shares of the height: how long the slanted part is, and the gap between two. */
  tip: number
  gap: number
  /** The colour of the words, and their looks. */
  ink: string
  /** By the fill under them, where there are several. */
  inks?: Record<string, string>
  isBold: boolean
  align?: 'c'
  size: number
  /** Their own gradients and shadow, which other boxes there may not have. */
  finish?: Pick<BoxFinish, 'shades' | 'shadow'>
  /** What is said below each stands under its middle. */
  isCentredBelow?: boolean
  /** The colour of thin arrows between them. */
  arrow?: string
  /** Their words stand in boxes below. */
  hasCards?: boolean
  /** Those have outlines in these colours, by the fill of the shape above. */
  outlines?: Record<string, string>
  /** They hold no more than their numbers, and may stand on a line. */
  counted?: CountedLook
}

export interface CountedLook {
  w: number
  /** They stand over the middle of what they count. */
  isCentred: boolean
  /** As the first is written. */
  one: string
  font: 'head' | 'body'
  rail?: Rail
}

/** A thin line on which things stand. */
export interface Rail {
  color: string
  w: number
  dash?: Dash
}

/** The small discs on a thin line that stand for dates. */
export interface StopLook extends Pick<PanelLook, 'stroke' | 'strokeW'> {
  size: number
  /** None: it is a ring. */
  fill?: string
  rail: Rail
}

/** A field with the words of a quote, and in a speech bubble with a tail that leads to who said them. */
export interface QuoteLook {
  hasTail: boolean
  fill: string
  stroke?: string
  strokeW?: number
  /** 0: its corners are square. */
  radius: number
  isOval?: boolean
  /** One large mark at its upper edge in place of those around the words, and how far from its corner that stands. */
  mark?: { text: string; color: string; size: number; bold: boolean; right: number; down: number }
  ink: string
  size: number
  isBold: boolean
  isItalic?: boolean
  font: 'head' | 'body'
  align?: 'c'
  /** The colour of who said it, where that stands in the field, too. */
  onField?: string
  /** Under it, who said it has a line for the name alone, in bold. */
  isNameFirst?: boolean
}

export interface QuoteWords {
  color: string
  italic?: boolean
  font: 'head' | 'body'
}

export interface BulletMark {
  text: string
  /** Of the words' size. */
  scale: number
  color?: string
  /** Shown in place of the text: its path in the template, and its data URL. */
  picture?: { part: string; src: string }
  /** The same sign as a letter of a picture font, as the template writes it. */
  sign?: { char: string; font: string }
}
