import { commonest } from '../../../shared/basics/commonest'
import { colorOfChannels } from '../../../shared/slides/colors'
import type { Size } from '../../../shared/slides/elements'
import type { PictureInk } from '../../../shared/slides/template-designs'
import { spanOf } from '../layouts/pieces/geometry'
import { newCanvas } from './canvas'

const longestSide = 160

/** None where the picture can't be read, or is blank. */
export async function inkOfPicture(address: string): Promise<PictureInk | undefined> {
  const picture = new Image()
  picture.src = address
  const isRead = await picture.decode().then(
    () => true,
    () => false,
  )
  if (!isRead) return undefined
  const [w, h] = [picture.naturalWidth || 1, picture.naturalHeight || 1]
  const scale = longestSide / Math.max(w, h)
  const pen = newCanvas({ w: w * scale, h: h * scale })
  const { width, height } = pen.canvas
  pen.drawImage(picture, 0, 0, width, height)
  return inkIn(pen.getImageData(0, 0, width, height).data, { w: width, h: height })
}

/** What differs from the corner of a small picture, which is transparent or has the colour of its ground. */
export function inkIn(pixels: ArrayLike<number>, { w, h }: Size): PictureInk | undefined {
  const channels = (at: number) => {
    const [red = 0, green = 0, blue = 0, alpha = 0] = [0, 1, 2, 3].map(i => pixels[4 * at + i])
    return [...[red, green, blue].map(value => (value * alpha) / 255), alpha]
  }
  const ground = channels(0)
  const isInk = Array.from({ length: w * h }, (_, at) =>
    channels(at).some((value, i) => Math.abs(value - (ground[i] ?? 0)) > 100),
  )
  const isInkAt = (x: number, y: number) => x >= 0 && x < w && !!isInk[y * w + x]
  const inked = isInk.flatMap((is, at) => (is ? { at, x: at % w, y: Math.floor(at / w), w: 1, h: 1 } : []))
  const box = spanOf(inked)
  const [color] = commonest(inked.map(({ at }) => colorOfChannels(channels(at).slice(0, 3))))
  if (!box || !color) return undefined
  const rim = inked.flatMap(({ x, y }) =>
    [isInkAt(x - 1, y), isInkAt(x + 1, y), isInkAt(x, y - 1), isInkAt(x, y + 1)].filter(is => !is),
  )
  // Steps along a slanted rim are longer than that is, and a line has two rims.
  const length = (Math.PI / 4) * (rim.length / 2)
  return {
    color,
    stroke: inked.length / length / Math.max(box.w, box.h),
    share: { w: box.w / w, h: box.h / h },
  }
}
