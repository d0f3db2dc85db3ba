import type { Box, ImageElement, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import { readPicture } from '../drawing/paint'
import type { PartContext } from '../drawing/theme'
import { child, children, firstOf, type Node, rootOf } from '../nodes'
import { placeholderOf } from '../placeholders'

const fillOf = (shape: Node) => child(shape, 'blipFill') ?? child(shape, 'spPr', 'blipFill')

/** It can show another picture in place of its own. */
export const holdsPicture = (shape: Element | undefined): boolean =>
  !!shape && !placeholderOf(shape) && !!child(fillOf(shape), 'blip')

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
}

/** Such pictures are drawn as if they were the template's, and are none of its own. */
export const showing =
  (pictures: ImageElement[]) =>
  (element: SlideElement): SlideElement => {
    const picture = element.t === 'image' && pictures.find(({ src }) => element.src === `tpl:${src}`)
    return picture ? { ...element, src: picture.src, alt: picture.alt } : element
  }

/** A picture in its place, cut as the first of these slides that shows it has it. */
export function shownIn(
  slides: TemplateParts['slides'],
  picture: string,
  place: Box,
  context: PartContext,
): ImageElement | undefined {
  const fills = slides.flatMap(({ xml, rels }) => {
    const pictures = children(child(rootOf(xml), 'cSld', 'spTree'), 'pic')
    return pictures.flatMap(one => readPicture(child(one, 'blipFill'), { ...context, rels }) ?? [])
  })
  const fill = fills.find(({ part }) => part === picture)
  return fill && { t: 'image', name: 'Picture', ...place, src: `tpl:${picture}`, ...fill.look }
}
