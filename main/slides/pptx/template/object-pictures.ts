import { el, elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { type Link, type OfficePackage, relationship } from '../../../shell/disk/office-package'
import { presetGeometry } from '../slide/geometry'
import { type OpenPart, openPart, partOfKind, tagsOf } from './presentation'

const frame = elementPattern('p:graphicFrame')
const picture = elementPattern('p:pic')
const shapeBeside = elementPattern('v:shape')

/**
 * A part in which each embedded object is the picture that was taken of it: many logos came in so. Older programs keep
 * these pictures in a drawing beside the part.
 */
export async function openWithObjectPictures(file: OfficePackage, part: string): Promise<OpenPart> {
  const { xml, links } = await openPart(file, part)
  if (!xml.includes('<p:oleObj')) return { part, xml, links }
  const beside = await picturesBeside(file, links)
  const used = new Map<string, Link>()
  const shown = xml.replace(frame, object => {
    if (!object.includes('<p:oleObj')) return object
    const own = object.match(picture)?.at(-1)
    if (own) return own
    const shape = shapeOf(object)
    const target = beside.get(shape)
    const place = /<p:xfrm\b[^<>]*>(.*?)<\/p:xfrm>/s.exec(object)?.[1]
    if (!target || !place) return object
    const { id, type, target: path } = relationship(`object${shape}`, 'image', part, target)
    used.set(id, { id, type, target: path, kind: 'image', part: target })
    return pictureAt(place, id)
  })
  return { part, xml: shown, links: [...links, ...used.values()] }
}

/** What it is called in the drawing beside the part. */
const shapeOf = (object: string) =>
  tagsOf(object, 'p:oleObj').flatMap(attributes => attributeOf(attributes, 'spid') ?? [])[0] ?? ''

/** By the names that its shapes have there. */
async function picturesBeside(file: OfficePackage, links: Link[]): Promise<Map<string, string>> {
  const drawing = partOfKind(links, 'vmlDrawing')
  if (!drawing) return new Map()
  const [xml, pictures] = [await file.text(drawing), await file.linksOf(drawing)]
  return new Map(
    [...xml.matchAll(shapeBeside)].flatMap(([shape, , attributes = '']) => {
      const [id] = tagsOf(shape, 'v:imagedata').flatMap(image => attributeOf(image, 'o:relid') ?? [])
      const shown = pictures.find(link => link.id === id && link.kind === 'image')
      // One that has a name as its id says its number beside that.
      const name = attributeOf(attributes, 'o:spid') ?? attributeOf(attributes, 'id')
      return shown && name ? [[name, shown.part] as const] : []
    }),
  )
}

function pictureAt(place: string, id: string): string {
  return el(
    'p:pic',
    {},
    el('p:nvPicPr', {}, el('p:cNvPr', { id: 0, name: '' }), el('p:cNvPicPr'), el('p:nvPr')),
    el('p:blipFill', {}, el('a:blip', { 'r:embed': id }), el('a:stretch', {}, el('a:fillRect'))),
    el('p:spPr', {}, el('a:xfrm', {}, place), presetGeometry('rect')),
  )
}
