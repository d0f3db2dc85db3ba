import type { Box, TemplateCopy } from './elements'

/** A page of a company's file of which new slides are made: one of its slides, or one of its layouts. */
export interface TemplatePage {
  /** No two have the same. */
  name: string
  /** The path of that slide or layout. */
  part: string
  /** The path of its layout. For a layout: the same. */
  layout: string
  /** In reading order, the title first. */
  places: PagePlace[]
}

export interface PagePlace {
  kind: 'title' | 'text' | 'picture' | 'chart' | 'table'
  /** Which of the page's shapes it is, counted as they are drawn, also within groups. */
  order: number
  /** What stands there now. */
  says: string
  /** About how many fit. */
  letters: number
  /** Only in one line. */
  isLine?: true
  hasDetails?: true
  /** In points of our page. */
  box: Box
  /** A line at the foot, which may stay empty. */
  isFoot?: true
}

/** A new slide made of a page. Preview and file show the same XML. */
export interface FilledPage {
  copy: TemplateCopy
  /** The page as the slides window draws it, with its background and what its layout and master draw. */
  html: string
  words: PageWords[]
}

/** The words of one shape there, as they were measured: for who judges the slide. In points of our page. */
export interface PageWords {
  text: string
  lines: SeenLine[]
}

/** Words that stand in one line and look alike. */
export interface SeenLine {
  /** What its letters fill. */
  box: Box
  size: number
  color: string
}
