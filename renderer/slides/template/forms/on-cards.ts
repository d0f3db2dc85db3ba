/*
 * Weighs for each old slide how much of its content lies in filled boxes, and says yes where
 * enough slides have nearly all of it there. Title and section pages are left out, as are titles,
 * what stands at the foot, and whatever lies in the top fifth of a page.
 */
import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import { areaOf, bottomOf, liesInside, middleDown, sum } from '../../layouts/pieces/geometry'
import { frameBox, slideMapping } from '../drawing/placement'
import { child, children, rootOfSlide } from '../nodes'
import type { ExampleSlide } from '../old-slides/example-slide'
import { atFoot } from '../old-slides/slide-word'

/** Whether a house has nearly all that its finished slides say, tables and charts too, in filled boxes. */
export function hasContentOnCards(
  slides: ExampleSlide[],
  parts: Pick<TemplateParts, 'slides'>,
  page: Box,
  paper: string,
): boolean {
  const told = slides.flatMap(({ part, layout, pieces }) => {
    if (layout.type === 'title' || layout.type === 'secHead') return []
    const { k } = layout.context
    const slide = parts.slides.find(one => one.part === part)
    const shown = children(child(slide && rootOfSlide(slide), 'cSld', 'spTree'), 'graphicFrame')
    const frames = shown.map(frame => frameBox(frame, slideMapping(k)))
    const words = pieces.flatMap(piece => piece.words).filter(word => !/title/i.test(word.ph) && !atFoot.test(word.ph))
    // A table or chart has no words among the pieces, so it counts as 100 letters. With one of
    // them on bare paper and 300 letters on cards, the share is 300 / 400 = 0.75, too little.
    const contents = [
      ...frames.map(box => ({ box, weight: 100 })),
      ...words.map(({ box, text }) => ({ box, weight: text.length })),
    ].filter(({ box }) => middleDown(box) > 0.2 * page.h && bottomOf(box) < 0.93 * page.h)
    const boxes = pieces.flatMap(({ look }) => look?.els ?? []).flatMap(one => cardOf(one, page, paper) ?? [])
    const held = contents.filter(({ box }) => boxes.some(card => liesInside(box, card, 6)))
    const weightOf = (some: typeof contents) => sum(some.map(({ weight }) => weight))
    // A slide without contents gives no share at all, which also avoids dividing by zero.
    return contents.length > 0 ? weightOf(held) / weightOf(contents) : []
  })
  // Of four slides all must pass, as three are fewer than 3.2; of five, four suffice.
  return told.length >= 4 && told.filter(share => share > 0.9).length >= 0.8 * told.length
}

/** Or a smaller shape, such as an arrow. */
function cardOf(one: SlideElement, page: Box, paper: string): Box | undefined {
  if (one.t === 'draw') return areaOf(one) < 0.2 * areaOf(page) ? one : undefined
  // A see-through box, or one hardly different from the paper, is no card.
  if ((one.t !== 'rect' && one.t !== 'ellipse') || !one.fill || one.alpha) return undefined
  return colorDistance(one.fill, paper) > 8 && areaOf(one) < 0.8 * areaOf(page) ? one : undefined
}
