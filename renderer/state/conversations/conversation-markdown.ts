import {
  activeVariant,
  type Conversation,
  type Message,
  type MessageVariant,
  toolMeta,
  wordsShown,
} from '../../../shared/chat/conversation'
import { mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import type { DrawToolMeta } from '../../../shared/tools/tool-cards'
import { ipcClient } from '../ipc'
import { answerText, markdownMedia } from '../request/answer-text'

/** The same to open anywhere: our addresses of pictures lead nowhere outside, so the text holds the pictures themselves. */
export async function markdownToPassOn(conversation: Conversation): Promise<string> {
  const markdown = conversationToMarkdown(conversation)
  const pictures = new Map<string, string>()
  for (const [, address = ''] of markdown.matchAll(markdownMedia)) {
    if (!address.startsWith('data:') && mediaKindOf(address) === 'image' && !pictures.has(address)) {
      pictures.set(address, await dataUrlOf(address).catch(() => address)) // it may have been deleted
    }
  }
  return markdown.replace(markdownMedia, (image, address: string) =>
    image.replace(address, () => pictures.get(address) ?? address),
  )
}

async function dataUrlOf(address: string): Promise<string> {
  const response = await fetch(ipcClient.loadable(address))
  if (!response.ok) throw new Error(response.statusText)
  const blob = await response.blob()
  return new Promise((done, failed) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = failed
    reader.readAsDataURL(blob)
  })
}

/** A conversation to keep or pass on, as it is shown. */
function conversationToMarkdown({ title, messages }: Conversation): string {
  return [`# ${title}`, '', ...messages.flatMap(messageLines)].join('\n')
}

function messageLines(message: Message): string[] {
  if (message.role === 'assistant') {
    const variant = activeVariant(message)
    return [`## ${variant?.model || translate('助手')}`, '', variant ? withFigures(variant) : '', '']
  }
  const files = (message.attachments ?? []).map(({ name }) => translate('> 附件：{0}', name))
  return [translate('## 用户'), '', ...files, ...(files.length ? [''] : []), wordsShown(message), '']
}

/** The answer's words, with the figures that were drawn for it where they stand. */
function withFigures(variant: MessageVariant): string {
  const texts: string[] = []
  let from = 0
  variant.parts.forEach((part, i) => {
    const src = part.type === 'tool' && part.status === 'done' && toolMeta<DrawToolMeta>(part, 'draw')?.src
    if (!src) return
    texts.push(answerText({ ...variant, parts: variant.parts.slice(from, i) }), `![${translate('图片')}](${src})`)
    from = i + 1
  })
  texts.push(answerText({ ...variant, parts: variant.parts.slice(from) }))
  return texts.length > 1 ? texts.filter(text => text.trim()).join('\n\n') : (texts[0] ?? '')
}
