import type { Box } from './elements'
import type { NamedDesign } from './template-designs'

/** What the slides window needs of a PowerPoint file that a deck is to be made in. */
export interface TemplateParts extends TemplateDesign {
  /** Of a slide, in EMU. */
  size: { cx: number; cy: number }
  /** The template's further masters, as far as `slides` use them. */
  others: TemplateDesign[]
  slides: TemplateSlide[]
  /** Those in other looks than the one that was chosen, for who names a design that is drawn on one. */
  otherSlides?: TemplateSlide[]
  /** Masters that no slide uses: their layouts, too, can be chosen by name. */
  spare?: TemplateDesign[]
  /** What can be chosen by name. */
  designs?: NamedDesign[]
  /** Where most of its slides have a line of their own under the title, in EMU. It may say in English what that does. */
  line?: Box & { isInEnglish?: true }
  /** Or one over it, which names their subject. */
  lineOver?: Box
  /** As it stands beside the title of its cover, and perhaps of its last page. */
  houseNames?: string[]
  /** Beside a chart, its people write one large figure and a few words on it. */
  hasFiguresByCharts?: boolean
  /** XML of the styles that its tables refer to. */
  tableStyles?: string
  /** Data URLs of its pictures, by their paths. */
  media: Record<string, string>
}

/** By its path. */
export const slideAt = (
  { slides, otherSlides = [] }: Pick<TemplateParts, 'slides' | 'otherSlides'>,
  path: string | undefined,
) => [...slides, ...otherSlides].find(({ part }) => part === path)

/** One of the first of its own. */
export interface TemplateSlide extends TemplatePart {
  /** The path of its layout. */
  layout: string
  /** The XML of how its diagrams are drawn, and of its charts. */
  diagrams?: string[]
  charts?: string[]
  /** The paths of these charts. */
  chartParts?: string[]
  bars?: DrawnBar[][]
  /** The paths of pictures on it that are drawings, without a ground of their own. */
  drawings?: string[]
  /** Those of pictures with nothing but soft colours. */
  grounds?: string[]
}

/**
 * The smallest page of the template's proportions that has room for the layouts: a narrow one is higher, a flat one
 * wider. The smaller it is, the larger are the words on the real page, so a high one may be narrower than others.
 */
export function pageLike({ cx, cy }: TemplateParts['size']): Box {
  const scale = Math.max(540 / cx, 540 / cy, Math.min(640 / cx, 960 / cy))
  return { x: 0, y: 0, w: Math.round(cx * scale), h: Math.round(cy * scale) }
}

/** A master with what belongs to it. */
export interface TemplateDesign {
  /** XML; empty when the master names none. */
  theme: string
  master: TemplatePart
  layouts: TemplatePart[]
}

/** Of a chart that was embedded as a picture. */
export interface DrawnBar {
  fill: string
  stroke?: string
}

export interface TemplatePart {
  /** Its path in the package, without a leading slash. */
  part: string
  xml: string
  /** Paths of the parts it refers to, by relationship id. */
  rels: Record<string, string>
}
