/** A page as a word processor has it. Lengths are CSS pixels, colours "RRGGBB". */
export interface WrittenPage {
  size: { width: number; height: number }
  margins: Sides
  /** Of the paper; absent when it is white. */
  shade?: string | undefined
  language: string
  /** Where its text may begin. */
  top: number
  blocks: Block[]
  lists: List[]
  pictures: PagePicture[]
  edges: Edge[]
  /** What links within the page lead to, by their ids. */
  targets: string[]
}

/** What stands in the margin of every page. The first page and even ones may have their own. */
export interface Edge {
  kind: 'header' | 'footer'
  pages: 'default' | 'first' | 'even'
  /** From the edge of the paper. */
  distance: number
  blocks: Block[]
}

export interface Sides {
  top: number
  right: number
  bottom: number
  left: number
}

export type Block = Paragraph | Table

/** Where no page may end. */
export interface Kept {
  /** Within it. */
  isWhole?: boolean
  /** Right below it. */
  withNext?: boolean
}

interface Placed extends Kept {
  top: number
  bottom: number
  /** On paper that lies on its other side. */
  turned?: boolean
}

export interface Paragraph extends Placed {
  kind: 'paragraph'
  /** 1 to 6; 0 for other text. */
  heading: number
  align: 'left' | 'center' | 'right' | 'both'
  rightToLeft: boolean
  indent: { left: number; right: number; first: number }
  /** The height of its lines; 0 for what the font needs. */
  line: number
  /** Lines keep that height whatever stands in them, or have room for this many. Else it is the least one. */
  lines?: 'exact' | 1.5 | 2 | undefined
  /** Index into the lists. */
  item?: number | undefined
  /** Where tabs lead to. */
  tabs?: Partial<Record<'center' | 'right', number>> | undefined
  /** Dots lead there. */
  dotted?: boolean
  onNewPage: boolean
  /** The places of the targets that begin here. */
  targets?: number[]
  shade?: string | undefined
  borders: Borders
  padding: Sides
  runs: Run[]
  /** A field over several paragraphs, which begins or ends here. */
  opens?: string
  closes?: boolean
}

export interface Run {
  /** With line feeds and tabs. */
  text: string
  look: TextLook
  /** Index into the pictures. */
  picture?: number
  /** An address, or the place of a target: "#0". */
  link?: string | undefined
  /** Word processors put this in the place of the text. */
  field?: string
  /** The number of a footnote, which stands here. */
  note?: number
  /** It lies behind the text of the page, turned by so many degrees. */
  mark?: { width: number; height: number; turned: number }
}

export interface TextLook {
  /** As style sheets name them. */
  fonts: string
  size: number
  color: string
  bold: boolean
  italic: boolean
  underline: boolean
  strike: boolean
  capitals: boolean
  spacing: number
  shade?: string | undefined
  raised?: 'superscript' | 'subscript' | undefined
  /** Where it isn't that of the page. */
  language?: string | undefined
}

/** `style` is the name that style sheets have for its marks, or the mark itself in quotes. */
export interface List {
  level: number
  style: string
  start: number
  indent: number
}

export interface Border {
  width: number
  style: string
  color: string
}
export type Borders = Partial<Record<keyof Sides, Border>>

export interface Table extends Placed {
  kind: 'table'
  left: number
  right: number
  rightToLeft: boolean
  /** From where the text around it begins. */
  indent: number
  rows: Row[]
}

export interface Row extends Kept {
  /** Repeated on each page. */
  isHead: boolean
  /** The least one; 0 for what its text needs. */
  height: number
  cells: Cell[]
}

export interface Cell {
  left: number
  right: number
  /** It goes on in the row below, or comes from the one above. */
  span?: 'starts' | 'goes on' | undefined
  shade?: string | undefined
  borders: Borders
  padding: Sides
  align: 'top' | 'center' | 'bottom'
  /** Where its text may begin. */
  top: number
  blocks: Block[]
}

/** A file that the page has loaded, or an area of it to be photographed. */
export interface PagePicture {
  width: number
  height: number
  source?: string
  area?: { x: number; y: number; width: number; height: number }
  isPhoto?: boolean
  /** Text flows around it. */
  beside?: 'left' | 'right' | undefined
  name: string
}
