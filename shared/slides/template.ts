import type { Box } from './elements'

/** What the slides window needs of a PowerPoint file that a deck is to be made in. */
export interface TemplateParts extends TemplateDesign {
  /** Of a slide, in EMU. */
  size: { cx: number; cy: number }
  /** The template's further masters. */
  others: TemplateDesign[]
  slides: TemplateSlide[]
  /** Data URLs of its pictures, by their paths. */
  media: Record<string, string>
}

/** One of the slides that the file came with. */
export interface TemplateSlide extends TemplatePart {
  /** The path of its layout. */
  layout: string
  /** Its place in the file, from 1. Hidden slides count. */
  number?: number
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

export interface TemplatePart {
  /** The path in the package, without a leading slash. */
  part: string
  xml: string
  /** Paths of the parts it refers to, by relationship id. */
  rels: Record<string, string>
}
