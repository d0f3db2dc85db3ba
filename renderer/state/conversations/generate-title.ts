/*
 * Asks a light model to name a conversation and stores the cleaned reply as its title. The cached
 * conversation is checked first, then its user texts and its one complete answer become the
 * prompt. A failed call is only logged and leaves the conversation untitled.
 */
import {
  type AnswerMessage,
  activeVariant,
  type Conversation,
  type Message,
  shortTitle,
} from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'
import { modelCall, pickLightModel } from '../models/light-model'
import { modelBeside } from '../models/work-beside'
import { getStoreState } from '../renderer-store'
import { shownText, withoutWithdrawn } from '../request/history'
import { updateConversation } from './conversation-cache'

/** Names a conversation after its first complete answer, unless the user has done so. */
export async function generateTitle(convId: string): Promise<void> {
  const { settings, cache } = getStoreState()
  const conversation = cache[convId]
  if (!settings?.autoTitle || !conversation || !needsTitle(conversation)) return
  const choice = modelBeside(settings, conversation)
  const light = choice && pickLightModel(choice)
  if (!light) return
  try {
    const messages = [{ role: 'user' as const, content: titlePrompt(conversation) }]
    const title = cleanTitle(await ipcClient.chatComplete({ ...modelCall(light), messages, convId, kind: 'title' }))
    // The cache is read again because the user may have renamed the conversation while the model
    // was answering; that title stays.
    if (!title || getStoreState().cache[convId]?.titleLocked) return
    updateConversation(convId, current => ({ ...current, title, titled: true }), { meta: true, save: 'now' })
  } catch (error) {
    console.error('title generation failed', error)
  }
}

function needsTitle({ titleLocked, titled, messages }: Conversation): boolean {
  // Exactly one, so an attempt that failed is not repeated once a second answer is complete.
  return !titleLocked && !titled && messages.filter(isComplete).length === 1
}

function isComplete(message: Message): message is AnswerMessage {
  return message.role === 'assistant' && activeVariant(message)?.status === 'done'
}

function titlePrompt({ messages }: Conversation): string {
  // More than one where answers were stopped or failed.
  const sent = withoutWithdrawn(messages).filter(message => message.role === 'user')
  const reply = messages.find(isComplete)
  const files = sent.flatMap(({ attachments }) => attachments ?? []).map(({ name }) => name)
  // Empty texts add no blank lines, and file names stand in only when no message has text.
  const question = sent.flatMap(({ text }) => text || []).join('\n') || files.join(translate('、'))
  const answer = reply ? shownText(reply) : ''
  return translate(
    '请为下面这段对话起一个简短的标题，概括主题。要求：不超过 14 个字；不要引号、句末标点或任何解释；使用与用户相同的语言。只输出标题本身。\n\n用户：{0}\n\n助手：{1}',
    question.slice(0, 600),
    answer.slice(0, 600),
  )
}

/** Models like to add a label, quotes, brackets and a full stop. */
function cleanTitle(answer: string): string {
  // A reply of blank lines gives '', which generateTitle drops without marking the conversation as
  // titled.
  const line = answer.split('\n').find(text => text.trim()) ?? ''
  // Each step bares what the next one matches: 'Title: "Trip plan."' loses its label, the opening
  // quote, the closing quote and then the full stop, leaving 'Trip plan'.
  const bare = line
    .trim()
    .replace(/^(标题|title)\s*[:：]\s*/i, '')
    .replace(/^[#*\s"'“”‘’《「『【]+/, '')
    .replace(/["'“”‘’》」』】*\s]+$/, '')
    .replace(/[。.!！?？,，;；:：]+$/, '')
    .trim()
  return shortTitle(bare)
}
