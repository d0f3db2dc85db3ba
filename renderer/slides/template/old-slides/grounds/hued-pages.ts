/*
 * Looks for pages whose ground differs in colour from the usual frame's background by at least 45,
 * once among the example slides and once among the layouts, and pairs each colour with the boxes
 * near the edge and a function that gives the frame. For a slide, that function takes the boxes to
 * keep and leaves only their pictures beside the ground; for a layout it gives one ready frame
 * whatever is kept. A usual frame without a background colour yields no pages.
 */
import { colorDistance } from '../../../../../shared/slides/colors'
import type { Box, Size, SlideElement } from '../../../../../shared/slides/elements'
import { wholePage } from '../../../../../shared/slides/old-pictures'
import type { HuedPage, TemplateFrame } from '../../../../../shared/slides/template-frames'
import { areaOf, boxOf, liesInside, middleAcross, middleDown, overlapOf } from '../../../layouts/pieces/geometry'
import { isQuotationMark } from '../../../layouts/pieces/quotation'
import { layoutFrame } from '../../layout-roles'
import type { TemplateLayout } from '../../layouts'
import { frameOf } from '../example-frames'
import type { ExampleSlide } from '../example-slide'
import type { SlideLook } from '../slide-look'
import { drawnOn, hiding } from '../untitled'

/** From this share on, what lies at an edge is no logo or border. */
const mostAtEdge = 0.08

/**
 * The template's slides that stand on a colour of their own, such as that of a quote: what they keep there at the
 * page's edge, the logo above all.
 */
export function huedPages(slides: ExampleSlide[], usual: TemplateFrame): HuedPage[] {
  const paper = usual.colors?.background
  return slides.flatMap(slide => {
    const looks = slide.pieces.flatMap(({ look }) => look ?? [])
    // A rectangle over the whole page lies on the slide's background, so its colour comes first;
    // the background counts only where there is none.
    const ground = looks.find(look => look.share >= wholePage && !look.hasPicture && !!colorOf(look.els))
    const color = colorOf(ground?.els ?? (slide.bg ? [slide.bg] : []))
    const isOnOthers = (look: SlideLook) =>
      slides.some(other => other !== slide && sourcesIn(other).includes(sourceOf(look)))
    // A small picture without an edge must sit in a corner and also come back on another slide,
    // which keeps a one-off picture out.
    const atEdge = looks.filter(
      look =>
        look.hasPicture &&
        look.share < mostAtEdge &&
        look.held.length === 0 &&
        (look.edge || (isInCorner(look.box, slide.layout.context.page) && isOnOthers(look))),
    )
    if (!color || !paper || colorDistance(color, paper) < 45 || atEdge.length === 0) return []
    return [{ color, atEdge: atEdge.map(({ box }) => box), frame: pageWith(slide, ground, atEdge, usual) }]
  })
}

/**
 * The same of its layouts, which show all that they draw or nothing: those with no more than a logo and the like. The empty
 * tag for a title goes.
 */
export function huedLayouts(layouts: TemplateLayout[], usual: TemplateFrame): HuedPage[] {
  const paper = usual.colors?.background
  return layouts.flatMap(layout => {
    const { page } = layout.context
    const isWhole = (one: SlideElement) => one.t === 'rect' && liesInside(page, one, 2)
    const ground = layout.deco.find(isWhole) ?? layout.bg
    const color = colorOf(ground ? [ground] : [])
    const shown = layout.deco.filter(one => one !== ground)
    const tags = shown.filter(isEmptyTag(shown, page))
    const drawn = shown.filter(one => !tags.includes(one))
    const atEdge = drawn.flatMap(one => ('h' in one && areaOf(one) < mostAtEdge * areaOf(page) ? boxOf(one) : []))
    if (!color || !paper || colorDistance(color, paper) < 45) return []
    // One element that is large, or has no height, leaves atEdge shorter than drawn, and the whole
    // layout drops out. A layout with nothing but tags passes, with no boxes.
    if (shown.length === 0 || atEdge.length < drawn.length || drawn.some(isQuotationMark)) return []
    const { part, name, under } = layoutFrame(layout, 'blank')
    const plain = { part, name, under, role: 'blank' as const, theme: usual.theme, colors: usual.colors }
    const frame = tags.length > 0 ? { ...plain, ...withoutTags(plain, layout, tags) } : plain
    return [{ color, atEdge, isWhole: true, frame: () => frame }]
  })
}

/** A plain one with nothing on it. */
const isEmptyTag = (drawn: SlideElement[], page: Size) => (one: SlideElement) =>
  one.t === 'rect' &&
  one.h > 0.05 * page.h &&
  one.w > 3 * one.h &&
  one.w < 0.9 * page.w &&
  !drawn.some(other => other !== one && 'h' in other && areaOf(overlapOf(other, one)) > 0)

function withoutTags(frame: TemplateFrame, layout: TemplateLayout, tags: SlideElement[]) {
  const drawn = drawnOn(layout)
  // Compared by content, as the same element may come from drawnOn as another object.
  const isTag = (one: SlideElement) => tags.some(tag => JSON.stringify(tag) === JSON.stringify(one))
  const gone = drawn.flatMap(({ look }) => (look?.els.every(isTag) ? look : []))
  return hiding(frame, gone, drawn, { slide: layout.part, id: `${layout.part} without tag` })
}

const pageWith =
  (slide: ExampleSlide, ground: SlideLook | undefined, atEdge: SlideLook[], usual: TemplateFrame) =>
  (kept: Box[]): TemplateFrame => {
    // Boxes are matched as objects: the caller must hand back those it got in atEdge, since an
    // equal copy finds nothing.
    const looks = [...(ground ? [ground] : []), ...atEdge.filter(({ box }) => kept.includes(box))]
    const { part, name, under, copy } = frameOf({ ...slide, looks })
    // The places in atEdge go into the id, so each choice has its own: keeping the first and the
    // third ends in 0 2.
    const id = `${slide.part} hued ${kept.map(box => atEdge.findIndex(one => one.box === box)).join(' ')}`
    return { part, name, under, role: 'blank', theme: usual.theme, colors: usual.colors, copy: copy && { ...copy, id } }
  }

const sourceOf = ({ els }: SlideLook) => els.map(one => (one.t === 'image' ? one.src : '')).join()
const sourcesIn = ({ pieces }: ExampleSlide) => pieces.flatMap(({ look }) => (look?.hasPicture ? sourceOf(look) : []))

/**
 * On a page of 960 by 540, the middle must lie left of 192 or right of 768, and above 135 or below
 * 405.
 */
function isInCorner(box: Box, page: Box): boolean {
  const [x, y] = [middleAcross(box) / page.w, middleDown(box) / page.h]
  return Math.abs(x - 0.5) > 0.3 && Math.abs(y - 0.5) > 0.25
}

/**
 * Only a lone rectangle in one opaque colour has an answer; a second element, a gradient or some
 * transparency gives undefined.
 */
function colorOf([one, ...others]: SlideElement[]): string | undefined {
  return one?.t === 'rect' && others.length === 0 && !one.grad && (one.alpha ?? 1) === 1 ? one.fill : undefined
}
