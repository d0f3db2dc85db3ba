import { activeVariant, type Conversation, type Message } from '../../../shared/conversation'
import { translate } from '../../../shared/texts/translate'
import { answerText } from '../request/answer-text'

/** A conversation to keep or pass on, as it is shown. */
export function conversationToMarkdown({ title, messages }: Conversation): string {
  return [`# ${title}`, '', ...messages.flatMap(messageLines)].join('\n')
}

function messageLines(message: Message): string[] {
  if (message.role === 'assistant') {
    const variant = activeVariant(message)
    return [`## ${variant?.model || translate('助手')}`, '', answerText(variant), '']
  }
  const files = (message.attachments ?? []).map(({ name }) => translate('> 附件：{0}', name))
  return [translate('## 用户'), '', ...files, ...(files.length ? [''] : []), message.text, '']
}
