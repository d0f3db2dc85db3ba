/**
 * A deck as it is once the model's loose arguments have been read: what the deck file keeps and the layouts draw. Empty
 * texts and lists are absent. Pictures and videos are media ids ("i3"), and addresses in the copy that is drawn.
 */
export interface DeckSpec {
  title: string
  theme: ThemeName
  /** "#RRGGBB", instead of the theme's main colour. */
  accent?: string
  /** Whom the file names. */
  author?: string
  /** Without one it is the title. An empty one shows nothing. */
  footer?: string
  /** A picture in the corner of every slide. */
  logo?: string
  transition?: SlideTransition
  /** Address of the PowerPoint file that the deck is made in. */
  template?: string
  /** What that one's masters say, and what they say instead. */
  fixedWords?: Record<string, string>
  style?: DeckStyle
  slides: SlideSpec[]
}

export const themeNames = ['clarity', 'ink', 'paper', 'band'] as const
export type ThemeName = (typeof themeNames)[number]

export const titleLooks = ['band', 'tab', 'mark', 'underline', 'bar', 'plain'] as const
export type TitleLook = (typeof titleLooks)[number]

export const slideTransitions = ['none', 'fade', 'push', 'morph'] as const
export type SlideTransition = (typeof slideTransitions)[number]

/** The deck's own look over its theme. Colours are "#RRGGBB"; what is absent stays as the theme has it. */
export interface DeckStyle {
  background?: string
  text?: string
  muted?: string
  accent?: string
  accent2?: string
  surface?: string
  line?: string
  titleColor?: string
  /** Typefaces as PowerPoint names them. */
  headFont?: string
  bodyFont?: string
  title?: TitleLook
  titleAlign?: 'center'
  /** A quiet picture under every content slide. */
  backdrop?: string
}

export const slideLayouts = [
  'title',
  'agenda',
  'section',
  'bullets',
  'statement',
  'figure',
  'two-column',
  'comparison',
  'table',
  'metrics',
  'equation',
  'chart',
  'timeline',
  'pipeline',
  'cards',
  'framework',
  'profile',
  'papers',
  'image',
  'quote',
  'references',
  'end',
  'design',
  'canvas',
  'html',
] as const
export type SlideLayout = (typeof slideLayouts)[number]

/** A slide of one layout, or of one of several. */
export type SlideOf<Layout extends SlideLayout> = {
  [One in Layout]: { layout: One } & SlideBase & LayoutFields[One]
}[Layout]

export type SlideSpec = SlideOf<SlideLayout>

export interface SlideBase {
  title?: string
  /** One takeaway line, in a box below what stands under the title. */
  kicker?: string
  /** What to say over the slide. */
  notes?: string
  /** The slide's points appear one click at a time. */
  build?: true
  transition?: SlideTransition
  /** A picture that fills the slide behind the words: title, section, statement, quote, end, html and canvas only. The last two also take a colour. */
  background?: string
}

/** What each layout holds besides the fields of every slide. */
export interface LayoutFields {
  title: { title: string; subtitle?: string; authors?: string; affiliation?: string; venue?: string; date?: string }
  /** `current`: the part about to start, from 1. */
  agenda: { items: string[]; current?: number }
  section: { title: string; subtitle?: string; number?: string }
  /** A figure stands beside the points. */
  bullets: { title: string; bullets: BulletItem[] } & FigureContent
  statement: { statement: string; source?: string }
  figure: { title: string; caption?: string; bullets: BulletItem[] } & FigureContent
  'two-column': { title: string; left: ColumnContent; right: ColumnContent; leftTitle?: string; rightTitle?: string }
  comparison: { title: string; columns: ComparisonColumn[] }
  table: { title: string; caption?: string } & TableSpec
  metrics: { title: string; metrics: Metric[]; caption?: string }
  equation: { title: string; equation: string; where?: EquationSymbol[]; caption?: string }
  chart: { title: string; chart: ChartSpec; takeaway?: string; caption?: string }
  timeline: { title: string; steps: Step[]; caption?: string }
  pipeline: { title: string; steps: Step[]; caption?: string }
  cards: { title: string; cards: Card[] }
  /** `base`: what it all rests on or leads to. */
  framework: {
    title: string
    goal: string
    goalLabel?: string
    parts: FrameworkPart[]
    base?: string
    caption?: string
  }
  /** `role`: post and unit, one a line. */
  profile: { name: string; role?: string; photo?: string; items?: CareerStep[]; honors?: string[] }
  papers: { title: string; items: Paper[]; caption?: string }
  /** One of `image` and `video`. */
  image: { text?: string; image?: string; video?: string }
  quote: { quote: string; author?: string }
  references: { items: string[] }
  end: { title: string; subtitle?: string; contact?: string }
  /**
   * One of the template's own pages, by its name. `places`: what fills them after the title, in reading order. `date`: the day
   * of the talk, for the foot of all slides. `html` and `elements`: what the model has drawn over the filled page.
   */
  design: { design: string; places?: PlaceContent[]; date?: string } & Partial<
    LayoutFields['html'] & LayoutFields['canvas']
  >
  /** `footer`: a page designed whole, without footer and number. */
  canvas: { elements: CanvasElement[]; footer?: false }
  html: { html: string; footer?: false }
}

/** What a place on a template's own page holds. */
export type PlaceContent = ColumnContent | PlacedLayout

/** The layouts that may stand in such a place, without the title that their own slides have. */
export const placedLayouts = [
  'agenda',
  'bullets',
  'figure',
  'two-column',
  'comparison',
  'table',
  'metrics',
  'equation',
  'chart',
  'timeline',
  'pipeline',
  'cards',
  'framework',
  'papers',
] as const satisfies SlideLayout[]

export type PlacedLayout = {
  [One in (typeof placedLayouts)[number]]: { layout: One; kicker?: string } & Omit<LayoutFields[One], 'title'>
}[(typeof placedLayouts)[number]]

/** What stands in a part of a slide, as a whole slide. */
export const asSlide = (placed: PlacedLayout): SlideSpec => ({ title: '', ...placed }) as SlideSpec

/** What on a slide may hold a picture, a video or a drawing of its own. */
export function piecesOf(slide: SlideSpec): (ColumnContent | Card | CanvasElement | PlacedLayout)[] {
  if (slide.layout === 'two-column') return [slide.left, slide.right]
  if (slide.layout === 'cards') return slide.cards
  const places = slide.layout === 'design' ? (slide.places ?? []) : []
  const elements = 'elements' in slide ? (slide.elements ?? []) : []
  return [...places.flatMap(one => ('layout' in one ? [one, ...piecesOf(asSlide(one))] : one)), ...elements]
}

export type BulletItem = string | { text: string; sub: string[] }

/** Exactly one of these. */
export interface FigureContent {
  image?: string
  video?: string
  svg?: string
  mermaid?: string
  html?: string
}

/** Exactly one kind of content. Tables, figures and equations may have a caption. */
export interface ColumnContent extends FigureContent {
  bullets?: BulletItem[]
  table?: TableSpec
  /** LaTeX. */
  equation?: string
  text?: string
  chart?: ChartSpec
  caption?: string
}

export interface TableSpec {
  header?: string[]
  rows: string[][]
  /** The row to pick out, from 0. */
  highlight?: number
  /** Of its letters, in a template's design. */
  size?: number
}

export interface ChartSpec {
  type: 'bar' | 'line' | 'hbar'
  labels: string[]
  series: { name: string; values: number[] }[]
  unit?: string
  /** Name of the value axis. */
  axis?: string
  /** A label or the name of a series to pick out. */
  highlight?: string
}

export interface ComparisonColumn {
  heading?: string
  points: string[]
  /** The column to favour. */
  good?: true
}

export interface Card {
  title: string
  text?: string
  /** Without one the card is numbered. A blank shows nothing. */
  tag?: string
  image?: string
}

export interface FrameworkPart {
  title: string
  items: string[]
}

export interface Metric {
  value: string
  label?: string
  note?: string
}

export interface EquationSymbol {
  /** LaTeX. */
  symbol: string
  meaning?: string
}

export interface Step {
  label: string
  text?: string
}

export interface CareerStep {
  time?: string
  text: string
}

export interface Paper {
  title: string
  venue?: string
  year?: string
  authors?: string
  note?: string
}

export type ElementType = keyof ElementFields

/** The colours of the theme that a canvas element may name instead of "#RRGGBB". */
export const colorRoles = ['accent', 'accent2', 'title', 'text', 'muted', 'surface', 'line', 'bg', 'onAccent'] as const
export type ColorRole = (typeof colorRoles)[number]

/** An element of a canvas slide of one type, or of one of several. Its colours are "#RRGGBB" or a `ColorRole`. */
export type ElementOf<Type extends ElementType> = {
  [One in Type]: { type: One } & ElementPlace & ElementFields[One]
}[Type]

export type CanvasElement = ElementOf<ElementType>

/** In points. Lines and curves have only their start here, paths nothing. */
export interface ElementPlace {
  x: number
  y: number
  w: number
  /** 0 for words that are as tall as they need to be. */
  h: number
  /** Words that have to fit into `h`. */
  fixed?: true
  /** The click on which it appears. */
  step?: number
}

export interface ElementFields {
  box: BoxStyle & { alpha?: number }
  ellipse: Pick<BoxStyle, 'fill' | 'border' | 'borderWidth'>
  text: WordsStyle & { text: string; bold?: true; align?: Align; valign?: VerticalAlign; font?: 'head' }
  /** `marker`: "number", "none" or the mark itself. */
  bullets: WordsStyle & { items: BulletItem[]; marker?: string; markerColor?: string; gap?: number }
  image: Pick<BoxStyle, 'border' | 'borderWidth' | 'radius'> & {
    image: string
    fit?: 'contain' | 'cover' | 'fill'
    crop?: Crop
  }
  video: { video: string }
  line: Stroke & { x2: number; y2: number }
  /** Either `via`, a point it passes near, or `bend`, how far it bows out as a fraction of its length. */
  curve: Stroke & { x2: number; y2: number; via?: [x: number, y: number]; bend?: number }
  /** `d`: SVG path data in points. */
  path: Stroke & { d: string; fill?: string }
  equation: WordsStyle & { latex: string; align?: Align }
  table: TableSpec
  chart: { chart: ChartSpec }
  /** Exactly one of the three. */
  drawing: Pick<FigureContent, DrawingKind>
}

export const drawingKinds = ['svg', 'mermaid', 'html'] as const
export type DrawingKind = (typeof drawingKinds)[number]

export interface BoxStyle {
  fill?: string
  border?: string
  borderWidth?: number
  dash?: Dash
  radius?: number
}

export interface WordsStyle extends BoxStyle {
  size?: number
  color?: string
  pad?: number
}

export interface Stroke {
  color?: string
  width?: number
  dash?: Dash
  arrow?: 'end' | 'start' | 'both'
}

export type Dash = 'dash' | 'dot'
export type Align = 'l' | 'c' | 'r'
export type VerticalAlign = 'top' | 'middle' | 'bottom'

/** Fractions of a picture that are cut off each side. */
export type Crop = [left: number, top: number, right: number, bottom: number]
