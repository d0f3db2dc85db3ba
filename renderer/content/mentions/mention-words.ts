import type { MediaKind } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'

/**
 * A message names its media as "@图片2", whatever the language of the window: the model reads it as it is. Each kind is
 * counted from 1, in the order of the attachments.
 */
const words: Record<MediaKind, string> = { image: '图片', video: '视频', audio: '音频' }

const kinds = new Map(Object.entries(words).map(([kind, word]) => [word, kind as MediaKind]))

export interface Mention {
  kind: MediaKind
  number: number
}

export function mentionOf({ kind, number }: Mention): string {
  return `@${words[kind]}${number}`
}

export function hasMentions(text: string): boolean {
  return mentionPattern.test(text)
}

/** The text cut at its mentions. */
export function splitMentions(text: string): (string | Mention)[] {
  // Every third piece is a word, and the next one its number.
  const pieces = text.split(mentionPattern)
  return pieces.flatMap((piece, i): (string | Mention)[] => {
    if (i % 3 === 0) return piece ? [piece] : []
    const kind = kinds.get(piece)
    return i % 3 === 1 && kind ? [{ kind, number: Number(pieces[i + 1]) }] : []
  })
}

const mentionPattern = /@(图片|视频|音频)(\d+)/

/** The pattern for `split`, which then gives the mentions as they are written. */
export const wholeMention = /(@(?:图片|视频|音频)\d+)/

/** What a medium is called on the screen. */
export function mediaMentionLabel({ kind, number }: Mention): string {
  return translate({ image: '图片{0}', video: '视频{0}', audio: '音频{0}' }[kind], number)
}
