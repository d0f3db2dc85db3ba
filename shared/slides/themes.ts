import { colorDistance, contrast, hueDistance, isHexColor, luminance, mixColor } from './colors'
import {
  type Align,
  type ColorRole,
  type DeckStyle,
  type ThemeName,
  type TitleLook,
  themeNames,
  titleLooks,
} from './deck'
import type { Box, Gradient, Shadow } from './elements'
import { type FontTriple, monoFont, resolveFont, sansFont, serifFont } from './fonts'
import type { PathSegment } from './paths'

/** Colours are "#RRGGBB" in upper case. */
export interface DeckTheme {
  name: ThemeName
  /** What its words and charts stand on. */
  bg: string
  /** What the page is filled with where nothing is drawn, if that isn't `bg`. */
  paper?: string
  text: string
  /** Quieter words: captions, the footer, numbers of lists. */
  muted: string
  accent: string
  accent2: string
  /** Fills panels and highlighted rows. */
  surface: string
  /** Hairlines and rules. */
  line: string
  /** Words on the accent colour. */
  onAccent: string
  head: FontTriple
  body: FontTriple
  mono: Omit<FontTriple, 'ea'>
  /** Six, for the series of a chart. */
  series: string[]
  /** Titles stand in a band of the accent colour. */
  band?: boolean
  /** `look` and all after it come only with a style. */
  look?: TitleLook
  titleColor?: string
  titleAlign?: 'c'
  /** Address of a picture under every slide. */
  backdrop?: string
  /** A template's titles have a typeface of their own, and are never bold in it. */
  isHeadLight?: boolean
  /** A template's own slides have no word in a regular weight. */
  isAllBold?: boolean
  /** A few words stand in the middle on its own slides, as titles do. */
  isCentred?: boolean
  /** What stands under a heading are its sub-points, and the heading is a point itself. */
  hasHeadedPoints?: boolean
  /** A template's own bullets, of points and of sub-points. */
  marks?: (BulletMark | undefined)[]
  /** In a template, the bullets of points stand right at the edge, and their words at least this share of their size after it. */
  bulletRoom?: number
  /** A bar that counts has it, as what a template's people mark by hand: where they mark much, it's the accent. */
  stress?: string
  /** Its slides have neither a footer nor a page number. */
  isFootless?: boolean
  /** The two that a model knows a template by. */
  told?: { accent?: string; accent2?: string }
  /** A template's own accent, where words need another tone of it: shapes have it as it is. */
  accentOfShapes?: string
  /** That of a template with colours only for data: its words and all other shapes have none. */
  accentOfData?: string
  /** The accent, where a template's own words have it: new ones do, too, even if it is a little pale. */
  accentOfWords?: string
  /** The template has no round corners. */
  isSquare?: boolean
  /** The template's own slides write no words in the accent. */
  isAccentForFigures?: boolean
  /** What a template's own slides have behind the numbers of points and parts. */
  plate?: NumberPlate
  /** A template's own boxes for figures and parts. */
  panel?: PanelLook
  finish?: BoxFinish
  figures?: FigureLook
  titleBox?: TitleBox
  sideFrames?: SideFrames
  sideBoxes?: SideBoxes
  /** Two sides stand on the page itself, whatever has boxes there. */
  hasBareSides?: boolean
  /** So do key figures. */
  hasBareFigures?: boolean
  arrow?: BlockArrow
  closing?: ClosingBox
  /** A template without any boxes: figures, parts and remarks stand on the page itself. */
  isOpen?: boolean
  /** The headings that a template has over its columns. */
  subhead?: SubheadLook
  sideHeads?: SideHeads
  /** The colours of what stands side by side on the page itself, one after another. */
  inksInTurn?: string[]
  /** How a template's own slides draw steps. */
  steps?: StepLook
  stops?: StopLook
  /** And what somebody said. */
  quote?: QuoteLook
  strong?: StrongCards
  /** The words of it, where the template writes them on the page itself. */
  quoteWords?: QuoteWords
  /** A template's headings of columns and boxes are bars in this colour, with words in this one. */
  bar?: { fill: string; ink: string; gap?: number; inTurns?: string[]; outlines?: HeadLook['outlines'] }
  /** What the tables of a template look like, also where nothing tells. */
  table?: TableLook
  /** Those of a template's charts. */
  chart?: ChartColors
  backings?: Backings
  /** The rules of its tables, where these have no coloured header. */
  rule?: string
}

/**
 * The colours by the names that a model has for them. Those of a template are the two that it was told, unless the deck has
 * another main one: the second is then the one that it was told first. Where the template's people mark what counts, it's that.
 */
export function colorsByName(theme: DeckTheme): Record<ColorRole, string> {
  const { bg, told = {}, stress, accentOfData, accentOfShapes } = theme
  const accent = accentOfData ?? (stress === theme.accent ? accentOfShapes : undefined) ?? theme.accent
  const seen = (color: string | undefined, least: number) => (color && contrast(color, bg) >= least ? color : undefined)
  // White words may stand on the first.
  const first = seen(told.accent, 2)
  const isTold = !!first && hueDistance(first, accent) < 0.06
  const marked = stress === accent ? undefined : stress
  const second = seen(isTold ? told.accent2 : told.accent, 1.3)
  const other = isTold && colorDistance(first, theme.accent2) < 30 ? accent : theme.accent2
  return { ...theme, accent: isTold ? first : accent, accent2: marked ?? second ?? other }
}

/** What lies right behind a template's own charts and tables, the lowest first. */
export type Backings = Partial<Record<'chart' | 'table', Backing[]>>

export interface Backing {
  fill: string
  stroke?: string
  strokeW?: number
  radius?: number
  /** It is no box, but a sheet of paper or the like. */
  sheet?: Plate
  /** How much further it reaches than what stands on it. */
  further: Record<'left' | 'top' | 'right' | 'bottom', number>
  hangers?: Hanger[]
}

/** A string on which a board hangs. */
export interface Hanger {
  /** How far it is from the nearer side of the board: the right one, or the left one. */
  inset: number
  isAtRight: boolean
  /** Where it begins on the page. */
  from: number
  color: string
  width: number
  /** Its end, and how far that is below the board's upper edge. */
  hole?: { fill: string; size: number; down: number }
}

export interface ChartColors {
  /** Where there are several. */
  series?: string[]
  /** Of several lines, where the template has charts of these. */
  lines?: string[]
  /** Those of `series` that it names itself, whether they show on its usual page or not. */
  named?: string[]
  /** Of bars that step back behind the one that counts. */
  quiet?: string
  /** Of that one. */
  picked?: string
  /** Of all bars of a single series, none of which is marked. */
  usual?: string
  /** Their names are in colours, and the bars aren't. */
  hasColoredNames?: boolean
  /** Around all bars. */
  outline?: TableRule
  /** There are none to learn from yet. */
  isNew?: boolean
  /** What explains one stands before it, where one begins to read. */
  isLast?: boolean
  /** The names of its series stand under it, and not over it. */
  hasNamesBelow?: boolean
  remark?: ChartRemark
  /** What sums one up stands in the house's box at the foot of the page. */
  isClosed?: boolean
  words?: ChartWords
}

/** How its people write on charts. */
export interface ChartWords {
  /** That of the names below bars or beside them. */
  size: number
  color?: string
  /** The size of the numbers at the bars. */
  numbers?: number
  /** What says over a chart what it measures. */
  measure?: { size: number; color?: string; bold: boolean }
}

/** What explains a chart beside it. */
export interface ChartRemark {
  /** None: it stands on the page itself. */
  box?: RemarkBox
  words: RemarkWords
  /** The one that counts, large over the words. */
  figure?: RemarkWords
  rule?: TableRule & { isOver: boolean }
  /** Small over words without one: the name of what counts. */
  heading?: RemarkWords
  /** An upright line along them, and how far they are from it. */
  side?: TableRule & { inset: number }
  /** It stands under the chart. */
  isBelow?: boolean
  /** Shares of the chart's height, and of the width of both. */
  top: number
  width: number
  /** As high as the card on which the chart stands, and so far from it. */
  gap?: number
}

export interface RemarkBox {
  plate: Plate
  fill?: string
  inset: Record<'x' | 'y', number>
  /** Of the same size, and moved by so much. */
  shadows?: { fill: string; x: number; y: number }[]
  hangers?: Hanger[]
  /** Its words stand in the middle of their lines. */
  isCentred?: boolean
}

export type RemarkWords = Omit<TableNote, 'align'> & { font: 'head' | 'body' }

export interface TableLook {
  /** Behind the names of the columns. */
  head?: string
  onHead?: string
  /** Behind every second row. */
  band?: string
  /** Behind the other ones, of which the first is under the header. */
  between?: string
  /** Behind the row that is picked out. */
  total?: string
  /** That of its letters. */
  size?: number
  /** That of the names of its columns beside it, where these are smaller. */
  headShare?: number
  /** From its edges to its words. */
  inset?: number
  /** How high its rows are at least, in sizes of its letters. */
  pitch?: number
  /** The colours of what begins a row, of what is stressed in one, and of the row that is picked out. */
  names?: string
  strong?: string
  onTotal?: string
  /** That of the figures that end a row. */
  ends?: string
  /** Those say by how much something became more or less. */
  hasChangesLast?: boolean
  /** That of its words, where those on the page have another one. */
  ink?: string
  hasUnderlinedHeads?: boolean
  /** The names of its columns aren't bold. */
  hasPlainHeads?: boolean
  /** The typeface of the names of its columns, where that isn't the one of its other words. */
  headFace?: string
  /** So it is for what begins a row. */
  nameFace?: string
  /** What begins a row is bold. */
  hasBoldNames?: boolean
  /** So is the row that is picked out, which has no fill of its own. */
  hasBoldTotal?: boolean
  /** Only its fill picks that row out. */
  hasPlainTotal?: boolean
  /** Its sums don't have that fill. */
  hasBareSums?: boolean
  /** Behind and around the column that counts. `ink`: of its words, where the others have another one. */
  column?: { fill: string; ink?: string; frame?: TableRule }
  /** What stands in the middle of its columns. Else words begin there, and figures end. */
  centred?: 'figures' | 'besideNames' | 'all'
  /** Those that it lacks aren't drawn. None: the usual ones are. */
  lines?: TableLines
  /** Where it begins and ends on the page. */
  edges?: Record<'left' | 'right' | 'top', number>
  note?: TableNote
}

/** What is written right below it, on the page itself. */
export interface TableNote {
  color: string
  size: number
  bold: boolean
  align: Align
}

/** The bars over the columns of a template. */
export interface HeadLook extends Pick<TableLook, 'head' | 'onHead'> {
  /** Between a bar and its box, where the two are apart. */
  gap?: number
  /** The colours of those beside each other, where all differ. */
  inTurns?: string[]
  /** Those of the outlines of the boxes below, by the fill of the bar. */
  outlines?: Record<string, string>
}

export interface TableLines {
  above?: TableRule
  underHead?: TableRule
  rows?: TableRule
  below?: TableRule
  /** Between the rows and what they come to. */
  overSums?: TableRule
  columns?: TableRule
  /** To its left and right. */
  sides?: TableRule
}

export interface TableRule {
  width: number
  color: string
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

export interface NumberPlate extends Plate {
  /** Numbers that follow each other take turns in these. */
  fills: string[]
  /** Of the number. */
  color: string
  /** As the first is written: 1, 01 or 一. */
  one?: string
}

/** Boxes for figures, parts and remarks. */
export interface PanelLook {
  /** Those in a row take turns in them. None: there is only an outline. */
  fills: string[]
  /** Their colour is a strong one, and all words in them have this. */
  ink?: string
  /** None: their corners are square. */
  radius?: number
  stroke?: string
  strokeW?: number
  /** A bar along one side of each. */
  edge?: { side: 'left' | 'top'; size: number; colors: string[] }
  /** How high they are in a row. */
  h?: number
  /** The house has all content in such boxes, and never on the bare page. */
  holdsAll?: boolean
  /** Its people set the words in the middle of them. */
  isCentred?: boolean
  /** None of its many slides numbers what stands beside each other. */
  isUncounted?: boolean
  /** They have titles and single messages in them, and all else on the bare page. */
  isForMessages?: boolean
  /** They hold a key figure or a few words, each in a bright colour of its own: a sentence has none. */
  isForFigures?: boolean
  /** What is compared stands in these two. */
  sides?: [string, string]
}

/** What short titles stand in, where long ones don't. */
export interface TitleBox extends Pick<PanelLook, 'radius' | 'stroke' | 'strokeW'> {
  fill?: string
  /** Of the longest that does. */
  letters: number
  /** From its edge to the words, as shares of their size. */
  beside: number
  above: number
}

/** What two sides stand in, each with an outline in a colour of its own. */
export interface SideFrames extends Pick<PanelLook, 'radius' | 'strokeW'> {
  colors: [string, string]
}

/** What two sides stand in, where that isn't the usual box, with the colours of their headings. */
export interface SideBoxes extends PanelLook {
  heads: string[]
}

/** Short thick arrows. */
export interface BlockArrow {
  fill: string
  stroke?: string
  strokeW?: number
}

/** What a template's boxes have beside their colour. */
export interface BoxFinish {
  /** By the fill that stands for it: the gradient of shapes in that colour. */
  shades?: Record<string, Gradient>
  shadow?: Shadow
  /** A thin one inside the edge, this far from it. */
  line?: { inset: number; color: string; w: number; dash?: boolean }
}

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
  color: string
  font: 'head' | 'body'
  bold: boolean
  underline?: boolean
}

/** What a template's people sum a slide up in, below all else on it. */
export interface ClosingBox {
  /** Where it stands on the page. */
  place: Box
  plate: Plate
  fill?: string
  words: RemarkWords
  align: Align
  /** How far from its edge the words begin. */
  inset: number
  /** What leads to them, such as an arrow, by its place in the box. */
  signs?: (Box & { plate: Plate; fill: string })[]
}

/** Boxes in a house's strong colours, where its others are pale. */
export interface StrongCards {
  figures?: PanelLook
  /** For what the last slide asks for. */
  request?: PanelLook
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
  /** They are discs with the name of each, and all else is said below. */
  areDiscs?: boolean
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
  dash?: boolean
}

/** The small discs on a thin line that stand for dates. */
export interface StopLook extends Pick<PanelLook, 'stroke' | 'strokeW'> {
  size: number
  /** None: it is a ring. */
  fill?: string
  rail: Rail
}

/** The headings over two sides that are compared. */
export interface SideHeads {
  /** Of the old or worse one, and of the new or better one. */
  colors: [string, string]
  isInCapitals: boolean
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
  align?: 'c'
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

const faces = { head: sansFont, body: sansFont, mono: monoFont }

export const deckThemes: Record<ThemeName, DeckTheme> = {
  clarity: {
    name: 'clarity',
    bg: '#FFFFFF',
    text: '#1B2430',
    muted: '#6B7480',
    accent: '#1F4E8C',
    accent2: '#D8782F',
    surface: '#F2F5F9',
    line: '#DFE4EB',
    onAccent: '#FFFFFF',
    ...faces,
    series: ['#1F4E8C', '#D8782F', '#3A9A8C', '#8C6BB1', '#C2525B', '#7A8794'],
  },
  ink: {
    name: 'ink',
    bg: '#10161E',
    text: '#E7EBF0',
    muted: '#93A0B0',
    accent: '#6DB3FF',
    accent2: '#F0B35E',
    surface: '#18212C',
    line: '#2A3542',
    onAccent: '#0B1118',
    ...faces,
    series: ['#6DB3FF', '#F0B35E', '#5FD0B8', '#B89CFF', '#FF8A8A', '#A9B4C2'],
  },
  paper: {
    name: 'paper',
    bg: '#FBF8F2',
    text: '#2A2420',
    muted: '#7A7068',
    accent: '#8C2F39',
    accent2: '#2F5D8C',
    surface: '#F3EDE3',
    line: '#E3D9CA',
    onAccent: '#FFFFFF',
    ...faces,
    head: serifFont,
    series: ['#8C2F39', '#2F5D8C', '#B7893A', '#4E7D5B', '#6B5B95', '#8A8178'],
  },
  band: {
    name: 'band',
    bg: '#FFFFFF',
    text: '#1A2230',
    muted: '#667085',
    accent: '#0F3D7A',
    accent2: '#C8102E',
    surface: '#F1F4F9',
    line: '#DCE2EA',
    onAccent: '#FFFFFF',
    ...faces,
    band: true,
    series: ['#0F3D7A', '#C8102E', '#2E8B7A', '#8C6BB1', '#E0A030', '#7A8794'],
  },
}

/** The named theme, with the deck's accent and then its style laid over it. */
export function pickDeckTheme(deck: { theme?: string; accent?: string; style?: DeckStyle }): DeckTheme {
  const named = deckThemes[themeNames.find(name => name === deck.theme) ?? 'clarity']
  const accent = upper(deck.accent)
  const theme = accent
    ? { ...named, accent, series: named.series.with(0, accent), onAccent: readableOn(accent, named.onAccent) }
    : named
  return deck.style ? applyDeckStyle(theme, deck.style) : theme
}

/** Colours that the style doesn't set follow those it sets, so that words stay readable on any page. */
function applyDeckStyle(theme: DeckTheme, style: DeckStyle): DeckTheme {
  const ownBg = upper(style.background)
  const bg = ownBg ?? theme.bg
  const dark = luminance(bg) < 0.3
  const readable = dark ? '#EEF1F5' : '#1B2430'
  const text = upper(style.text) ?? (ownBg ? readable : theme.text)
  const accent = upper(style.accent) ?? theme.accent
  const accent2 = upper(style.accent2) ?? theme.accent2
  const changed = bg !== theme.bg || text !== theme.text
  const tinted = changed || accent !== theme.accent
  const look = titleLooks.find(name => name === style.title) ?? theme.look ?? (theme.band ? 'band' : 'mark')
  const titleColor = upper(style.titleColor)
  return {
    ...theme,
    bg,
    text,
    accent,
    accent2,
    muted: upper(style.muted) ?? (changed ? mixColor(text, bg, 0.6) : theme.muted),
    surface: upper(style.surface) ?? (tinted ? mixColor(accent, bg, dark ? 0.16 : 0.06) : theme.surface),
    line: upper(style.line) ?? (changed ? mixColor(text, bg, dark ? 0.24 : 0.14) : theme.line),
    onAccent: accent === deckThemes[theme.name].accent ? theme.onAccent : wordsOn(accent),
    series: [accent, accent2, ...theme.series.slice(2)],
    head: resolveFont(style.headFont ?? '', theme.head),
    body: resolveFont(style.bodyFont ?? '', theme.body),
    look,
    band: look === 'band',
    ...(titleColor && { titleColor }),
    ...(style.titleAlign === 'center' && { titleAlign: 'c' }),
    ...(style.backdrop && { backdrop: style.backdrop }),
  }
}

/** White words vanish on a yellow band. */
function readableOn(accent: string, usual: string): string {
  return contrast(usual, accent) < 2.1 ? wordsOn(accent) : usual
}

export function wordsOn(accent: string, least = 2.5): string {
  return contrast('#FFFFFF', accent) < least ? '#141A22' : '#FFFFFF'
}

/** The accent for words on a panel, in a tone that can be read there. */
export function accentOnSurface({ accent, accentOfWords, surface, text }: DeckTheme): string {
  if (accentOfWords) return accentOfWords
  const tones = [1, 0.85, 0.7, 0.55].map(weight => mixColor(accent, text, weight))
  return tones.find(tone => contrast(tone, surface) >= 4.5) ?? text
}

function upper(color: string | undefined): string | undefined {
  return isHexColor(color) ? color.toUpperCase() : undefined
}
