import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import type { Link } from '../../../shell/disk/office-package'

/** A click or hover that jumps, or a slide in the list of a view. The same name, with more in it, is a whole slide. */
const slideReference = elementPattern('a:hlink(?:Click|Hover|MouseOver)|p:sld(?=[^<>]*/>)')

/** The slide that a link of the template leads to is gone, or one of the deck's has its name now. */
export function withoutSlideLinks(xml: string, links: readonly Link[]): string {
  const toSlides = new Set(links.filter(({ kind }) => kind === 'slide').map(({ id }) => id))
  if (toSlides.size === 0) return xml
  return xml.replace(slideReference, (element, _, attributes: string) =>
    toSlides.has(attributeOf(attributes, 'r:id') ?? '') ? '' : element,
  )
}
