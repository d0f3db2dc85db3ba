import type { Size } from '../../../shared/slides/elements'

export type Pen = OffscreenCanvasRenderingContext2D

/** A canvas of at least one pixel, transparent unless it is given a ground. */
export function newCanvas({ w, h }: Size, ground?: string): Pen {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(w)), Math.max(1, Math.round(h)))
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) throw new Error('could not draw the page')
  pen.imageSmoothingQuality = 'high'
  if (ground) {
    pen.fillStyle = ground
    pen.fillRect(0, 0, canvas.width, canvas.height)
  }
  return pen
}

export async function encoded({ canvas }: Pen, type: 'image/png' | 'image/jpeg'): Promise<Uint8Array> {
  const blob = await canvas.convertToBlob({ type, quality: 0.86 })
  return new Uint8Array(await blob.arrayBuffer())
}

export async function decodePicture(bytes: Uint8Array, type: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }))
  await picture.decode().finally(() => URL.revokeObjectURL(picture.src))
  return picture
}

export function labelFont(size: number, weight: number): string {
  return `${weight} ${size}px "Segoe UI", "Microsoft YaHei", sans-serif`
}
