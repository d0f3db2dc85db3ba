import type { TemplateCopy } from '../../../../shared/slides/elements'
import type { Link } from '../package/office-package'
import type { Relate, SlideLook } from '../slide/write-slides'
import { belongsToLook, withoutPast } from './forget-past'

/** Far above the ids of a slide's own shapes. */
const firstShapeId = 5000

/** The background and decorations of one of the template's slides, for a new slide. `links`: those that the parts had. */
export function copyTemplateSlide(
  { slide, xml, bg = '', colors, hidesLayout }: TemplateCopy,
  links: ReadonlyMap<string, readonly Link[]>,
  relate: Relate,
  mediaPart: (key: string) => string | undefined,
): SlideLook {
  const newIds = new Map<string, string>()
  const own = links.get(slide) ?? []
  const kept = own.filter(belongsToLook)
  function moved(xml: string): string {
    return withoutPast(xml, own, kept).replace(/(?<=\sr:(?:embed|link|id|pict)=")[^"]+/g, old => {
      const link = kept.find(({ id }) => id === old)
      const ours = link ? undefined : mediaPart(old)
      if ((link || ours) && !newIds.has(old)) newIds.set(old, relate(link?.type ?? 'image', ours ?? link?.part ?? ''))
      return newIds.get(old) ?? ''
    })
  }
  return { shapes: renumbered(moved(xml)), bg: moved(bg), colors, hidesLayout }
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
