import type { SlideSpec } from '../../../../shared/slides/deck'
import type { DeckDesigns, DesignFrame } from '../../../../shared/slides/template-designs'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'
import type { ImportedSlide, LayoutContext } from '../context'
import { inHouseStyle } from '../free/house-style'
import { asHouseEnd } from './house-ends'
import { onPageForWords } from './house-quotes'
import { asHouseSection, asSentence } from './house-sections'

export interface HousePage {
  slide: SlideSpec
  /** What has been read out of a slide written in HTML. */
  html?: ImportedSlide
}

/** A slide as the company's own people would make it, which may be in another layout than the model's. */
export function asHousePage(
  written: HousePage,
  at: { isFirst: boolean; isLast: boolean; cover?: SlideSpec },
  { template, designs }: { template: TemplateFrames; designs?: DeckDesigns },
  context: Pick<LayoutContext, 'm' | 'theme' | 'page' | 'isLeftwards' | 'languages'>,
): HousePage {
  const usual = designOf(written.slide, designs)?.frame ?? template.content
  const { slide: styled, html } = inHouseStyle(written, usual, context.page)
  const said = designs && onPageForWords(asSentence(styled, template, designs), designs, template, context)
  const opened = designs && asHouseSection(styled, at.cover, template, designs)
  const slide = said ?? opened ?? asHouseEnd(styled, at, template, designOf(styled, designs))
  return { slide, html }
}

/** The template's design that the slide has chosen itself. */
export function designOf(slide: SlideSpec, designs: DeckDesigns | undefined): DesignFrame | undefined {
  return slide.layout === 'design' ? designs?.filled.get(slide.design) : undefined
}
