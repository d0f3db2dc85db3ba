import type { TemplatePart } from '../../../../../shared/slides/template'
import type { OwnShapes } from '../../../../../shared/slides/template-frames'
import type { SlideLook } from '../slide-look'

/** A drawing of an old slide, fit to be copied onto any new one. */
export function asOwnShapes({ els, xml }: Pick<SlideLook, 'els' | 'xml'>, { part, rels }: TemplatePart): OwnShapes {
  const shapes = xml.replace(/(?<=\sr:embed=")[^"]+/g, id => (rels[id] ? `tpl:${rels[id]}` : id))
  return { els, xml: shapes, slide: part }
}
