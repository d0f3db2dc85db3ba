/*
 * Gathers the pictures and videos that earlier answers made, as content parts keyed by the id of
 * the answer. It walks back from the last user message, so the newest work is served first, and
 * two running counts carry over from answer to answer to decide how large a picture is or whether
 * it is left out.
 */
import { activeVariant, type MessageVariant } from '../../../shared/chat/conversation'
import type { VideoFacts } from '../../../shared/media/media-item'
import { programPicture, videoFactsParts } from '../../../shared/media/video-facts-parts'
import { ownNote } from '../../../shared/model-texts/own-notes'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import type { ContentPart } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { markdownMedia } from './answer-text'
import type { HistoryMessage } from './history'

/** Newer pictures are shown larger, and old ones not at all. */
const pictureSizes = [...Array(4).fill(1024), ...Array(8).fill(384)]

/** What a model that looks at its own work is shown again, by the answer that made it. It goes before the next message. */
export function reshownMedia(window: HistoryMessage[]): Map<string, ContentPart[]> {
  const shown = new Map<string, ContentPart[]>()
  const lastAsked = window.findLastIndex(message => message.role === 'user')
  let pictures = 0
  let videos = 0
  // Without a user message the index is -1, and the clamp to 0 then gives an empty walk. The slice
  // is a copy, so reversing it leaves the window as it was.
  for (const message of window.slice(0, Math.max(0, lastAsked)).reverse()) {
    if (message.role !== 'assistant') continue
    const made = madeMediaOf(activeVariant(message))
    // With 3 pictures already counted, an answer with 3 more reads sizes 3 to 5: 1024, 384, 384.
    // From the thirteenth on there is no size, and the picture is dropped.
    const again = made.pictures
      .map((url, i) => ({ url, size: pictureSizes[pictures + i] }))
      .filter((picture): picture is { url: string; size: number } => picture.size !== undefined)
      .map(({ url, size }) => programPicture(url, size))
    const parts: ContentPart[] = again.length
      ? [
          {
            type: 'text',
            text: ownNote(translate('[Tavrin：你上一条回答做出来的图片（{0} 张，按顺序）：]', again.length)),
          },
          ...again,
        ]
      : []
    made.videos.forEach((facts, i) => {
      const label =
        made.videos.length > 1
          ? translate('你上一条回答做出来的视频 {0}', i + 1)
          : translate('你上一条回答做出来的视频')
      // Just one video in the whole walk gets 512: the first of the newest answer that has any.
      parts.push(...videoFactsParts(facts, label, videos + i === 0 ? 512 : 0))
    })
    // Dropped pictures count too, so older answers can't slip back under the limit.
    pictures += made.pictures.length
    videos += made.videos.length
    if (parts.length)
      shown.set(
        message.id,
        parts.map(part => ({ ...part, _tavrin: true })),
      )
  }
  return shown
}

function madeMediaOf(variant: MessageVariant | undefined): { pictures: string[]; videos: VideoFacts[] } {
  const pictures: string[] = []
  const videos: VideoFacts[] = []
  for (const part of variant?.parts ?? []) {
    if (part.type === 'text') {
      const addresses = [...part.text.matchAll(markdownMedia)].map(([, address = '']) => address)
      pictures.push(...addresses.filter(one => one.startsWith('zivel-file:') && mediaKindOf(one) === 'image'))
    }
    // Parts of other types give an empty list. A finished job that isn't of an image part is kept
    // only if it has facts.
    for (const { status, src, facts } of part.type === 'gen' ? part.jobs : []) {
      if (status !== 'done' || !src) continue
      if (part.type === 'gen' && part.kind === 'image') pictures.push(src)
      else if (facts) videos.push(facts)
    }
  }
  return { pictures, videos }
}
