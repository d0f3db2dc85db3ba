import { isTurned } from '../../../shared/media/jpeg-exif'
import { isLong, piecesOfLong, scaleOfLong } from '../../../shared/media/long-picture'
import { translate } from '../../../shared/texts/translate'
import { bytesOf } from './bytes-of'

export interface SmallPicture {
  bytes: Uint8Array<ArrayBuffer>
  /** What it is now, when it had to be written anew. */
  extension?: 'png' | 'jpg'
  pages?: number
}

/** No model looks at more. */
const longestSide = 2048

/**
 * A picture at most that large. `extension` tells what it is now, when it had to be written anew. Fails for what is no
 * picture: a service would refuse it, and with it every later message of the conversation.
 */
export async function shrinkPicture(file: File): Promise<SmallPicture> {
  const start = await bytesOf(file.slice(0, 65_536))
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error(translate('无法读取这张图片'))
  })
  const isUsual = usualStart.test(String.fromCharCode(...start.subarray(0, 12)))
  const mayMove = isUsual && file.type === 'image/gif'
  const always = !isUsual || isTurned(start) // most models see the pixels as they are stored: sideways
  const pages = isLong(picture) ? piecesOfLong(picture) : undefined
  const smaller = mayMove ? undefined : await redrawn(picture, file.type, always).catch(() => undefined)
  picture.close()
  if (!smaller) return { bytes: await bytesOf(file), pages } // animated, small enough, or beyond the page
  const extension = smaller.type === 'image/png' ? 'png' : 'jpg'
  return { bytes: new Uint8Array(await smaller.arrayBuffer()), extension, pages }
}

/** How PNG, JPEG, GIF and WebP begin. The web is full of newer formats under their names, which services refuse. */
const usualStart = /^(\x89PNG|\xff\xd8|GIF8|RIFF.{4}WEBP)/s

async function redrawn(picture: ImageBitmap, type: string, always: boolean): Promise<Blob | undefined> {
  const scale = isLong(picture)
    ? scaleOfLong(picture)
    : Math.min(1, longestSide / Math.max(picture.width, picture.height))
  if (scale === 1 && !always) return undefined
  const canvas = new OffscreenCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale))
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.convertToBlob({ type: type === 'image/png' ? 'image/png' : 'image/jpeg', quality: 0.9 })
}
