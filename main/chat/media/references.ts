import type { GenInputs } from '../../../shared/chat/generation'
import type { AttachmentStore } from '../../shell'
import type { MediaFile, ReferenceMedia } from '../generation'
import { readAttachment } from './attachments'

/** Pictures, videos and sounds that a generation starts from. */

/** Most that one generation sends. */
export const mostReferences = { images: 4, videos: 3, audios: 3 }

export function withinReferenceLimits({ images, videos, audios }: ReferenceMedia): ReferenceMedia {
  return {
    images: images.slice(0, mostReferences.images),
    videos: videos.slice(0, mostReferences.videos),
    audios: audios.slice(0, mostReferences.audios),
  }
}

export function hasReferenceMedia({ images, videos, audios }: ReferenceMedia): boolean {
  return images.length + videos.length + audios.length > 0
}

/** The stored files behind the addresses. What can't be read is left out. */
export async function readReferenceMedia(
  inputs: GenInputs | undefined,
  attachments: AttachmentStore,
  most = mostReferences,
): Promise<ReferenceMedia> {
  const read = async (kind: keyof GenInputs): Promise<MediaFile[]> => {
    const files = (inputs?.[kind] ?? []).slice(0, most[kind]).map(async address => {
      const file = await readAttachment(address, attachments).catch(() => null)
      return file && { ...file, address }
    })
    return (await Promise.all(files)).filter(file => file !== null)
  }
  return { images: await read('images'), videos: await read('videos'), audios: await read('audios') }
}

/** The user's mentions of media, such as "@图片1", without the sign that only the composer needs. */
export function dropMediaMentions(text: string): string {
  return text.replace(/@(?=(图片|视频|音频)\d)/g, '')
}
