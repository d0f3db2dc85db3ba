import type { Align } from './deck'
import type { DrawnNumbers } from './drawn-numbers'
import type {
  Box,
  BulletMark,
  Capitals,
  ImageElement,
  OwnLook,
  RectElement,
  Shadow,
  Size,
  SlideElement,
  TemplateCopy,
  TextElement,
  TextPlace,
} from './elements'
import type { PathSegment } from './paths'
import type { Stretch } from './redrawn-numbers'
import type { FrameBox, StressedWords, TemplateFaces, TemplateFrame } from './template-frames'

/** The template's designs that a deck chooses by their names. */
export interface DeckDesigns {
  filled: ReadonlyMap<string, DesignFrame>
  /** The names of those on which the company shows what somebody said, and one sentence alone. */
  forWords?: { quote?: string; statement?: string }
  /** What the company writes beside the title of its cover: its name. */
  houseNames?: string[]
  /** Beneath slides that don't choose, where most of the others have another look than the template's usual one. */
  usual?: TemplateFrame
}

/** One of these designs as it is drawn, with the looks of its places. */
export interface DesignFrame {
  /** What lies beneath, and the deck's theme there. */
  frame: TemplateFrame
  /** The same on other grounds: slides in this design take turns. */
  inTurn?: DesignFrame[]
  /** Where a title goes on a slide that has no place for one. */
  titleAbove?: FrameBox
  /** In the order of the design's own. */
  places: PlaceLook[]
  footer?: PlaceLook
  /** Of a design that is drawn on a slide: that slide with these words and pictures in its places. */
  filled?(
    words: (TextElement | undefined)[],
    pictures: (ImageElement | undefined)[],
    /** Beneath the words, on all else. */
    shade?: RectElement,
    /** For the boxes that are drawn around its places. */
    fits?: (FieldFit | undefined)[],
  ): FilledSlide
  /** All that is drawn on that slide beneath the words, the boxes of its places among it. */
  behind?: SlideElement[]
  /** Where that showed a picture which the new deck leaves out, as large as a column. */
  hole?: Box
  /** With what stands around the number there. */
  number?: PlaceLook
  date?: PlaceLook
  /** Where its footer stands there, as beside a picture that lies in the usual place. */
  footerAt?: Box
  /** Its shapes are still as long, or as large, as other numbers said. */
  showsOldNumbers?: boolean
  /** Its parts had icons, and have neither new ones nor numbers. */
  lacksIcons?: boolean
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
  /** It names the slide's subject right over the title. */
  isOverTitle?: boolean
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
  /** Heads and what stands under them look otherwise, and which of the lines written there are what. */
  headed?: Record<'head' | 'text', LevelLook> & {
    rolesOf(lines: string[]): ('first' | 'head' | 'text')[]
    /** The slides have them so in a layout's place, which says nothing of it. */
    isOfLayout?: boolean
  }
  /** The same, where only some slides have it there: for lines that are given with others under them. */
  headsOfSome?: PlaceLook['headed']
  /** The old lines differ one by one: the look of each, and which of these new ones have. */
  each?: { looks: LevelLook[]; likeOld(lines: string[]): number[] | undefined }
  /** People stand there, with how to reach them: the look of each old line, and which of these new ones have. */
  people?: {
    looks: LevelLook[]
    areApart: boolean
    likeOld(lines: string[]): number[] | undefined
    /** The slides have them so in a layout's place, which says nothing of it. */
    isOfLayout?: boolean
  }
  /** How high it may be for more words than the old ones: nothing lies below. */
  roomBelow?: number
  /** Of the title of a cover or a last page: how much higher it may begin for more words. */
  roomAbove?: number
  /** And the same with shorter lines, which end clear of what is drawn beside them: with some air, and just so. */
  narrower?: PlaceLook[]
  /** By how much it is wider than its people drew it, like others. */
  wider?: number
  /** Of the title of a cover: after a free line, who speaks stands there, too. */
  hasSpeaker?: boolean
  /** A field is drawn around it alone, and its words stand in the middle of that. */
  isInField?: boolean
  /** What is drawn around it alone, which people made as large as their old words needed. */
  field?: WordsField
  /** Its lines begin with a bold word and a colon. */
  hasLeads?: boolean
  /** What follows a gap or a sign in its lines has a look of its own, as a count behind a name. */
  twoLooks?: { joint: '\t' | '  ' | '|' | '·' | '–'; looks: [LevelLook, LevelLook] }
  /** They end in bold after a tab, as with a date. */
  hasBoldEnds?: boolean
  /** Of each line that stands on the old slide: its level, and how far it is below the one above. */
  distances?: { level: 0 | 1; above: number }[]
  /** People leave wide gaps within its lines, as between a number and an address. */
  hasGaps?: boolean
  /** Its lines are breaks of a paragraph. */
  hasOneParagraph?: boolean
  /** The first of several paragraphs is a heading: bold, as no other is, and perhaps in a colour of its own. */
  lead?: Partial<Pick<LevelLook, 'color' | 'size' | 'face' | 'bold' | 'italic'>> & {
    /** It is larger than all others, as a figure is over its words: how many letters it has at most. */
    letters?: number
    /** How those under it look, one by one. */
    below?: LevelLook[]
    /** What is free under it. */
    gap?: number
    /** It has none of the marks that the others have. */
    isUnmarked?: boolean
  }
  /** All lines but the first are on the next level. */
  isFirstOverRest?: boolean
  /** Some of them are. */
  hasLinesBelow?: boolean
  /** The slides have all lines of their lists on the next level, which has the marks. */
  startsLower?: boolean
  /** The slides have short lines on its first level that are no headings, so that those of a list stand there as well. */
  hasPlainLines?: boolean
  /** Of short lines with points below them, and of these points: as the house writes them there. */
  overPoints?: {
    head: Pick<LevelLook, 'size' | 'before' | 'after' | 'color' | 'bold'>
    point: Pick<LevelLook, 'size' | 'before' | 'after'>
  }
  /** As its people write the words of a line that count. */
  stressed?: StressedWords
  /** How one of several such places in a row looks that is picked out: words there that are all bold have this look. */
  picked?: Pick<OwnLook, 'color' | 'bold' | 'fill'>
  /** The colour of the only bold line there. */
  stressedLine?: string
  /** With these words, such as a company's name, the old line began in another look than it had further on. */
  start?: Pick<LevelLook, 'color' | 'bold'> & { text: string }
  /** Its own fill and outline, which show with what stands there. */
  plate?: SlideElement
  /** Of a place for a picture: what its outline leaves of one, from the corner of `outer`. */
  clip?: PathSegment[]
  /** And the line around it, which one has as well. */
  rim?: SlideElement
  /** What the house shows in this place for a picture, along a side of its pages: it stays where a slide has no other. */
  housePicture?: ImageElement
  /** On that, what its people drew for words, which new ones there need as well. */
  panels?: SlideElement[]
  /** On a disc that the layout draws: what people write there by hand, each as they have it. */
  marks?: { text: string; els: SlideElement[] }[]
  /** The layout itself shows a picture there. */
  isShown?: boolean
  /** How much narrower than its box new words should be: it is filled up to its edges. */
  air?: number
  /** Of a figure: how large its unit is beside it, as a share of its size. */
  unit?: number
  /** The colour right behind its words, as of a marker pen. */
  highlight?: string
  /** How much of their colour its old words had: the rest was what lies beneath. */
  alpha?: number
  /** On a busy photograph: the paler colour in which that shows beneath its words. */
  fade?: string
  /** What the layout itself has there. */
  sample: string
  /** Of a footer: the old cover named its talk there as well. */
  namesTalk?: boolean
  /** In `levels`, too: the words on the template's slides have it, and not their places. */
  own?: OwnLook
}

export interface WordsField {
  box: Box
  /** It is the box of the words themselves. */
  isOwn?: boolean
  /** It is longer than high, and nothing is beside it. */
  isAlone: boolean
  /** It lies under the beginning of the words' own box and ends where the old words did. */
  isStrip?: boolean
  /** It is a drawing's key, with several words in a row, each beside the colour that it explains. */
  isKey?: boolean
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
  /** Where a layout only gave points another size: that of those under them, smaller by as much as on other pages. */
  inStep?: number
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
  /** Where they go on after a tab, or end. */
  tabAt?: number
  endsAtTab?: boolean
  /** From one line to the next: a share of the letters' own height, or points. */
  pitch: number | { points: number }
  before: number
  after: number
  mark?: LevelMark
  /** The place has no look for such points: they have that of this level, further in. */
  like?: 0 | 1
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
  /** Or what the company makes, one at each part: by what their pictures are called. */
  things?: string[]
  /** Or lines lead from them into one picture, whose details they name: what that is called. */
  labelsOf?: string
  /** Or a star, a drawing of what it says, or a line to sign on. */
  onlyFor?: 'awards' | 'drawings' | 'signing'
  /** Each begins with much larger letters than the rest has. */
  hasFigures?: boolean
  /** Arrows lead from each to the next. */
  isChain?: boolean
  /** A line joins them, which shows an order. */
  isJoined?: boolean
  /** Several lines do, up and down or round corners, so that each has to keep its place. */
  isLinked?: boolean
  /** Something else is drawn at each, of which its words speak, or an arrow leads from its heading to its text. */
  saysMore?: boolean
  /** They stand above and below a line in turn, or each has a place on a map. */
  isFixed?: boolean
  /** The marks that are drawn at them count them, as I, II and III do. */
  isCounted?: boolean
  /** They stand in several rows, which fewer would leave uneven. */
  isGrid?: boolean
  /**
   * This one of them, from 0, stands out in colours of its own. `rows`: what has them, by the order of its shapes, each with
   * those that stand in its place at all parts.
   */
  picked?: { part: number; rows: number[][] }
  /** And which one does on a slide that stresses another, or none. */
  stressed?: number | 'none'
  /** One of its two headings is green and one red: what stood there. */
  judged?: { good: string; bad: string; isGoodFirst: boolean }
  /** How many of its parts a slide has, where it has fewer, and in which place each of all stood, if these aren't the first. */
  shown?: number
  order?: number[]
  /** A slide has nothing in these places, one in each part, so that the text below moves up. */
  unused?: number[]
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
  /** Few of the slides that came with it have its look. */
  isRare?: boolean
  /** Large pictures that stay on a new slide, with their paths: what their people say that they show. */
  shows?: { said: string; picture: string }[]
  /** Words that stay: who writes them once more means these. */
  says?: string[]
  /** Those of its shapes that no new slide has. */
  gone?: number[]
  /** Those of them that are icons, which told of old words. */
  oldIcons?: number[]
  /** They are drawn in lines, and not filled. */
  hasLineIcons?: boolean
  /** And what a slide has in their place at each of its parts, as outlines on a ground of 256 × 256. */
  newIcons?: PathSegment[][]
  /** How those of the old ones were drawn that are pictures, by their paths. */
  iconInks?: Record<string, PictureInk>
  /** These stood in a row over figures, where no numbers take their place: without new ones, it stays blank. */
  hasBlankRow?: boolean
  /** In the order in which they are read: the title first, if there is one. */
  places: DesignPlace[]
  /** What people put by hand below the words of a layout, and where: "x 40–920, y 330–470". */
  below?: { at: string; arePictures: boolean }
  /** Its people gave the slide no title, and there is room for one over all that it shows. */
  hasRoomForTitle?: boolean
  /** Of such a slide: what is drawn there as long, or as large, as its numbers said. */
  drawn?: DrawnNumbers
  /** And what becomes of that for new ones, by the order of the shapes. `old`: nothing, though these say something else. */
  stretches?: ReadonlyMap<number, Stretch> | 'old'
  /** Of such a slide: which of its shapes holds its number, and whether that has a 0 before a single digit. */
  number?: { order: number; isPadded: boolean }
}

/** Of a small picture that shows one thing. */
export interface PictureInk {
  color: string
  /** What it covers of the picture's width and height. */
  share: Size
  /** How wide its strokes are, as a share of its longer side. */
  stroke: number
}

/** Its arrows lead on from each row to the next. */
export const isWinding = ({ isGrid, isChain }: NamedDesign) => !!isGrid && !!isChain

/** The cards under its parts are the layout's, and stay where they are. */
export const standsOnLayout = ({ isForm, parts = [], places }: NamedDesign) =>
  !!isForm && parts.length > 0 && places.every(({ order, isOfLayout }) => isOfLayout || !parts.flat().includes(order))

/** No part can take the place of another: each has a picture of what its words name, is counted, or leads to the next. */
export const isInOrder = (design: NamedDesign) =>
  !!design.things ||
  !!design.signs ||
  !!design.isFixed ||
  !!design.isCounted ||
  !!design.isLinked ||
  isWinding(design) ||
  design.places.some(({ person }) => person)

export interface DesignPlace {
  kind: DesignPlaceKind
  /**
   * Which of the layout's placeholders it is, from 0: some programs give them all the same number. None is one of free room,
   * or of a photograph that the layout itself shows, or of an icon on what that draws.
   */
  order: number
  /** Of these, and of a place that has more than its layout says. In EMU. */
  box?: Box
  /** Of free room beside the layout's texts, where people put a picture, a chart or a drawing by hand: "x 36–480, y 20–500". */
  beside?: string
  /** Its old chart went round: our own ones don't. */
  roundChart?: 'ring' | 'pie'
  /** What its designer wrote there: what it is for. */
  prompt?: string
  /** About how many letters fit, in the size that they have there. */
  letters: number
  /** Two lines would be small there. */
  isLine?: boolean
  /** Its old points end with a line that is none. */
  endsApart?: true
  /** A figure or a heading stands there over small words: about how many letters it has in a line. */
  firstLine?: number
  /** Of a title that runs downwards: how many letters and columns it has at most. */
  upright?: { letters: number; columns: number }
  /** Of a place for a picture: how large it is, in points of our page. */
  extent?: Size
  /** Of one for content: as large may a page in HTML or a drawing be. */
  area?: Size
  /** What stands there is cut to a circle. */
  isRound?: boolean
  /** For an icon, on a disc or a little box that the layout draws. */
  isIcon?: boolean
  /** What people write there by hand, on a disc that the layout draws: H, M or L. */
  marks?: string[]
  /** It counts the parts of its slide: 1, 2, 3. */
  isCount?: boolean
  /** Of a finished slide: its layout has this place, too, which any page there may leave empty. */
  isOfLayout?: boolean
  /** A line or two below all parts of its slide. */
  isUnderParts?: boolean
  /** It has a box of its own there, as what the slide comes to, and no small words have. */
  isForMessage?: boolean
  /** What the talk is about, typed by hand at the foot of a slide with several parts. */
  isFoot?: boolean
  /** Of a figure: it is no larger than the words beside it. */
  isPlain?: boolean
  /** A picture that is hardly more than a stamp, or letters that few can read. */
  isSmall?: boolean
  /** The size of such letters, in points of our page. */
  points?: number
  /** Where nothing stands there, there is a hole in the page. */
  isNeeded?: boolean
  /** The path of the picture that the house has there as part of its page: it stays where a slide has no other. */
  housePicture?: string
  /** Whom a portrait shows, and which place names them: it stays while that still does. */
  person?: { name: string; order: number }
}

/** What it shows on the template's slide stays on a new one that has nothing else for it. */
export const keepsOwnPicture = ({ housePicture, person }: DesignPlace) => !!housePicture || !!person

/**
 * `figure`: for a number or a few very large letters. `content`: for points, a chart, a table or a picture. `room`: no
 * placeholder, but free room for anything.
 */
export type DesignPlaceKind = 'title' | 'text' | 'figure' | 'content' | 'picture' | 'chart' | 'table' | 'room'
