/*
 * Places PNG and JPEG pictures in a Word part. For each marked picture, addPictures reads the
 * bytes, settles a size that fits between the margins, puts the file into the package and has
 * writePicture draw the markup. The answer maps each mark to its markup; `xml` is only read, so
 * setting the markup in is left to the caller. One counter names the file, the link and the
 * drawing.
 */
import { el, namespaces, schemas, wrap } from '../../../../shared/office/write-xml'
import { translate } from '../../../../shared/texts/translate'
import { type OfficePackage, relationship } from '../../../shell/disk/office-package'
import { probeMedia, sniffMediaExtension } from '../../../shell/media/probe-media'
import { ToolInputError } from '../../tool-failure'
import type { Marked } from '../restyle/word-wishes'

interface Picture {
  id: number
  /** To its file. */
  link: string
  /** Pixels. */
  width: number
  height: number
  /** Words run around one that stands beside them. */
  beside?: string | undefined
  name?: string | undefined
}

const pictures = `${schemas}/drawingml/2006/picture`

/** For a run. */
export function writePicture({ id, link, width, height, beside, name }: Picture): string {
  // The format wants whole units, 9525 to a pixel: 160 pixels become 1524000.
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
  const none = { distT: 0, distB: 0, distL: 0, distR: 0 }
  // Without a side, the picture sits in its line like a letter. Otherwise it is anchored to its
  // paragraph and aligned within the column, with 12 pixels left free on its left and right.
  if (!beside) return wrap('w:drawing', el('wp:inline', none, extent, described, graphic))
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

/** By what the model calls it. */
export type ReadPicture = (src: string) => Promise<Uint8Array | undefined>

/**
 * The user's file may not declare these two prefixes, so each drawing brings them along.
 */
const ownNames = `xmlns:wp="${schemas}/drawingml/2006/wordprocessingDrawing" xmlns:r="${namespaces.r}"`
/** Pixels. Nobody wants a photo to fill the page of a letter unasked. */
const tallest = 280

/** Puts pictures into the user's own file. Answers what stands for each in its text. */
export async function addPictures(
  marked: readonly Marked[],
  xml: string,
  part: string,
  file: OfficePackage,
  read: ReadPicture,
): Promise<Map<Marked, string>> {
  const drawn = new Map<Marked, string>()
  const links = await file.linksOf(part)
  const ids = Array.from(xml.matchAll(/<wp:docPr\b[^<>]*? id="(\d+)"/g), ([, id]) => Number(id))
  let id = ids.reduce((most, one) => Math.max(most, one), 0)
  // Twentieths of a point divided by 15 give pixels: a page 11906 wide with margins of 1440 leaves
  // 9026, about 602 pixels. If a number isn't found, the difference is NaN and 9000 is taken,
  // which makes 600 pixels.
  const lengthIn = (name: string) => Number(new RegExp(`<w:pg(?:Sz|Mar)\\b[^<>]* w:${name}="(\\d+)`).exec(xml)?.[1])
  const room = (lengthIn('w') - lengthIn('left') - lengthIn('right') || 9000) / 15
  for (const one of marked) {
    if (!one.picture) continue
    const { src, width: wished } = one.picture
    const bytes = await read(src)
    const type = bytes && sniffMediaExtension(bytes)
    const { w = 0, h = 0 } = (bytes && probeMedia(bytes)) || {}
    if (!bytes || !type || !/^(?:png|jpg)$/.test(type) || !w || !h) {
      throw new ToolInputError(
        translate('没有图片 {0}。可以用对话里图片的编号（PNG 或 JPEG），比如 <img src="i1" width="160">', src),
      )
    }
    // A wished width is held back only by the room. Without one, a picture that is too tall
    // shrinks as well: 1200 by 800 becomes 420 by 280.
    const width = Math.min(room, wished ? wished / 15 : Math.min(w, (tallest * w) / h))
    // The counter goes up here, before the link and the markup use it.
    const name = `${part.replace(/[^/]*$/, '')}media/added${++id}-${links.length}.${type}`
    const link = `rIdPicture${id}`
    file.put(name, bytes)
    links.push({ ...relationship(link, 'image', part, name), kind: 'image', part: name })
    const markup = writePicture({ id, link, width, height: (width * h) / w })
    drawn.set(one, markup.replace('<w:drawing>', `<w:drawing ${ownNames}>`))
  }
  // Set once, after the last picture has been read, and not at all if there was none.
  if (drawn.size > 0) file.setRelationships(part, links)
  return drawn
}
