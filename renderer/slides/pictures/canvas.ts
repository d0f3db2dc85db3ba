import { asciiBytes } from '../../../shared/basics/bytes'
import type { Size } from '../../../shared/slides/elements'
import type { JobPayload } from '../../../shared/slides/jobs'

export type Pen = CanvasRenderingContext2D

/** A canvas of at least one pixel, transparent unless it is given a ground. */
export function newCanvas({ w, h }: Size, ground?: string): Pen {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(w))
  canvas.height = Math.max(1, Math.round(h))
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) throw new Error('could not draw the page')
  pen.imageSmoothingQuality = 'high'
  if (ground) {
    pen.fillStyle = ground
    pen.fillRect(0, 0, canvas.width, canvas.height)
  }
  return pen
}

/** At once: where a page is busy, Chromium lets a blob wait for seconds until it has nothing else to do. */
export function encoded({ canvas }: Pen, type: 'image/png' | 'image/jpeg'): Uint8Array<ArrayBuffer> {
  const [, base64 = ''] = canvas.toDataURL(type, 0.86).split(',')
  return asciiBytes(atob(base64))
}

/** Without its type, a picture is known by its bytes, but for SVG. */
export async function decodePicture(bytes: Uint8Array, type = 'image/png'): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }))
  await picture.decode().finally(() => URL.revokeObjectURL(picture.src))
  return picture
}

/** A Chinese face lacks letters such as "ś", and would set their accents apart. */
export function labelFont(size: number, weight: number): string {
  return `${weight} ${size}px "Segoe UI", "Helvetica Neue", Arial, "Microsoft YaHei", sans-serif`
}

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
