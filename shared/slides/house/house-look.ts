import type {
  BlockArrow,
  BoxFinish,
  ClosingBox,
  NumberPlate,
  PanelLook,
  SideBoxes,
  SideFrames,
  StrongCards,
  TitleBox,
} from './box-looks'
import type { Backings, ChartColors } from './chart-look'
import type {
  BulletMark,
  FigureLook,
  QuoteLook,
  QuoteWords,
  SideHeads,
  StepLook,
  StopLook,
  SubheadLook,
} from './form-looks'
import type { HeadLook, TableLook } from './table-look'

/** How the people of a company make slides, as their template shows it. Its own slides tell most of it. */
export interface HouseHabits {
  /** No word is in a regular weight. */
  isAllBold?: boolean
  /** A few words stand in the middle, as titles do. */
  isCentred?: boolean
  /** What stands under a heading are its sub-points, and the heading is a point itself. */
  hasHeadedPoints?: boolean
  /** The largest letters of points, and the widest distance between two as a share of these. */
  lists?: { size: number; apart: number }
  /** The bullets of points and of sub-points. */
  marks?: (BulletMark | undefined)[]
  /** Bullets stand right at the edge, and the words at least this share of their size after them. */
  bulletRoom?: number
  /** There is neither a footer nor a page number. */
  isFootless?: boolean
  /** No box has round corners. */
  isSquare?: boolean
  /** Behind the numbers of points and parts. */
  plate?: NumberPlate
  finish?: BoxFinish
  strong?: StrongCards
  figures?: FigureLook
  titleBox?: TitleBox
  sideFrames?: SideFrames
  sideBoxes?: SideBoxes
  /** Two sides stand on the page itself, whatever has boxes there. */
  hasBareSides?: boolean
  /** So do key figures. */
  hasBareFigures?: boolean
  /** What leads from one thing to the next. */
  arrow?: BlockArrow
  closing?: ClosingBox
  /** The headings over columns. */
  subhead?: SubheadLook
  sideHeads?: SideHeads
  /** The colours of what stands side by side on the page itself, one after another. */
  inksInTurn?: string[]
  /** In which colours its people write on what they have filled, and how small at least. */
  inksOnFills?: { ink: string; fill: string; size: number }[]
  steps?: StepLook
  stops?: StopLook
  /** The words of a quote on the page itself. */
  quoteWords?: QuoteWords
  /** What tables look like, also where nothing tells. */
  table?: TableLook
  chart?: ChartColors
  backings?: Backings
}

/** What is known only of a template: how its own slides, and the people who made them, do things. */
export interface HouseLook extends HouseHabits {
  /** A template's titles have a typeface of their own, and are never bold in it. */
  isHeadLight?: boolean
  /** A bar that counts has it, as what a template's people mark by hand: where they mark much, it's the accent. */
  stress?: string
  /** Those that a model knows a template by. */
  told?: { accent?: string; accent2?: string; title?: string }
  /** A template's own accent, where words need another tone of it: shapes have it as it is. */
  accentOfShapes?: string
  /** That of a template with colours only for data: its words and all other shapes have none. */
  accentOfData?: string
  /** The accent, where a template's own words have it: new ones do, too, even if it is a little pale. */
  accentOfWords?: string
  /** The template's own slides write no words in the accent. */
  isAccentForFigures?: boolean
  /** A template's own boxes for figures and parts. */
  panel?: PanelLook
  /** A template without any boxes: figures, parts and remarks stand on the page itself. */
  isOpen?: boolean
  /** What the words of somebody stand in. */
  quote?: QuoteLook
  /** A template's headings of columns and boxes are bars in this colour, with words in this one. */
  bar?: { fill: string; ink: string } & Pick<HeadLook, 'gap' | 'inTurns' | 'outlines' | 'words'>
  /** The rules of its tables, where these have no coloured header. */
  rule?: string
}
