import type { Align, Dash } from '../deck'
import type { Box, Gradient, Shadow } from '../elements'
import type { PathSegment } from '../paths'
import type { RemarkWords } from './chart-look'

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
  /** The same for each of them, where dark words stand on a yellow one and light words on others. */
  inks?: string[]
  /** None: their corners are square. */
  radius?: number
  stroke?: string
  /** Those in a row have outlines in colours of their own. */
  strokes?: string[]
  strokeW?: number
  /** None: their edges are straight. */
  outline?: Plate
  /** A bar along one side of each. */
  edge?: { side: 'left' | 'top'; size: number; colors: string[] }
  /** How high they are in a row. */
  h?: number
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
  /** The page shows through some. By the colour that they have there: what they are filled with. */
  veils?: Record<string, { fill: string; alpha: number }>
  shadow?: Shadow
  /** A thin one inside the edge, this far from it. */
  line?: { inset: number; color: string; w: number; dash?: Dash }
}

/** What a template's people sum a slide up in, below all else on it. */
export interface ClosingBox {
  /** Where it stands on the page. */
  place: Box
  /** Several slides have it there, whatever is above it. */
  isFixed: boolean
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
