import type { ImageElement, SlideElement, TextElement } from '../../../../shared/slides/elements'
import { isInLogoPlace } from '../../../../shared/slides/old-pictures'
import type { TemplateParts } from '../../../../shared/slides/template'
import { areaOf, bottomOf, liesInside } from '../../layouts/pieces/geometry'
import { movedDown } from '../../layouts/pieces/shapes'
import { nodeBox, slideMapping } from '../drawing/placement'
import { nodeElements } from '../drawing/shapes'
import type { TemplateLayout } from '../layouts'
import { child, children, rootOfSlide } from '../nodes'
import { isNear } from '../old-slides/grounds/same-looks'
import { placeholderOf } from '../placeholders'

/**
 * The house's logo, where its people put it on each slide of a layout by hand: a photograph fills the page there, and would
 * hide one of the layout. On a single slide, it is one that the layout hides, or that another one shows. `under`: what lies
 * beneath these slides. `layouts`: all of their master.
 */
export function logosOn(
  slides: TemplateParts['slides'],
  under: SlideElement[],
  layout: TemplateLayout,
  layouts: TemplateLayout[],
): SlideElement[][] {
  const { context, hidden } = layout
  const drawn = slides[0] ? drawnLogoOn(slides[0], layout, layouts) : []
  const isLogo = (one: SlideElement): one is ImageElement => one.t === 'image' && isInLogoPlace(one, context.page)
  // The pages of a layout may have it beneath them already.
  const isThere = drawn.some(
    one => one.t === 'text' && under.some(other => other.t === 'text' && isNear(one, other) && isSaidBy(one, other)),
  )
  if (drawn.length > 0) return isThere ? [] : [asNew(drawn)]
  if (under.some(isLogo)) return []
  const shown = [...hidden, ...layouts.flatMap(({ deco }) => deco)]
  const isOfHouse = ({ src }: ImageElement) => shown.some(one => isLogo(one) && one.src === src)
  const [first = [], ...others] = slides.map(slide =>
    children(child(rootOfSlide(slide), 'cSld', 'spTree'), 'pic')
      .filter(picture => !placeholderOf(picture))
      .flatMap(picture => nodeElements(picture, slideMapping(context.k), { ...context, rels: slide.rels }))
      .filter(isLogo),
  )
  const isSame = (logo: ImageElement) => (other: ImageElement) => other.src === logo.src && isNear(logo, other)
  return first
    .filter(logo => (others.length > 0 ? others.every(all => all.some(isSame(logo))) : isOfHouse(logo)))
    .map(logo => asNew([logo]))
}

const isSaidBy = (one: TextElement, other: TextElement) => JSON.stringify(one.paras) === JSON.stringify(other.paras)

const asNew = (logo: SlideElement[]) => logo.map(one => ({ ...one, tpl: undefined, name: 'Logo' }))

/**
 * Drawn in shapes, with the name among them, it is known from the pages whose master shows it. The card beneath is as high as
 * the logo needs: what else stood on that was of the old talk.
 */
function drawnLogoOn(
  slide: TemplateParts['slides'][number],
  { sheets, context }: TemplateLayout,
  layouts: TemplateLayout[],
): SlideElement[] {
  const namesOn = (all: TemplateLayout['sheets']) => all.flatMap(({ tree }) => children(tree, 'grpSp').map(saidIn))
  const [own, known] = [namesOn(sheets), namesOn(layouts.flatMap(one => one.sheets))]
  const shapes = children(child(rootOfSlide(slide), 'cSld', 'spTree'))
  const isLogo = (node: Element) => {
    const said = node.localName === 'grpSp' && saidIn(node)
    return !!said && known.includes(said) && !own.includes(said)
  }
  const logo = shapes.find(isLogo)
  const mapping = slideMapping(context.k)
  const box = logo && nodeBox(logo, mapping)
  if (!logo || !box) return []
  const drawn = (node: Element) => nodeElements(node, mapping, { ...context, rels: slide.rels })
  const isCard = (one: SlideElement) =>
    one.t === 'rect' && liesInside(box, one, 0) && areaOf(one) < 0.1 * areaOf(context.page)
  const card = shapes
    .slice(0, shapes.indexOf(logo))
    .filter(node => !saidIn(node))
    .flatMap(drawn)
    .findLast(isCard)
  if (card?.t !== 'rect') return drawn(logo)
  const h = Math.min(card.h, box.h + 2 * (box.y - card.y))
  const down = bottomOf(card) - h - card.y
  return [{ ...card, h }, ...drawn(logo)].map(one => movedDown(one, down))
}

const saidIn = (node: Element) => node.textContent?.trim()
