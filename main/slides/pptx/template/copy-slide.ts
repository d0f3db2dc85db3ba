import type { TemplateCopy } from '../../../../shared/slides/template'
import type { Link } from '../../../shell/disk/office-package'
import type { Relate } from '../slide/write-slides'
import { withoutSlideLinks } from './old-slides'

/** Far above the ids of a slide's own shapes. */
const firstShapeId = 5000

/** The background and decorations of one of the template's slides, whose relationships were `links`, for a new slide. */
export function copyTemplateSlide(
  copy: TemplateCopy,
  links: readonly Link[],
  relate: Relate,
): { bg: string; shapes: string } {
  const newIds = new Map<string, string>()
  function newId(old: string): string {
    const link = links.find(({ id, kind }) => id === old && kind !== 'slide')
    if (link && !newIds.has(old))
      newIds.set(old, relate(link.type, link.external ? link.target : link.part, link.external))
    return newIds.get(old) ?? ''
  }
  const moved = (xml: string) => withoutSlideLinks(xml, links).replace(/(?<=\sr:(?:embed|link|id|pict)=")[^"]+/g, newId)
  return { shapes: renumbered(moved(copy.xml)), bg: moved(copy.bg ?? '') }
}

/** Connectors go on holding to their shapes. */
function renumbered(xml: string): string {
  const ids = new Map<string, string>()
  let next = firstShapeId
  return xml
    .replace(/(<p:cNvPr\b[^>]*?\sid=")(\d+)/g, (_, start: string, old: string) => {
      ids.set(old, String(next))
      return `${start}${next++}`
    })
    .replace(
      /(<a:(?:st|end)Cxn\b[^>]*?\sid=")(\d+)/g,
      (_, start: string, old: string) => `${start}${ids.get(old) ?? old}`,
    )
}
