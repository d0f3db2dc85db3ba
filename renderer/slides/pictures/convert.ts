import type { JobPayload } from '../../../shared/slides/jobs'
import { decodePicture, encoded, newCanvas } from './canvas'

/** A drawing is made large enough to stay sharp; pixels are never made more. */
export async function convertToPng({ bytes, mime, max }: JobPayload<'convert'>): Promise<Uint8Array> {
  const picture = await decodePicture(bytes, mime)
  const [w, h] = [picture.naturalWidth || 1200, picture.naturalHeight || 900]
  const longer = Math.max(w, h)
  const scale = Math.min(max, mime === 'image/svg+xml' ? Math.max(2400, longer) : longer) / longer
  const pen = newCanvas({ w: w * scale, h: h * scale })
  pen.drawImage(picture, 0, 0, pen.canvas.width, pen.canvas.height)
  return encoded(pen, 'image/png')
}
