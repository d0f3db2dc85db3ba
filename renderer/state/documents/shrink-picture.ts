import { translate } from '../../../shared/texts/translate'

/** No model looks at more. */
const longestSide = 2048

/**
 * A picture at most that large. `extension` tells what it is now, when it had to be written anew. Fails for what is no
 * picture: a service would refuse it, and with it every later message of the conversation.
 */
export async function shrinkPicture(file: File): Promise<{ bytes: Uint8Array; extension?: 'png' | 'jpg' }> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error(translate('无法读取这张图片'))
  })
  const isUsual = usualStart.test(String.fromCharCode(...new Uint8Array(await file.slice(0, 12).arrayBuffer())))
  const mayMove = isUsual && file.type === 'image/gif'
  const smaller = mayMove ? undefined : await redrawn(picture, file.type, !isUsual).catch(() => undefined)
  picture.close()
  if (!smaller) return { bytes: new Uint8Array(await file.arrayBuffer()) } // animated, small enough, or beyond the page
  const extension = smaller.type === 'image/png' ? 'png' : 'jpg'
  return { bytes: new Uint8Array(await smaller.arrayBuffer()), extension }
}

/** Of PNG, JPEG, GIF and WebP. The web is full of newer formats under their names, which services refuse. */
const usualStart = /^(\x89PNG|\xff\xd8|GIF8|RIFF.{4}WEBP)/s

async function redrawn(picture: ImageBitmap, type: string, always: boolean): Promise<Blob | undefined> {
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height))
  if (scale === 1 && !always) return undefined
  const canvas = new OffscreenCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale))
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.convertToBlob({ type: type === 'image/png' ? 'image/png' : 'image/jpeg', quality: 0.9 })
}
