import type { ImageElement, SlideElement } from '../../../../shared/slides/elements'
import { isInLogoPlace } from '../../../../shared/slides/old-pictures'
import type { TemplateParts } from '../../../../shared/slides/template'
import { slideMapping } from '../drawing/placement'
import { nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { child, children, rootOfSlide } from '../nodes'
import { isNear } from '../old-slides/grounds/same-looks'
import { placeholderOf } from '../placeholders'

/**
 * The house's logo, where its people put it on each slide of a layout by hand: a photograph fills the page there, and would
 * hide one of the layout. `under`: what lies beneath these slides.
 */
export function logosOn(slides: TemplateParts['slides'], under: SlideElement[], context: PartContext): ImageElement[] {
  const isLogo = (one: SlideElement): one is ImageElement => one.t === 'image' && isInLogoPlace(one, context.page)
  if (slides.length < 2 || under.some(isLogo)) return []
  const [first = [], ...others] = slides.map(slide =>
    children(child(rootOfSlide(slide), 'cSld', 'spTree'), 'pic')
      .filter(picture => !placeholderOf(picture))
      .flatMap(picture => nodeElements(picture, slideMapping(context.k), { ...context, rels: slide.rels }))
      .filter(isLogo),
  )
  const isSame = (logo: ImageElement) => (other: ImageElement) => other.src === logo.src && isNear(logo, other)
  return first
    .filter(logo => others.every(all => all.some(isSame(logo))))
    .map(logo => ({ ...logo, tpl: undefined, name: 'Logo' }))
}
