import { type Box, type ImageElement, inPlace, type SlideElement } from '../../../../shared/slides/elements'
import { movedPath } from '../../../../shared/slides/paths'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, boxOf, liesInside, overlapOf } from '../../layouts/pieces/geometry'
import { housePanel } from '../../layouts/pieces/plates'
import { readLine, readPicture } from '../drawing/paint'
import { nodeBox, slideMapping } from '../drawing/placement'
import { clipIn, nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { child, children, descendants, firstOf, type Node, placeholderMark, rootOf } from '../nodes'

const fillOf = (shape: Node) => child(shape, 'blipFill') ?? child(shape, 'spPr', 'blipFill')

/** It can show another picture in place of its own. */
export const holdsPicture = (shape: Element | undefined): boolean => !!child(fillOf(shape), 'blip')

/** Puts a new picture in place of a shape's own: with its frame, and under all that lies over it. */
export function withPicture(shape: Element, { src, alt, crop = [0, 0, 0, 0] }: ImageElement, subject: string): void {
  const fill = fillOf(shape)
  const blip = child(fill, 'blip')
  const embed = [...(blip?.attributes ?? [])].find(({ name }) => name.endsWith(':embed'))
  if (!fill || !blip || !embed) return
  embed.value = src
  firstOf(children(shape), head => child(head, 'cNvPr'))?.setAttribute('descr', alt || subject)
  // The old one's colours, its drawing and what was cut off it.
  for (const old of [...children(blip), ...children(fill, 'srcRect', 'stretch', 'tile')]) old.remove()
  const make = (name: string) => shape.ownerDocument.createElementNS(blip.namespaceURI, `a:${name}`)
  const [seen, stretch] = [make('srcRect'), make('stretch')]
  for (const [i, side] of ['l', 't', 'r', 'b'].entries())
    seen.setAttribute(side, String(Math.round(100_000 * (crop[i] ?? 0))))
  stretch.append(make('fillRect'))
  blip.after(seen, stretch)
  if (src.startsWith(inPlace)) withoutFrame(shape)
}

/** What is drawn in its place brings its own outline. */
function withoutFrame(shape: Element): void {
  placeholderMark(shape)?.remove()
  child(shape, 'style')?.remove()
  for (const look of children(child(shape, 'spPr'))) if (!/^(xfrm|blipFill)$/.test(look.localName)) look.remove()
}

/** Such pictures are drawn as if they were the template's, and are none of its own. */
export const showing =
  (pictures: ImageElement[]) =>
  (element: SlideElement): SlideElement => {
    const picture = element.t === 'image' && pictures.find(({ src }) => element.src === `tpl:${src}`)
    return picture ? { ...element, src: picture.src, alt: picture.alt } : element
  }

/** As the first of these slides that has a picture in this place cuts it, with the line around that. */
export function framedOn(
  slides: TemplateParts['slides'],
  place: Box,
  context: PartContext,
): Pick<PlaceLook, 'clip' | 'rim'> {
  const pictures = slides.flatMap(slide => children(child(rootOf(slide.xml), 'cSld', 'spTree'), 'pic'))
  const isThere = (box: Box | undefined) => !!box && Math.hypot(box.x - place.x, box.y - place.y) < 2
  const picture = pictures.find(one => isThere(nodeBox(one, slideMapping(context.k))))
  const settings = child(picture, 'spPr')
  const clip = settings && clipIn(settings, place, context)
  const line = clip && readLine(settings, child(picture, 'style'), context)
  const segs = movedPath(clip ?? [], place.x, place.y)
  return { clip, ...(line && { rim: { t: 'path', ...place, segs, stroke: line.col.c, strokeW: line.w } }) }
}

/** A house's own picture, with what stands on it for words. */
export const asShownIn = (
  slides: TemplateParts['slides'],
  picture: string,
  place: Pick<PlaceLook, 'outer' | 'clip'>,
  context: PartContext,
): Pick<PlaceLook, 'housePicture' | 'panels'> => ({
  housePicture: shownIn(slides, picture, place, context),
  panels: panelsOn(slides, picture, context),
})

/**
 * What its people drew on such a picture for the words that stand there: these couldn't be read on the picture itself. A line
 * from edge to edge, which goes on from page to page, would be covered by it.
 */
function panelsOn(slides: TemplateParts['slides'], picture: string, context: PartContext): SlideElement[] {
  const { page } = context
  return slides.flatMap(({ xml, rels }) => {
    const shapes = children(child(rootOf(xml), 'cSld', 'spTree'))
    const shown = { ...context, rels }
    const at = shapes.findIndex(one => readPicture(child(one, 'blipFill'), shown)?.part === picture)
    const over = shapes.slice(at + 1)
    const panels: Box[] = []
    const holdsWords = (panel: Box, from: number) =>
      over.slice(from + 1).some(one => {
        const box = nodeBox(one, slideMapping(context.k))
        // Without a box of its own, it stands where its layout has it, as the new words do.
        return !!child(one, 'txBody') && saysSomething(one) && (!box || liesInside(box, panel, 8))
      })
    return at < 0
      ? []
      : over.flatMap((one, i) => {
          if (saysSomething(one) || !/^(sp|cxnSp)$/.test(one.localName)) return []
          const drawn = nodeElements(one, slideMapping(context.k), shown)
          const isPanel = (el: SlideElement) =>
            'h' in el && el.t !== 'text' && areaOf(overlapOf(el, page)) > 0.08 * areaOf(page) && holdsWords(el, i)
          const isAcross = (el: SlideElement) => boxOf(el).w > 0.98 * page.w && boxOf(el).h < 0.04 * page.h
          return drawn.flatMap(el => {
            const isOfPanel = isPanel(el) || panels.some(panel => isEdgeOf(boxOf(el), panel))
            if (isOfPanel) panels.push(boxOf(el))
            const name = isOfPanel ? housePanel : isAcross(el) && 'Rule'
            return name ? { ...el, tpl: undefined, name } : []
          })
        })
  })
}

/** A bar in the house's colour along one of its sides. */
const isEdgeOf = (bar: Box, panel: Box) =>
  liesInside(bar, panel, 2) &&
  ((bar.h > 0.98 * panel.h && bar.w < 0.05 * panel.w) || (bar.w > 0.98 * panel.w && bar.h < 0.05 * panel.h))

const saysSomething = (shape: Element) => descendants(shape, 't').some(({ textContent }) => textContent?.trim())

/** A picture in its place, cut as the first of these slides that shows it has it. */
function shownIn(
  slides: TemplateParts['slides'],
  picture: string,
  { outer, clip }: Pick<PlaceLook, 'outer' | 'clip'>,
  context: PartContext,
): ImageElement | undefined {
  const fills = slides.flatMap(({ xml, rels }) => {
    const pictures = children(child(rootOf(xml), 'cSld', 'spTree'), 'pic')
    return pictures.flatMap(one => readPicture(child(one, 'blipFill'), { ...context, rels }) ?? [])
  })
  const fill = fills.find(({ part }) => part === picture)
  return fill && { t: 'image', name: 'Picture', ...outer, src: `tpl:${picture}`, ...fill.look, clip }
}
