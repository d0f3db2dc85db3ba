import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import type { Link, OfficePackage } from '../../../shell/disk/office-package'
import type { Presentation } from './presentation'

/** Takes the template's own slides out, and what in its layouts, masters and settings leads to one. */
export async function deleteOldSlides(file: OfficePackage, presentation: Presentation): Promise<void> {
  for (const { kind, part } of presentation.links) if (kind === 'slide') file.delete(part)
  for (const name of file.names) if (/^ppt\/(slides|notesSlides|comments)\//i.test(name)) file.delete(name)
  for (const part of file.names) {
    const links = part === presentation.part ? [] : await file.linksOf(part)
    const others = links.filter(({ kind }) => kind !== 'slide')
    if (others.length === links.length) continue
    file.putXml(part, withoutSlideLinks(await file.text(part), links))
    file.setRelationships(part, others)
  }
}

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
