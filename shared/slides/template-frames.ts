import type { Align, VerticalAlign } from './deck'
import type { Box, BulletMark, Capitals, SlideElement, TemplateCopy, TextPlace } from './elements'
import type { PathSegment } from './paths'
import type { DeckTheme } from './themes'

/** What people do on each of the template's slides, because its layouts don't. */
export interface TitleStyle {
  bold?: boolean
  italic?: boolean
  align?: Align
  color?: string
}

export interface SlideHabits {
  /** By the paths of layouts. */
  grounds: Record<string, TemplateGround>
  /** The same, where each slide has another: new ones take turns. */
  groundsInTurn: Record<string, TemplateGround[]>
  /** For titles and for all else: the typefaces of the layouts, and those that the slides have in their place. */
  faces: Record<'head' | 'body', { usual: TemplateFaces; written: TemplateFaces }>
  /** What nearly all titles of content are, and their layout's is not. */
  titles?: TitleStyle
  /** The colour of all else, where the layout has another. */
  ink?: string
  /** Of words that count, in a line with others. */
  stressed?: Partial<Record<'title' | 'text', StressedWords>>
}

export interface StressedWords {
  color: string
  /** Without it, they are as the words around them. */
  bold?: boolean
  italic: boolean
}

/** What stands behind the slides. */
export interface TemplateGround {
  bg: SlideElement
  looks: SlideElement[]
  copy: TemplateCopy
  /** The colours in which they write there. */
  title?: string
  text?: string
}

/** Drawings of the template's old slides, as new ones can have them, too. */
export interface OwnShapes {
  els: SlideElement[]
  /** It names pictures by "tpl:" and their paths. */
  xml: string
  /** The path of an old slide that has them. */
  slide: string
}

/** It stands a little further on with each slide, is a little wider, or is drawn anew. */
export interface MovingMark {
  /** Where the old slides have it, by their paths. */
  slides: ReadonlyMap<string, Box[]>
  /** Whether most slides on a layout have it, for those on which there are any. */
  layouts: ReadonlyMap<string, boolean>
  /**
   * As the slide of this number has it, from 1, among so many. None before the first that has one in the old deck.
   * `beneath`: the old slide that lies under it. `layout`: the path of its layout.
   */
  on(number: number, count: number, beneath?: string, layout?: string): OwnShapes | undefined
}

/** The apostrophes and quotation marks on a company's own slides. */
export interface HouseMarks {
  lang: string
  /** What opens a quotation and what closes it, if they have any. */
  pair?: string
  /** They are as typed, and not curled. */
  isStraight?: boolean
}

/** The designs found in a template: one for each role that a slide can have. */
export interface TemplateFrames {
  habits?: SlideHabits
  /** The bullets of points and of sub-points. */
  marks?: (BulletMark | undefined)[]
  /** Bullets stand right at the edge, and the words at least this share of their size after them. */
  bulletRoom?: number
  quotes?: HouseMarks
  fonts: { head: TemplateFaces; body: TemplateFaces }
  /** As the model was told. */
  colors?: DeckTheme['told']
  content: TemplateFrame
  /** Other designs for content, whose room has another shape: a crowded slide may do better there. */
  roomier?: TemplateFrame[]
  cover?: TemplateFrame
  /** The company's own, where large shapes leave room for few words: `cover` is then another page. */
  shapedCover?: TemplateFrame
  /** For points, where `content` has no place for them. */
  points?: TemplateFrame
  section?: TemplateFrame
  quote?: TemplateFrame
  /** For a sentence without a title, where `content` would look as if it had lost that. */
  sentence?: TemplateFrame
  /** For the contents of the talk. */
  agenda?: TemplateFrame
  /** For a list of sources. */
  references?: TemplateFrame
  blank?: TemplateFrame
  end?: TemplateFrame
}

export interface TemplateFaces {
  latin?: string
  ea?: string
  /** For Japanese, for Korean, and for Arabic or Hebrew, where the template has others for these. */
  jpan?: string
  hang?: string
  cs?: string
}

export interface TemplateFrame {
  /** Path of the layout that a slide in this frame is bound to, and that layout's name. */
  part: string
  name: string
  role: 'cover' | 'content' | 'section' | 'quote' | 'end' | 'blank'
  title?: FrameBox
  body?: FrameBox
  /** Of charts, tables and boxes, where the body begins beside the title. */
  sides?: Pick<Box, 'x' | 'w'>
  /** Subtitle, footer, slide number, number of a section. */
  sub?: FrameBox
  /** Longer quotes don't fit into what is drawn around its title. */
  mostLetters?: number
  /** Who says a quote stands under it, in the title's place. */
  isShared?: boolean
  /** Over the place for a quote: names who says it, unless it has a title of its own. */
  heading?: FrameBox
  /** On a page of its own: all the room that the title and what stands below it have together. */
  room?: Box
  foot?: FrameBox
  num?: FrameBox
  /** For the day of the talk, where the template's slides show it. */
  date?: FrameBox
  mark?: FrameBox
  /** On a cover: small filled shapes with a short line on each, such as the speaker and the day. */
  labels?: FrameLabel[]
  /** On a cover that its people wrote by hand: all that they wrote there. */
  texts?: CoverText[]
  /** All that the layout has for words. */
  places?: TextPlace[]
  /** The fill and the outline of the layout's place for the title: they show only where there is a title. */
  plate?: SlideElement
  /** Background, then decorations. All carry `tpl`. */
  under: SlideElement[]
  /** Of a design: its layout is made for a cover, a chapter or a last page, whose titles are no usual ones. */
  isForTitle?: boolean
  /** Its titles stand on a band or a ribbon. */
  isBanded?: boolean
  /** It lacks a ground, and gets one in the template's main colour. */
  isBare?: boolean
  /** A long title in the colour of the old one would be lost on pale parts of the photograph there. */
  isForFewWords?: boolean
  /** The page's picture has a panel that begins right above the body: content begins on it, however much air is left above. */
  isOnPanel?: boolean
  /** How far up the body could begin, before its boxes lay on what the page shows beside the title. */
  freeFrom?: number
  /** Its own cover is all ornament, and has no room for words. */
  isInstead?: boolean
  /** It stands in for a page for sections, which the company lacks. */
  isForLack?: boolean
  /** It stands in for a cover that has room for few words. */
  isForMore?: boolean
  /** It is the layout for just this: the contents of the talk, or its sources. */
  isForList?: boolean
  /** Of a page that opens a section: the house lists the parts of its talk beside the title, and marks the present one. */
  isForParts?: boolean
  /** The template's colours, as far as they show there. */
  colors?: GroundColors
  /** The deck's theme in them. */
  theme?: DeckTheme
  /** The frame was taken from one of the template's own slides. */
  copy?: TemplateCopy
  /** For a slide without a title: the same without what is drawn around one. */
  untitled?: Pick<TemplateFrame, 'under' | 'copy'>
}

/** A text box on a cover. Its parts look unlike, or stand apart. */
export interface CoverText {
  box: FrameBox
  parts: CoverPart[]
}

/** `more` of what the title says, who speaks, of which house, and at what occasion and when. */
export type CoverFact = 'title' | 'more' | 'speaker' | 'house' | 'occasion'

export interface CoverPart {
  tells: CoverFact[]
  look: Pick<FrameBox, 'size' | 'color' | 'bold' | 'italic' | 'caps' | 'align' | 'face'>
  /** What lies free above it, and between its lines. */
  above: number
  between: number
  /** How many lines it has. */
  count: number
}

/** A filled shape that can be drawn at another size. Without an outline it is a box. */
export interface Plate {
  w: number
  h: number
  radius?: number
  stroke?: string
  strokeW?: number
  outline?: PathSegment[]
}

export interface FrameLabel {
  /** Where its words stand. */
  words: FrameBox
  box: Box
  plate: Plate
  fill?: string
}

/** Colours that show on one ground. */
export interface GroundColors {
  background: string
  text: string
  /** The main one first, in tones that words can have. */
  accents: string[]
  /** The same as the template has them, for bars and the like. */
  fills?: string[]
  /** The main one, if the template's own words have it, or only its figures. */
  asWritten?: string
  isForFigures?: boolean
  /** The template's own words have no colour: the accents are that of the text. */
  isPlain?: boolean
}

/** A plain tag behind a title, and how far to the right it may go for a long one. */
export interface TitleTag {
  box: Box
  fill: string
  most: number
}

/** A place for words, in points and inside its insets, with the look that they inherit there. */
export interface FrameBox extends Box {
  /** Degrees by which it is turned about its middle, clockwise. */
  turn?: number
  /** Chinese or Japanese words run from top to bottom in it. */
  downwards?: boolean
  size?: number
  color?: string
  /** Of the number of a section: how far it covers what is behind it, 0 to 1. */
  alpha?: number
  bold?: boolean
  italic?: boolean
  /** Of the title of a cover: who speaks and when follows in the same text. */
  hasSpeaker?: boolean
  /** Of the title of a cover: the one that its people gave it there. */
  typeface?: string
  /** From one line to the next: a share of the usual distance. */
  pitch?: number
  caps?: Capitals
  /** The colour right behind its words, as of a marker pen. */
  highlight?: string
  /** Its own fill and outline: they show only with its words. */
  plate?: SlideElement
  align?: Align
  anchor?: VerticalAlign
  face?: TemplateFaces
  /** Of a slide's title: how far a long one may go beyond its box, upwards and downwards. */
  spare?: { above: number; below: number }
  /** Of a title: what is drawn for it, where that may be longer. */
  tag?: TitleTag
  /** The template writes there itself, on every slide. */
  isFilled?: boolean
  /** None of the template's slides shows it there: what they draw may lie beneath. */
  isUnused?: boolean
  /** A program put it there, and not the designer: its start, too, may be on something. */
  isMadeUp?: boolean
  /** Between what is drawn at its sides: its designer has seen that it is clear. */
  isBetween?: boolean
  /** Of a footer: it stands where people typed it on their slides, and not in the layouts' place for it. */
  isTypedOnSlides?: boolean
  /** Of a footer: before its words stands the title of the talk. */
  isAfterTitle?: boolean
  /** Of a footer: it begins with the page number, in a look of its own, and this gap, or ends with them. */
  counted?: { gap: string; isLast?: boolean; bold?: boolean; color?: string }
  /**
   * Of a page number: what the template writes before and after it, such as dashes or a 0 before a single digit. Of a
   * footer: the same, where it ends with the number.
   */
  around?: [before: string, after: string]
  /**
   * Of a footer: what stands there in the template's name, whatever the talk. Empty: nothing does. Of a date: what the
   * template has there. Of the number of a section: how the template counts.
   */
  words?: string
}
