import type { ContactSheet } from '../../../shared/slides/jobs'
import { decodePicture, encoded, labelFont, newCanvas } from './canvas'

/** Models see no more of a larger one. */
const sheetWidth = 1568
const gap = 12
/** For the names. */
const band = 22

/** Several pictures on one, each under its name, so that a model sees many of them for the price of few. */
export async function contactSheet({ images, labels, columns }: ContactSheet): Promise<Uint8Array> {
  const pictures = await Promise.all(images.map(bytes => decodePicture(bytes)))
  const [widest, tallest] = (['naturalWidth', 'naturalHeight'] as const).map(side =>
    Math.max(...pictures.map(picture => picture[side])),
  ) as [number, number]
  const scale = Math.min(1, ((sheetWidth - gap) / columns - gap) / Math.max(widest, tallest))
  const across = (cells: number) => gap + cells * (scale * widest + gap)
  const down = (cells: number) => gap + cells * (band + scale * tallest + gap)
  const rows = Math.ceil(pictures.length / columns)
  const pen = newCanvas({ w: across(Math.min(columns, pictures.length)), h: down(rows) }, '#E5E7EB')
  pen.font = labelFont(15, 700)
  pen.fillStyle = '#111827'
  for (const [i, picture] of pictures.entries()) {
    const [x, y] = [across(i % columns), down(Math.floor(i / columns))]
    pen.fillText(labels[i]?.slice(0, 48) ?? '', x, y + 0.7 * band, scale * widest)
    pen.drawImage(picture, x, y + band, scale * picture.naturalWidth, scale * picture.naturalHeight)
  }
  return encoded(pen, 'image/jpeg')
}
