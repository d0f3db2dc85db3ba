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

/** What is known only of a template: how its own slides, and the people who made them, do things. */
export interface HouseLook {
  /** A template's titles have a typeface of their own, and are never bold in it. */
  isHeadLight?: boolean
  /** A template's own slides have no word in a regular weight. */
  isAllBold?: boolean
  /** A few words stand in the middle on its own slides, as titles do. */
  isCentred?: boolean
  /** What stands under a heading are its sub-points, and the heading is a point itself. */
  hasHeadedPoints?: boolean
  /** Of its own slides: the largest letters of points, and the widest distance between two as a share of these. */
  lists?: { size: number; apart: number }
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
