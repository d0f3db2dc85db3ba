import type { MessageVariant } from '../../../shared/conversation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'

/** What an answer says, with the pictures and videos it made as Markdown pictures. */
export function answerText(variant: MessageVariant | undefined): string {
  const texts = variant?.parts.map(part => {
    if (part.type === 'text') return part.text
    if (part.type !== 'gen') return ''
    const title = part.kind === 'image' ? translate('图片') : translate('视频')
    return part.jobs.map(({ status, src }) => (status === 'done' && src ? `\n\n![${title}](${src})\n\n` : '')).join('')
  })
  return texts?.join('') ?? ''
}

/** An answer as the model reads it again: media as a word, and none of our own notes, should it have repeated one. */
export function mediaAsPlaceholders(answer: string): string {
  return stripAppNotes(answer).replace(markdownMedia, (_, address: string) => {
    const kind = mediaKindOf(address)
    if (kind === 'video') return translate('[视频]')
    return kind === 'audio' ? translate('[音频]') : translate('[图片]')
  })
}

/** Markdown pictures of stored or inline media. The first group is the address. */
export const markdownMedia = /!\[[^\]]*\]\(\s*<?((?:zivel-file:\/\/|data:)[^\s)>]+)>?(?:\s+"[^"]*")?\s*\)/g

function stripAppNotes(text: string): string {
  return text.replace(/\n*\[ *Tavrin *(?:记录|检查)[\s\S]*?\](?=\s*$|\n\s*\n)/g, '').trimEnd()
}
