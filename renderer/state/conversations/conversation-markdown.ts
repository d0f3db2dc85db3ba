/*
 * Turns a conversation into Markdown and cuts it at the addresses of its pictures, so that whoever
 * takes the pieces can put real pictures there. Messages become lines, and the lines one text,
 * which is then searched for media. Within an answer, drawn figures are worked in first; films and
 * sounds are then replaced by names, as the result can show only pictures.
 */
import type { TextWithPictures } from '../../../shared/channels/application'
import {
  activeVariant,
  type Conversation,
  type Message,
  type MessagePart,
  spokenIn,
  toolMeta,
  wordsShown,
} from '../../../shared/chat/conversation'
import { promptStart } from '../../../shared/chat/generation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import type { DrawToolMeta } from '../../../shared/tools/tool-cards'
import { answerText, markdownMedia } from '../request/answer-text'

/** A conversation to keep or pass on, as it is shown. */
export function conversationToMarkdown({ title, messages }: Conversation): TextWithPictures {
  const markdown = [`# ${title}`, '', ...messages.flatMap(messageLines)].join('\n')
  const pieces: TextWithPictures = []
  let from = 0
  for (const { 0: medium, 1: address = '', index } of markdown.matchAll(markdownMedia)) {
    // What is skipped stays in the text: from does not move, so the next slice takes it along.
    if (address.startsWith('data:') || mediaKindOf(address) !== 'image') continue
    // For "![a](x.png)" found at 10, the address starts at 15. The piece before it ends with the
    // opening bracket, and the one after it begins with the closing one.
    const place = index + medium.indexOf(address)
    pieces.push(markdown.slice(from, place), { picture: address })
    from = place + address.length
  }
  return [...pieces, markdown.slice(from)]
}

function messageLines(message: Message): string[] {
  if (message.role === 'user') {
    const files = (message.attachments ?? []).map(({ name }) => translate('> 附件：{0}', name))
    return [translate('## 用户'), '', ...files, ...(files.length ? [''] : []), wordsShown(message), '']
  }
  const model = activeVariant(message)?.model || translate('助手')
  const said = spokenIn(message).map(one =>
    one.role === 'user'
      ? { by: translate('## 用户'), text: one.text }
      : { by: `## ${model}`, text: withFilmsNamed(withFigures(one.parts), one.parts) },
  )
  // Before and after what the user has added there may be no word.
  return said.flatMap(({ by, text }) => (text || said.length === 1 ? [by, '', text, ''] : []))
}

/** The answer's words, with the figures that were drawn for it where they stand. */
function withFigures(parts: MessagePart[]): string {
  const texts: string[] = []
  let from = 0
  parts.forEach((part, i) => {
    const src = part.type === 'tool' && part.status === 'done' && toolMeta<DrawToolMeta>(part, 'draw')?.src
    if (!src) return
    texts.push(answerText({ parts: parts.slice(from, i) }), `![${translate('图片')}](${src})`)
    // Steps over the figure's own part, so that the next stretch of text starts behind it.
    from = i + 1
  })
  texts.push(answerText({ parts: parts.slice(from) }))
  return texts.length > 1 ? texts.filter(text => text.trim()).join('\n\n') : (texts[0] ?? '')
}

/** No text can hold a film or a sound: what it shows, or is called, stands for it. */
function withFilmsNamed(markdown: string, parts: MessagePart[]): string {
  const prompts = new Map(
    parts.flatMap(part => (part.type === 'gen' ? part.jobs.map(({ src }) => [src, promptStart(part.prompt)]) : [])),
  )
  return markdown.replace(markdownMedia, (medium, address: string) => {
    const kind = mediaKindOf(address)
    if (kind !== 'video' && kind !== 'audio') return medium
    // Without a prompt, or with an empty one, the name is what stands between "![" and "]".
    const name = prompts.get(address) || medium.slice(2, medium.indexOf(']'))
    return translate(kind === 'video' ? '[视频：{0}]' : '[音频：{0}]', name)
  })
}
