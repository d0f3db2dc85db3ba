import type { Plate } from './box-looks'
import type { TableNote, TableRule } from './table-look'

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
  /** Of the one bar that is marked among those of several series. */
  marked?: string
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
  /** What it shows, or where that is from, in small words below it. */
  note?: TableNote
  /** What sums one up stands in the house's box at the foot of the page. */
  isClosed?: boolean
  words?: ChartWords
  forms?: ChartForms
  /** As its own charts have them, whether they show on its usual page or not. */
  own?: Pick<ChartColors, 'quiet' | 'picked' | 'usual'>
}

/** How its people draw charts. */
export interface ChartForms {
  /** Between the bars of two names, as a share of one. */
  gap?: number
  /** On which bars stand. */
  axis?: TableRule
  /** How thick lines are. */
  line?: number
  /** Their points aren't marked. */
  isBare?: boolean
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
  /** An upright line along them, and how far they are from it. */
  side?: TableRule & { inset: number }
  /** It stands under the chart. */
  isBelow?: boolean
  /** Where it begins on the page. */
  y?: number
  /** Its share of the width of both. */
  width: number
  /** Its box is about as high as the chart. */
  isTall?: boolean
  /** As high as the card on which the chart stands, and so far from it. */
  gap?: number
}

export interface RemarkBox {
  plate: Plate
  fill?: string
  inset: Record<'x' | 'y', number>
  /** Of the same size, and moved by so much. */
  shadows?: { fill: string; x: number; y: number }[]
  /** Its words stand in the middle of their lines. */
  isCentred?: boolean
  /** A bar in another colour along one of its sides. */
  edge?: { side: 'left' | 'top'; size: number; color: string }
  /** Its words begin at its top, however few they are. */
  isFromTop?: boolean
}

export type RemarkWords = Pick<TableNote, 'color' | 'size'> & { bold: boolean; font: 'head' | 'body' }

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
  /** What is written below that stands on it, too. */
  holdsNote?: boolean
}
