import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import type { ReadSlide } from './house-pictures'
import { type Chain, chainOf, leavesInPlace } from './inherited'
import { designsOn } from './slide-designs'

/** The slides that came with a template. Many rules ask what is on them, so they are read once for all. */
export class OwnSlides {
  readonly read: (ReadSlide & { chain: Chain })[]
  /** Each as the page of a talk that was given, for new words in the places of its own. */
  readonly designs: NamedDesign[]

  constructor(
    /** The masters that they use, with their layouts. */
    readonly sheets: TemplateDesign[],
    slides: TemplateParts['slides'],
    readonly size: TemplateParts['size'],
  ) {
    const layouts = new Set(slides.map(({ layout }) => layout))
    const chains = new Map(Array.from(layouts, layout => [layout, chainOf(layout, sheets)]))
    this.read = slides.map(slide => {
      const chain = chains.get(slide.layout) ?? { layout: [], master: [] }
      return { slide, chain, leaves: leavesInPlace(slide.xml, chain) }
    })
    this.designs = designsOn(this.read, size, sheets, slides.length - 1)
  }
}
