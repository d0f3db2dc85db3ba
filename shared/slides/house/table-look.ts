import type { Align } from '../deck'

export interface TableLook {
  /** Behind the names of the columns. */
  head?: string
  onHead?: string
  /** Not over what begins each row, where that has no name. */
  hasBareCorner?: boolean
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
  /** What begins a row is its number or the like, and no words. */
  hasCodes?: boolean
  /** That of the figures that end a row. */
  ends?: string
  /** Those say by how much something became more or less. */
  hasChangesLast?: boolean
  /** That of its words, where those on the page have another one. */
  ink?: string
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
  /** How high the names of its columns are beside its rows. */
  headHeight?: number
  /**
   * Behind and around the column that counts. `ink`: of its words, where the others have another one. `head`: behind its
   * name, where that isn't like the other ones.
   */
  column?: { fill: string; ink?: string; frame?: TableRule; head?: string }
  /** What stands in the middle of its columns. Else words begin there, and figures end. `none`: these begin there, too. */
  centred?: 'figures' | 'shortFigures' | 'besideNames' | 'all' | 'none'
  /** Those that it lacks aren't drawn. None: the usual ones are. */
  lines?: TableLines
  /** Where it begins and ends on the page. */
  edges?: Record<'left' | 'right' | 'top', number>
  note?: TableNote
}

/** What is written right below a table or a chart, on the page itself. */
export interface TableNote {
  color: string
  size: number
  italic?: boolean
  align: Align
  /** Between that and its words. */
  gap: number
}

/** The bars over the columns of a template. */
export interface HeadLook extends Pick<TableLook, 'head' | 'onHead'> {
  /** Between a bar and its box, where the two are apart. */
  gap?: number
  /** The colours of those beside each other, where all differ. */
  inTurns?: string[]
  /** How their words stand there, where a layout says it. */
  words?: { align: Align; bold: boolean }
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
