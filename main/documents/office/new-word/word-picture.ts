/*
 * Builds the markup that puts one picture into a Word run. The picture is wrapped in a graphic,
 * which stands in the line like a letter or, with `beside`, is anchored to the column so that text
 * flows around it. Both ways share the same size, description and graphic.
 */
import { el, namespaces, schemas, wrap } from '../../../../shared/office/write-xml'

interface Picture {
  id: number
  /** To its file. */
  link: string
  /** Pixels. */
  width: number
  height: number
  /** Words run around one that stands beside them. */
  beside?: string | undefined
  /**
   * Becomes the description, while the name that Word lists is made from the id.
   */
  name?: string | undefined
}

const pictures = `${schemas}/drawingml/2006/picture`
/**
 * Declared on the drawing itself, so that it doesn't depend on the prefixes of the document around
 * it.
 */
const own = { 'xmlns:r': namespaces.r, 'xmlns:wp': `${schemas}/drawingml/2006/wordprocessingDrawing` }

/** For a run. */
export function writePicture({ id, link, width, height, beside, name }: Picture): string {
  // A pixel, at 96 to the inch, is 9525 of the format's units: 100 pixels give 952500.
  const [cx, cy] = [width, height].map(length => Math.round(length * 9525))
  const known = { id, name: `Picture ${id}`, descr: name || undefined }
  const shown = el(
    'pic:pic',
    { 'xmlns:pic': pictures },
    wrap('pic:nvPicPr', el('pic:cNvPr', known), '<pic:cNvPicPr/>'),
    wrap('pic:blipFill', el('a:blip', { 'r:embed': link }), '<a:stretch><a:fillRect/></a:stretch>'),
    wrap(
      'pic:spPr',
      wrap('a:xfrm', '<a:off x="0" y="0"/>', el('a:ext', { cx, cy })),
      '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>',
    ),
  )
  const graphic = el('a:graphic', { 'xmlns:a': namespaces.a }, el('a:graphicData', { uri: pictures }, shown))
  const extent = el('wp:extent', { cx, cy })
  const described = el('wp:docPr', known)
  // LibreOffice leaves some room beside a picture in a line, unless it is told not to.
  const none = { ...own, distT: 0, distB: 0, distL: 0, distR: 0 }
  if (!beside) return wrap('w:drawing', el('wp:inline', none, extent, described, graphic))
  // The format fixes the order of these children. At the sides, 114300 units keep text 12 pixels
  // away.
  return wrap(
    'w:drawing',
    el(
      'wp:anchor',
      {
        ...{ ...none, distL: 114300, distR: 114300, simplePos: 0, relativeHeight: id },
        ...{ behindDoc: 0, locked: 0, layoutInCell: 1, allowOverlap: 1 },
      },
      '<wp:simplePos x="0" y="0"/>',
      el('wp:positionH', { relativeFrom: 'column' }, wrap('wp:align', beside)),
      '<wp:positionV relativeFrom="paragraph"><wp:posOffset>0</wp:posOffset></wp:positionV>',
      extent,
      '<wp:wrapSquare wrapText="bothSides"/>',
      described,
      graphic,
    ),
  )
}
