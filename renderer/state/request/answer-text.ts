import type { MessageVariant } from '../../../shared/chat/conversation'
import type { GenPart } from '../../../shared/chat/generation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'

/** What an answer says, with the pictures and videos it made as Markdown pictures. After other work, and where it was taken up again, it begins a new paragraph. */
export function answerText(variant: Pick<MessageVariant, 'parts'> | undefined): string {
  let said = ''
  let worked = false
  for (const part of variant?.parts ?? []) {
    if (part.type === 'text' && part.text) {
      said += worked && /\S$/.test(said) && /^\S/.test(part.text) ? `\n\n${part.text}` : part.text
      worked = false
    } else if (part.type === 'gen') said += madeMedia(part)
    else if (part.type === 'tool' || part.type === 'resume') worked = true
  }
  return said
}

/** Stands for an answer without a word: strict services refuse an empty one, and each later request with it. */
export const noAnswerNote = () => translate('[这一轮没有写出回答]')

function madeMedia({ kind, jobs }: GenPart): string {
  const title = kind === 'image' ? translate('图片') : translate('视频')
  return jobs.map(({ status, src }) => (status === 'done' && src ? `\n\n![${title}](${src})\n\n` : '')).join('')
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
  return text
    .replace(/\n*\[ *Tavrin *(?:: *(?:\(\w+\) *)?)?(?:记录|检查|record)[\s\S]*?\](?=\s*$|\n\s*\n)/g, '')
    .trimEnd()
}
