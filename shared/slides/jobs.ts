import type { DeckSpec, DrawingKind, ThemeName } from './deck'
import type { Box, LayoutResult, Size, TextElement } from './elements'
import type { TemplateParts } from './template'
import type { TemplatePage } from './template-pages'

/** What the slides window does for the main process. After `show` and `draw` its page is photographed. */
export interface SlidesJobs {
  /** The window keeps the result for `show`. Media are named by their addresses. */
  layout(job: { deck: DeckSpec; template?: TemplateParts }): LayoutResult
  /** `parts`: only what has to be photographed for the file, on a transparent page. */
  show(job: { index: number; parts?: boolean }): ShownSlide
  /** `look`: what the model is told of it. `pages`: what new slides can be made of. */
  'template:facts'(job: { template: TemplateParts }): { look: string[]; pages: TemplatePage[] }
  /** One of the template's own pages as its people left it. */
  standing(job: { template: TemplateParts; page: TemplatePage }): void
  draw(job: Drawing): { seen: Box; size: Size }
  /** Any picture that the browser reads, as a PNG of at most `max` pixels each way. */
  convert(job: { bytes: Uint8Array; mime: string; max: number }): Uint8Array
  /** Pictures on one JPEG, each under its name. */
  sheet(job: ContactSheet): Uint8Array
  'pdf:find'(job: PdfFile & { pages?: number[] }): PdfSearch
  'pdf:part'(job: PdfFile & { page: number; box: PageBox; trim: boolean }): PdfCut & { pages: number }
  /** With a grid over it. */
  'pdf:page'(job: PdfFile & { page: number }): { png: Uint8Array; pages: number } & Size
}

export type JobType = keyof SlidesJobs
export type JobPayload<Type extends JobType> = Parameters<SlidesJobs[Type]>[0]
export type JobResult<Type extends JobType> = ReturnType<SlidesJobs[Type]>
export type SlidesJob = { [Type in JobType]: { type: Type } & JobPayload<Type> }[JobType]

export interface ShownSlide {
  /** Where they lie, by their place among the slide's elements. A chart's words aren't in its picture. */
  parts: (Box & { index: number; words?: TextElement[] })[]
  /** Elements whose picture can't be read. */
  broken: number[]
}

export interface Drawing {
  kind: DrawingKind
  code: string
  /** In pixels. */
  width?: number
  height?: number
  background: 'white' | 'transparent' | 'theme'
  theme?: ThemeName
}

export interface ContactSheet {
  images: Uint8Array[]
  labels: string[]
  columns: number
}

export interface PdfFile {
  /** The file's address. The window keeps the last few files open under theirs. */
  key: string
  bytes: Uint8Array
}

/** Fractions of a page's width and height. */
export type PageBox = [left: number, top: number, right: number, bottom: number]

export interface PdfCut extends Size {
  png: Uint8Array
  /** After trimming. */
  box: PageBox
  /** Pixels to a point of the page. */
  scale: number
}

export interface PdfSearch {
  /** How many the PDF has. */
  pages: number
  figures: PdfFigure[]
  /** Captions beside which nothing was found. */
  missed: PdfCaption[]
  /** Found, but too many to be cut out at once. */
  left: PdfCaption[]
  /** Pages that are pictures, without text to search. */
  scans: number[]
}

export type PdfCaption = Pick<PdfFigure, 'page' | 'label'>

export interface PdfFigure extends PdfCut {
  page: number
  kind: 'figure' | 'table'
  /** "Fig. 3". */
  label: string
  caption: string
  /** A small PNG of it, framed, with what lies around it on its page. */
  onPage: Uint8Array
  /** The picture may lack a part of the figure, or show more than that. */
  isDoubtful: boolean
}
