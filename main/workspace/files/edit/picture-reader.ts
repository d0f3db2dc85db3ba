import { isTurned } from '../../../../shared/media/jpeg-exif'
import { sniffMediaExtension } from '../../../shell'
import { largestText, readGuarded } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import type { ReadPicture } from '../../office/new-word/word-picture'
import { existingToolPath } from '../../tool-path'
import type { FileToolContext } from '../file-tool'
import { fitPicture, pictureLimits } from '../make/fit-picture'

/** Finds a picture by what the model calls it: one of the chat, or a file in an open folder. */
export function pictureReader(context: FileToolContext): ReadPicture {
  const { fileOfChat, roots } = context
  const find = async (src: string) => {
    const sent = await fileOfChat(src)
    if (sent || !src) return sent?.bytes
    const place = await existingToolPath(src, roots)
    return (await statOf(place))?.isFile() ? readGuarded(place, roots, largestText) : undefined
  }
  return async src => {
    const bytes = await find(src)
    return bytes && ((await uprightPhoto(bytes, context)) ?? bytes)
  }
}

/** Word shows pixels as they are stored, which cameras leave on their side, and knows no photos of iPhones. */
async function uprightPhoto(bytes: Uint8Array, context: FileToolContext): Promise<Uint8Array | undefined> {
  if (!isTurned(bytes) && sniffMediaExtension(bytes) !== 'heic') return undefined
  return (await fitPicture(bytes, '.jpg', pictureLimits({}), context))?.bytes
}
