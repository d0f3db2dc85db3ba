import type { Corners } from './corners'
import type { Align, ChartSpec, Crop, Dash, SlideTransition, VerticalAlign } from './deck'
import type { FontTriple } from './fonts'
import type { OwnGround } from './own-ground'
import type { PathSegment } from './paths'
import type { FilledPage } from './template-pages'
import type { DeckTheme } from './themes'

export interface Size {
  w: number
  h: number
}

export interface Box extends Size {
  x: number
  y: number
}

/**
 * The page of a deck that is made in no template. Every length of a slide is in points of its page, from the top left.
 * In the slides window a point is a CSS pixel.
 */
export const usualPage: Box = { x: 0, y: 0, w: 960, h: 540 }

/** Where figures are drawn. It is square, so that an upright one is as sharp as a wide one. */
export const drawingPage: Size = { w: 960, h: 960 }

/**
 * A deck laid out. The previews are drawn from it and the PowerPoint file is written from it, which is why the two
 * agree.
 */
export interface LayoutResult {
  slides: LaidSlide[]
  page: Box
  /** Each begins "slide <n> (<layout>): ". */
  warnings: string[]
  theme: DeckTheme
  /** The template's own slides that lie under some of ours, by their part names. */
  copies?: Record<string, TemplateCopy>
}

export interface LaidSlide {
  /** Later ones lie on top. */
  els: SlideElement[]
  /** The layout drew the whole page: it has no footer, number or backdrop. */
  bare?: boolean
  notes?: string
  transition?: Exclude<SlideTransition, 'none'>
  /** The deck's theme in the colours that show on this slide, where a template has several grounds. */
  theme?: DeckTheme
  /** What it is bound to: the part name of the template's layout, or without a template one of `ownLayouts`. */
  part?: string
  /** Part name of the template's slide whose shapes and background lie under it. */
  copy?: string
  /** The filled page of the template on which `els` lie. */
  filled?: FilledPage
}

/** What is copied from a slide of the template under one of ours. */
export interface TemplateCopy {
  /** Names the copy: there may be two of a slide. */
  id: string
  /** The slide's path. */
  slide: string
  /** The slide's decorations. */
  xml: string
  /** The slide's background element. */
  bg?: string
  /** The element that says which of the theme's colours it swaps. */
  colors?: string
  /** Nothing of what its master and layout draw shows. */
  hidesLayout?: true
}

export type SlideElement =
  | TextElement
  | RectElement
  | EllipseElement
  | LineElement
  | PathElement
  | ImageElement
  | VideoElement
  | MathElement
  | ChartElement
  | DrawElement
  | TableElement

/** The name of what lies behind a few words among others. */
export const markedWords = 'Highlight'

interface ElementBase {
  /** The shape's name in PowerPoint. */
  name?: string
  /** The click on which it appears. Absent or 0: it is always there. */
  step?: number
  /** Part of the template: shown in previews, but not written, as the template's own parts hold it. */
  tpl?: boolean
  /** The layout's place that it fills. */
  fills?: TextPlace
  /** On the page, by all that is seen of it. Only what a template draws has one; rectangles and the like have their own. */
  casts?: Shadow
}

export interface TextElement extends ElementBase, Box {
  t: 'text'
  paras: TextPara[]
  size: number
  /** From one line to the next, in points. */
  line: number
  color: string
  font?: FontRole
  bold?: boolean
  /** Shown in capitals, however it is written. */
  caps?: Capitals
  /** Instead of the theme's font. */
  face?: FontTriple
  /** Extra space between letters. */
  letter?: number
  valign?: VerticalAlign
  nowrap?: boolean
  alpha?: number
  /** Degrees by which it is turned about its middle, clockwise. */
  turn?: number
}

/** Small: no larger than small letters, but where it is written with large ones. */
export type Capitals = boolean | 'small'

/** A place for words as a layout has it. Only what fills one is in the outline, and is read out as a title or a point. */
export interface TextPlace {
  type?: string
  idx?: string
}

export type FontRole = 'head' | 'body' | 'mono'

/** What a paragraph doesn't say is settled by `paragraphShape`. */
export interface TextPara {
  /** Without any it still takes a line. */
  runs: TextRun[]
  /** 1: a sub-point, set smaller. */
  level?: 0 | 1
  align?: Align
  /** Words that run from right to left stay at the left, too. */
  isAtLeft?: boolean
  bullet?: boolean
  /** The bullet's character, when it is not the usual one. */
  mark?: string
  /** The paragraph's mark is this number. */
  number?: number
  markColor?: string
  /** Where the words start, and where the mark stands, from the box's left edge. */
  indent?: number
  markAt?: number
  /** Space above it. */
  before?: number
  /** The click on which it appears, when its element has none. */
  step?: number
}

/** A paragraph with all that it leaves unsaid filled in. Measuring, drawing and writing all go by it. */
export interface ParagraphShape {
  size: number
  line: number
  /** Words run from right to left. Indent and mark then count from the box's right edge. */
  rtl: boolean
  align: Align
  indent: number
  mark: ParagraphMark | null
}

/** The sign before a point. */
export interface ParagraphMark {
  text: string
  /** From the edge where lines begin. */
  at: number
  color: string
  font: MarkFont
  /** Of the paragraph's size. */
  scale: number
}

export interface MarkFont {
  name: string
  css: string
}

export interface TextRun {
  /** May hold line breaks. */
  text: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  /** Struck out. */
  strike?: boolean
  color?: string
  mono?: boolean
  face?: FontTriple
  /** Of a sub- or superscript: before it is made smaller. */
  size?: number
  /** The slide's number, which changes when the slide is moved. */
  isPageNumber?: boolean
  script?: 'sup' | 'sub'
}

export interface EllipseElement extends ElementBase, Box, ShapePaint {
  t: 'ellipse'
}

export interface RectElement extends ElementBase, Box, ShapePaint, Corners {
  t: 'rect'
  /** The fill comes out of nothing at the top. */
  fade?: 'up'
}

export interface ShapePaint {
  fill?: string
  /** Of the fill, 0 to 1. */
  alpha?: number
  grad?: Gradient
  stroke?: string
  /** Of the outline, 0 to 1. */
  strokeAlpha?: number
  /** Default 1, and 1.5 for a path. */
  strokeW?: number
  dash?: LineDash
  shadow?: Shadow
}

/** A template's own lines say how long their dashes and the gaps between them are, in widths of the line. */
export type LineDash = Dash | number[]

export interface Gradient {
  /** Degrees: 0 runs to the top, 90 to the right. */
  angle: number
  stops: { pos: number; color: string; alpha?: number }[]
}

/** What a shape is filled with, if that is more than one colour. */
export function gradientOf({ grad, fill: color, fade }: ShapePaint & Pick<RectElement, 'fade'>): Gradient | undefined {
  if (grad || !color || !fade) return grad
  const stop = (pos: number, alpha: number) => ({ pos, color, alpha })
  return { angle: 180, stops: [stop(0, 0), stop(0.55, 0.82), stop(1, 1)] }
}

export interface Shadow {
  x: number
  y: number
  blur: number
  color: string
  alpha: number
}

/** How a line ends. */
export interface LineEnds {
  /** Flat, not round. */
  isFlat?: boolean
  /** A head at its end, at its start. */
  arrow?: boolean
  arrowStart?: boolean
  headSize?: HeadSize
}

/** PowerPoint draws the heads of arrows in three sizes. Without one, they are medium. */
export type HeadSize = 'small' | 'large'

export interface LineElement extends ElementBase, LineEnds {
  t: 'line'
  x1: number
  y1: number
  x2: number
  y2: number
  color: string
  alpha?: number
  /** How thick it is. */
  w: number
  dash?: LineDash
}

/** Lines and curves. The box is that of all their points. */
export interface PathElement extends ElementBase, Box, ShapePaint, LineEnds {
  t: 'path'
  segs: PathSegment[]
  /** One of PowerPoint's ready-made shapes, in this box and with its handles where these shares say. */
  preset?: { name: string; box: Box; handles: Record<string, number> }
}

/** How a line is drawn. */
export type Pen = Pick<ShapePaint, 'stroke' | 'strokeAlpha' | 'strokeW' | 'dash'> & LineEnds

export interface ImageElement extends ElementBase, Box, Corners {
  t: 'image'
  /** An attachment's address as it is stored, or "tpl:" and the path of a picture in the template. */
  src: string
  /** What it shows, in words. */
  alt?: string
  /** What remains is stretched to the box. */
  crop?: Crop
  /** Corners of radius 12. */
  round?: boolean
  /** What shows of it, from its corner. */
  clip?: PathSegment[]
  /** Only a template's pictures have these. It is laid side by side. `scale`: how many points a pixel takes; `at`: where the first one lies, as CSS writes it. */
  tile?: { scale: number; at: string }
  /** A picture that was flipped and then turned, by degrees clockwise, has this size before that, as has `clip`. */
  turned?: Size & { by: number; flipH: boolean; flipV: boolean }
  alpha?: number
  /** The colours in which its darkest and its lightest parts are shown. */
  duotone?: [dark: string, light: string]
}

export interface VideoElement extends ElementBase, Box {
  t: 'video'
  src: string
  /** Media key of its still, once that has been taken. */
  poster?: string
}

/** What PowerPoint can't draw goes into the file as a picture, cut out of the drawn slide. */
interface Photographed extends ElementBase, Box {
  /** Media key of that picture, once it has been taken. The box is then the picture's. */
  src?: string
}

export interface MathElement extends Photographed {
  t: 'math'
  latex: string
  size: number
  color: string
  /** Set as among words. */
  inline?: boolean
}

export interface ChartElement extends Photographed {
  t: 'chart'
  chart: ChartSpec
  /** What its picture lacks, once that has been taken. */
  words?: TextElement[]
  ground?: OwnGround
  /** Bars and labels begin at the right. */
  rtl?: boolean
  /** The language in whose way its numbers are written. Default: English. */
  lang?: string
}

export interface DrawElement extends Photographed {
  t: 'draw'
  kind: 'svg' | 'html'
  code: string
  /** What shows of it, from its corner. */
  clip?: PathSegment[]
  /** What its picture has beyond that. */
  crop?: Crop
}

export interface TableElement extends ElementBase, Box {
  t: 'table'
  /** Widths. */
  cols: number[]
  rows: TableRow[]
  size: number
  /** Above and below the words of a cell. */
  pad: number
  /** From where they begin or end to the next column, where that isn't 10. */
  side?: number
  /** By how much the file has them above the middle. */
  raised?: number
  /** Columns are read from right to left: the first one is the last here. */
  rtl?: boolean
  /** From its edges to its words, where that isn't the usual. */
  inset?: number
  ground?: OwnGround
}

export interface TableRow {
  /** With the marks of `stressRuns`. */
  cells: string[]
  h: number
  header?: boolean
  /** Picked out. */
  hi?: boolean
}

/** The elements of which the main process takes a picture for the file. */
export type PartElement = MathElement | ChartElement | DrawElement | VideoElement

export function isPart(element: SlideElement): element is PartElement {
  return !element.tpl && ['math', 'chart', 'draw', 'video'].includes(element.t)
}

/** A picture or video that goes into the file. Its key is an element's `src` or `poster`. */
export type DeckMediaEntry = DeckPicture | DeckVideo

export interface DeckPicture {
  data: Uint8Array
  ext: 'png' | 'jpeg'
}

/** Named by its file: it may have hundreds of megabytes. */
export interface DeckVideo {
  path: string
  ext: 'mp4' | 'mov'
}
