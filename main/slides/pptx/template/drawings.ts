import type { Size } from '../../../../shared/slides/elements'
import type { TemplateParts, TemplateSlide } from '../../../../shared/slides/template'

/** Bytes for each point of a picture: areas of one colour take next to none, and a photograph more than one. */
const mostOfDrawing = 0.7

/** In a JPEG, a beam of light or a gradient takes less than this, and all that can be recognised five times as much. */
const mostOfGround = 0.03

/** With the paths of its drawings and soft grounds, which the file doesn't tell from photographs. */
export function withDrawings(slide: TemplateSlide, media: TemplateParts['media']): TemplateSlide {
  const parts = [...new Set(Object.values(slide.rels))]
  const [drawings, grounds] = [isDrawing, isSoft].map(is => parts.filter(part => is(media[part])))
  return { ...slide, ...(drawings?.length && { drawings }), ...(grounds?.length && { grounds }) }
}

function isSoft(url = ''): boolean {
  if (!url.startsWith('data:image/jpeg')) return false
  const bytes = Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
  const { w, h } = sizeOfJpeg(bytes)
  return w * h > 0 && bytes.length < mostOfGround * w * h
}

/** Each of its parts begins with its kind and its length. */
function sizeOfJpeg(bytes: Buffer): Size {
  for (let at = 2; at + 9 < bytes.length && bytes[at] === 0xff; at += 2 + bytes.readUInt16BE(at + 2)) {
    const kind = bytes[at + 1] ?? 0
    if (kind >= 0xc0 && kind <= 0xc2) return { w: bytes.readUInt16BE(at + 7), h: bytes.readUInt16BE(at + 5) }
  }
  return { w: 0, h: 0 }
}

function isDrawing(url = ''): boolean {
  if (url.startsWith('data:image/svg')) return true
  if (!isSeenThrough(url)) return false
  const head = headOf(url)
  const bytes = 0.75 * (url.length - url.indexOf(','))
  return bytes < mostOfDrawing * head.readUInt32BE(16) * head.readUInt32BE(20)
}

/** Of a PNG, its head says whether it has more than colours. */
export function isSeenThrough(url = ''): boolean {
  const kind = url.startsWith('data:image/png') ? headOf(url)[25] : 0
  return kind === 4 || kind === 6
}

const headOf = (url: string) => Buffer.from(url.slice(url.indexOf(',') + 1).slice(0, 40), 'base64')
