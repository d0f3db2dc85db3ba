import type { ContentPart, ProviderMessage } from '../../../shared/chat'
import { translate } from '../../../shared/texts/translate'

/** The messages for a model that can't see: it is told how many pictures there were. */
export function stripImages(messages: ProviderMessage[]): ProviderMessage[] {
  return messages.map(message => {
    if (message.role !== 'user' || typeof message.content === 'string') return message
    const others = message.content.filter(({ type }) => type !== 'image_url')
    const left = message.content.length - others.length
    if (left === 0) return message
    const note: ContentPart = { type: 'text', text: translate('[用户附了 {0} 张图片，但当前模型无法查看图片]', left) }
    return { ...message, content: [...others, note] }
  })
}
