/*
 * Flattens a conversation into one record that a text search can match. The messages are first
 * narrowed by partForMemory, then turned into entries that begin with "User:" or "Assistant:".
 * Names of files sent or made are put in square brackets after the words, so a chat can be matched
 * by them too.
 */
import { withoutMiddle } from '../../../shared/basics/values'
import { type Conversation, type Message, spokenIn } from '../../../shared/chat/conversation'
import { partForMemory } from '../../../shared/chat/part-for-memory'
import { type Answerer, answerersOf } from '../../../shared/chat/private-chat'
import { namedFilesOf } from '../../shell/data/conversations/conversation-files'

/** A conversation as one text. */
export interface ChatSearchDoc {
  id: string
  title: string
  at: number
  text: string
  /** Names of what was sent and made there. */
  files: string[]
  answerers: Answerer[]
}

export function conversationSearchDoc(conversation: Conversation, wasOn: boolean): ChatSearchDoc {
  const { id, title, updatedAt, messages } = partForMemory(conversation, wasOn)
  const text = messages.flatMap(entryOf).join('\n\n')
  const files = [...new Set(messages.flatMap(namedFilesOf).map(({ name }) => name))]
  // Takes the uncut conversation, unlike the lines above, so the answerers don't depend on what
  // was held back from the text.
  const answerers = answerersOf(conversation)
  return { id, title, at: updatedAt, text: withoutMiddle(text, 20_000, '\n…\n', 40_000), files, answerers }
}

function entryOf(message: Message): string[] {
  if (message.role === 'user') {
    const names = message.attachments?.map(({ name }) => name).join(', ')
    return [`User: ${message.text}${names ? ` [${names}]` : ''}`]
  }
  const made = namedFilesOf(message).map(({ name }) => name)
  return spokenIn(message).flatMap((one, at, all) => {
    if (one.role === 'user') return `User: ${one.text}`
    const text = withoutPictures(one.parts.map(part => (part.type === 'text' ? part.text : '')).join('')).trim()
    // Names go on the last stretch alone; an answer split by words of the user would otherwise
    // repeat them.
    const names = at === all.length - 1 && made.length > 0 ? ` [${made.join(', ')}]` : ''
    // The empty list makes flatMap drop a stretch with neither text nor names.
    return text || names ? `Assistant: ${text}${names}` : []
  })
}

/** Neither part may hold the sign that begins it: a chat full of such signs would hold up every search. */
export const withoutPictures = (text: string) => text.replace(/!\[[^[\]\n]*\]\([^()\n]*\)/g, '[image]')
