import type { Align, VerticalAlign } from './deck'
import type {
  Box,
  Capitals,
  ImageElement,
  OwnLook,
  RectElement,
  Shadow,
  SlideElement,
  TemplateCopy,
  TextElement,
  TextPlace,
} from './elements'
import type {
  Backings,
  BlockArrow,
  BoxFinish,
  BulletMark,
  ChartColors,
  DeckTheme,
  FigureLook,
  HeadLook,
  NumberPlate,
  PanelLook,
  Plate,
  QuoteLook,
  QuoteWords,
  SideFrames,
  SideHeads,
  StepLook,
  StrongCards,
  SubheadLook,
  TableLook,
  TitleBox,
} from './themes'

/** What the slides window needs of a PowerPoint file that a deck is to be made in. */
export interface TemplateParts extends TemplateDesign {
  /** Of a slide, in EMU. */
  size: { cx: number; cy: number }
  /** The template's further masters, as far as `slides` use them. */
  others: TemplateDesign[]
  slides: TemplateSlide[]
  /** Masters that no slide uses: their layouts, too, can be chosen by name. */
  spare?: TemplateDesign[]
  /** What can be chosen by name. */
  designs?: NamedDesign[]
  /** Where most of its slides have a line of their own under the title, in EMU. */
  line?: Box
  /** Beside a chart, its people write one large figure and a few words on it. */
  hasFiguresByCharts?: boolean
  /** XML of the styles that its tables refer to. */
  tableStyles?: string
  /** Data URLs of its pictures, by their paths. */
  media: Record<string, string>
}

/** One of the first of its own. */
export interface TemplateSlide extends TemplatePart {
  /** The path of its layout. */
  layout: string
  /** The XML of how its diagrams are drawn, and of its charts. */
  diagrams?: string[]
  charts?: string[]
  bars?: DrawnBar[][]
  /** The paths of pictures on it that are drawings, without a ground of their own. */
  drawings?: string[]
  /** Those of pictures with nothing but soft colours. */
  grounds?: string[]
}

/**
 * The smallest page of the template's proportions that has room for the layouts: a narrow one is higher, a flat one
 * wider. The smaller it is, the larger are the words on the real page, so a high one may be narrower than others.
 */
export function pageLike({ cx, cy }: TemplateParts['size']): Box {
  const scale = Math.max(540 / cx, 540 / cy, Math.min(640 / cx, 960 / cy))
  return { x: 0, y: 0, w: Math.round(cx * scale), h: Math.round(cy * scale) }
}

/** A master with what belongs to it. */
export interface TemplateDesign {
  /** XML; empty when the master names none. */
  theme: string
  master: TemplatePart
  layouts: TemplatePart[]
}

/** The template's designs that a deck chooses by their names. */
export interface DeckDesigns {
  filled: ReadonlyMap<string, DesignFrame>
  /** The name of the one on which the company shows what somebody said. */
  quote?: string
  /** Beneath slides that don't choose, where most of the others have another look than the template's usual one. */
  usual?: TemplateFrame
}

/** One of these designs as it is drawn, with the looks of its places. */
export interface DesignFrame {
  /** What lies beneath, and the deck's theme there. */
  frame: TemplateFrame
  /** Where a title goes on a slide that has no place for one. */
  titleAbove?: FrameBox
  /** In the order of the design's own. */
  places: PlaceLook[]
  /** Its master's: a light look has other boxes than a dark one. */
  panels?: PanelLook
  footer?: PlaceLook
  /** Of a design that is drawn on a slide: that slide with these words and pictures in its places. */
  filled?(
    words: (TextElement | undefined)[],
    /** `covered`: something else is drawn where the old one was. */
    pictures: (ImageElement | 'covered' | undefined)[],
    /** Beneath the words, on all else. */
    shade?: RectElement,
    /** For the boxes that are drawn around its places. */
    fits?: (FieldFit | undefined)[],
  ): FilledSlide
  /** All that is drawn on that slide beneath the words, the boxes of its places among it. */
  behind?: SlideElement[]
  /** With what stands around the number there. */
  number?: PlaceLook
  date?: PlaceLook
  /** What the usual page has at its foot, and the slide that this is drawn on lacks. */
  usualFeet?: Pick<TemplateFrame, 'foot' | 'num' | 'date'>
}

/** What belongs to places without words is gone. */
export interface FilledSlide {
  /** All but the words. */
  under: SlideElement[]
  /** Those that lie in it, under what lay over the old ones. */
  pictures: ImageElement[]
  copy: TemplateCopy
}

/** A layout's place with all that words inherit there. */
export interface PlaceLook {
  kind: DesignPlaceKind | 'footer' | 'number' | 'date'
  /** The shape's name. */
  name: string
  mark: Pick<TextPlace, 'type' | 'idx'>
  /** Others have the same mark, so that a slide has to say where it stands. */
  isShared?: boolean
  /** It is none of the layout's: words stand there in a text box of their own. */
  isLoose?: boolean
  /** For words, inside its insets, and for all else. */
  box: FrameBox
  outer: Box
  /** Of points, sub-points and what is below them. */
  levels: LevelLook[]
  /** Of the lines after the first, which is a large figure or a title. */
  next?: LevelLook
  /** Which of the lines written there these are. */
  isNext?(i: number, lines: string[]): boolean
  /** Of those below the first of these: under a name, what that person does. */
  last?: LevelLook
  /** It is one line high, and has this height for two: nothing lies below. */
  secondLine?: number
  /** By how much it is wider than its people drew it, like others. */
  wider?: number
  /** Of the title of a cover: after a free line, who speaks stands there, too. */
  hasSpeaker?: boolean
  /** A field is drawn around it alone, and its words stand in the middle of that. */
  isInField?: boolean
  /** What is drawn around it alone, which people made as large as their old words needed. */
  field?: WordsField
  /** Its lines are breaks of one paragraph. */
  hasOneParagraph?: boolean
  /** On the template's slides, the first of several paragraphs there is bold, and the others aren't. */
  isFirstBold?: boolean
  /** Its own fill and outline, which show with what stands there. */
  plate?: SlideElement
  /** How much narrower than its box new words should be: it is filled up to its edges. */
  air?: number
  /** The colour right behind its words, as of a marker pen. */
  highlight?: string
  /** How much of their colour its old words had: the rest was what lies beneath. */
  alpha?: number
  /** On a busy photograph: the paler colour in which that shows beneath its words. */
  fade?: string
  /** What the layout itself has there. */
  sample: string
  /** In `levels`, too: the words on the template's slides have it, and not their places. */
  own?: OwnLook
}

export interface WordsField {
  box: Box
  /** It is longer than high, and nothing is beside it. */
  isAlone: boolean
  /** It lies under the beginning of the words' own box and ends where the old words did. */
  isStrip?: boolean
}

/** How such a box changes for new words, in points of our page. */
export interface FieldFit {
  across: number
  wider: number
  taller: number
  down: number
  /** How far the words themselves are moved. */
  wordsAcross: number
  up: number
}

/** Lengths are in points of our page. */
export interface LevelLook {
  size: number
  color?: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  caps?: Capitals
  /** Extra space between letters. */
  letter?: number
  casts?: Shadow
  face: TemplateFaces
  align?: Align
  /** The place is for Arabic, Hebrew and the like: how words stand there that run the other way. */
  turnedAlign?: Align
  /** Where words begin, and their first line with its mark, from the box's edge. */
  indent: number
  markAt: number
  /** From one line to the next: a share of the letters' own height, or points. */
  pitch: number | { points: number }
  before: number
  after: number
  mark?: LevelMark
}

export interface LevelMark {
  text: string
  scale: number
  typeface?: string
  color?: string
  picture?: BulletMark['picture']
  /** The words are numbered in this way, as PowerPoint names it. */
  counting?: string
}

/** A layout whose places the model fills itself, as people do in PowerPoint. */
export interface NamedDesign {
  /** No two have the same. */
  name: string
  /** The layout's path. */
  part: string
  /** That of the slide on which it is drawn. The places are then counted among all its shapes. */
  slide?: string
  /** Its people set their cover or their last page on it, over a plainer layout. */
  end?: 'cover' | 'last'
  /** On this slide are several parts alike: the places of each, by their order. */
  parts?: number[][]
  /** The little picture at each of them, which stays unless a slide has another there: their places are the last ones. */
  signs?: number[]
  /** Each begins with much larger letters than the rest has. */
  hasFigures?: boolean
  /** Arrows lead from each to the next. */
  isChain?: boolean
  /** They stand in several rows, which fewer would leave uneven. */
  isGrid?: boolean
  /** How many of its parts a slide has, where it has fewer. */
  shown?: number
  /** A slide has nothing in the line under them, so that they stand a little lower. */
  isWithoutLine?: boolean
  /** Its people have drawn such parts over a usable layout. */
  isForm?: boolean
  /** It shows only what somebody said, and who that was: these are its places. */
  isForQuotes?: boolean
  /** The same beside a picture, which the model has to bring: it is told of this one. */
  isForVoices?: boolean
  /** It stands for a layout that nobody is told of. */
  isUntold?: boolean
  /** Those of its shapes that no new slide has. */
  gone?: number[]
  /** In the order in which they are read: the title first, if there is one. */
  places: DesignPlace[]
  /** The one large place under its title, in EMU. */
  content?: Box
  /** Its people gave the slide no title, and there is room for one over all that it shows. */
  hasRoomForTitle?: boolean
  /** Of such a slide: which of its shapes holds its number, and whether that has a 0 before a single digit. */
  number?: { order: number; isPadded: boolean }
}

export interface DesignPlace {
  kind: DesignPlaceKind
  /** Which of the layout's placeholders it is, from 0: some programs give them all the same number. */
  order: number
  /** Of free room, and of a place that has more than its layout says. In EMU. */
  box?: Box
  /** What its designer wrote there: what it is for. */
  prompt?: string
  /** About how many letters fit, in the size that they have there. */
  letters: number
  /** Two lines would be small there. */
  isLine?: boolean
  /** Of a title that runs downwards: how many letters and columns it has at most. */
  upright?: { letters: number; columns: number }
  /** Of a place for a picture: its width by its height. */
  ratio?: number
  /** It counts the parts of its slide: 1, 2, 3. */
  isCount?: boolean
  /** Of a finished slide: its layout has this place, too, which any page there may leave empty. */
  isOfLayout?: boolean
  /** A line or two below all parts of its slide. */
  isUnderParts?: boolean
  /** What the talk is about, typed by hand at the foot of a slide with several parts. */
  isFoot?: boolean
  /** A picture that is hardly more than a stamp, or letters that few can read. */
  isSmall?: boolean
  /** The size of such letters, in points of our page. */
  points?: number
  /** Where nothing stands there, there is a hole in the page. */
  isNeeded?: boolean
}

/**
 * `figure`: for a number or a few very large letters. `content`: for points, a chart, a table or a picture. `room`: no
 * placeholder, but free room for anything.
 */
export type DesignPlaceKind = 'title' | 'text' | 'figure' | 'content' | 'picture' | 'chart' | 'table' | 'room'

/** Of a chart that was embedded as a picture. */
export interface DrawnBar {
  fill: string
  stroke?: string
}

export interface TemplatePart {
  /** Its path in the package, without a leading slash. */
  part: string
  xml: string
  /** Paths of the parts it refers to, by relationship id. */
  rels: Record<string, string>
}

/** What people do on each of the template's slides, because its layouts don't. */
export type TitleStyle = Pick<LevelLook, 'bold' | 'italic' | 'align' | 'color'>

export interface SlideHabits {
  /** By the paths of layouts. */
  grounds: Record<string, TemplateGround>
  /** For titles and for all else: the typefaces of the layouts, and those that the slides have in their place. */
  faces: Record<'head' | 'body', { usual: TemplateFaces; written: TemplateFaces }>
  /** What nearly all titles of content are, and their layout's is not. */
  titles?: TitleStyle
  /** The colours of titles and of all else, where the layouts have others. */
  inks: { title?: string; text?: string }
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

export type TitleCounting = 'plain' | 'padded' | 'wide' | 'chinese' | 'roman' | 'letters'

/** Drawings of the template's old slides, as new ones can have them, too. */
export interface OwnShapes {
  els: SlideElement[]
  /** It names pictures by "tpl:" and their paths. */
  xml: string
  /** The path of an old slide that has them. */
  slide: string
}

/** It stands a little further on with each slide, or is a little wider. */
export interface MovingMark {
  /** Where the old slides have it, by their paths. */
  slides: ReadonlyMap<string, Box>
  /** The layouts on which most slides have it. */
  layouts: ReadonlySet<string>
  /**
   * As the slide of this number has it, from 1, among so many. None before the first that has one in the old deck.
   * `beneath`: the old slide that lies under it.
   */
  on(number: number, count: number, beneath?: string): OwnShapes | undefined
}

/** How the titles of content are numbered. */
export interface TitleCount {
  counting: TitleCounting
  /** What stands around the number, such as "Part " and ". ". */
  before: string
  after: string
  /** All slides of a part have the same number. */
  isByPart: boolean
  /** It stands beside the title, in a box of its own. */
  mark?: PlaceLook
  /** What is drawn there for it. */
  shapes?: OwnShapes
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
  quotes?: HouseMarks
  count?: TitleCount
  /** What moves on from slide to slide. */
  moving?: MovingMark
  fonts: { head: TemplateFaces; body: TemplateFaces }
  /** As the model was told. */
  colors?: DeckTheme['told']
  /** Of points and of sub-points. */
  marks?: (BulletMark | undefined)[]
  /** Of its tables. */
  table?: TableLook
  chart?: ChartColors
  backings?: Backings
  /** Behind cards and remarks on a light page. */
  panel?: string
  /** None of its boxes has round corners. */
  isSquare?: boolean
  /** Its slides have no word in a regular weight. */
  isAllBold?: boolean
  /** Its people set a few words in the middle, as they do titles. */
  isCentred?: boolean
  /** What stands under a heading are its sub-points, and the heading is a point itself. */
  hasHeadedPoints?: boolean
  /** How its people mark a few words among others. */
  stress?: StressLook
  /** Its many slides have neither a footer nor a page number. */
  isFootless?: boolean
  /** Boxes for figures, parts and remarks. */
  panels?: PanelLook
  strong?: StrongCards
  finish?: BoxFinish
  figures?: FigureLook
  titleBox?: TitleBox
  sideFrames?: SideFrames
  /** What leads from one thing to the next. */
  arrow?: BlockArrow
  /** The headings over its columns. */
  subhead?: SubheadLook
  sideHeads?: SideHeads
  /** In these, one heading after another is written. */
  inksInTurn?: string[]
  /** What steps stand in. */
  steps?: StepLook
  /** And quotes, where no layout is for them. */
  bubble?: QuoteLook
  /** Its people set a title over what somebody said, as over all else. */
  hasTitledQuotes?: boolean
  quoteWords?: QuoteWords
  /** Its layouts have the headings of columns in bars. */
  bars?: HeadLook
  /** Layouts for comparisons that no slide uses, where the slides have such columns in boxes under those bars. */
  idleComparisons?: string[]
  /** Behind the numbers of points and parts. */
  plate?: NumberPlate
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
  /** For the contents of the talk. */
  agenda?: TemplateFrame
  /** For a list of sources. */
  references?: TemplateFrame
  blank?: TemplateFrame
  end?: TemplateFrame
  /** For pages that the model fills with a colour itself. */
  hued?: HuedPage[]
}

export interface StressLook {
  color: string
  /** They mark no words in it. */
  isForFigures: boolean
  /** Hardly any slide has more than one such line or table: not all figures and headings may have it. */
  isForOne: boolean
}

/** One of the template's slides or layouts on a colour of its own. */
export interface HuedPage {
  color: string
  /** Where its logo and the like are. */
  atEdge: Box[]
  /** It has all of these or isn't used. */
  isWhole?: true
  /** That page with as many of these. */
  frame(kept: Box[]): TemplateFrame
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
  /** The same with all that points inherit there; none where the template's own slides say otherwise. */
  points?: PlaceLook
  /** What words inherit in its other places, where these stand as the layout has them. */
  looks?: FrameLooks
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
  /** It lacks a ground, and gets one in the template's main colour. */
  isBare?: boolean
  /** A long title in the colour of the old one would be lost on pale parts of the photograph there. */
  isForFewWords?: boolean
  /** The page's picture has a panel that begins right above the body: content begins on it, however much air is left above. */
  isOnPanel?: boolean
  /** Its own cover is all ornament, and has no room for words. */
  isInstead?: boolean
  /** It stands in for a cover that has room for few words. */
  isForMore?: boolean
  /** It is the layout for just this: the contents of the talk, or its sources. */
  isForList?: boolean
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

export interface FrameLooks {
  title?: PlaceLook
  /** For one line right under the title. */
  subtitle?: PlaceLook
  footer?: PlaceLook
  number?: PlaceLook
  date?: PlaceLook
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

/** A place for words, in points and inside its insets, with the look that they inherit there. */
export interface FrameBox extends Box {
  /** Degrees by which it is turned about its middle, clockwise. */
  turn?: number
  /** Chinese or Japanese words run from top to bottom in it. */
  downwards?: boolean
  size?: number
  color?: string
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
  /** The template writes there itself, on every slide. */
  isFilled?: boolean
  /** None of the template's slides shows it there: what they draw may lie beneath. */
  isUnused?: boolean
  /** A program put it there, and not the designer: its start, too, may be on something. */
  isMadeUp?: boolean
  /** Between what is drawn at its sides: its designer has seen that it is clear. */
  isBetween?: boolean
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
   * template has there.
   */
  words?: string
}
