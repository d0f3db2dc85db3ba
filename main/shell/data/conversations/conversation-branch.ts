import { randomUUID } from 'node:crypto'
import type { ConversationBranch } from '../../../../shared/channels/conversations'
import { type Conversation, type Message, withoutVersions } from '../../../../shared/chat/conversation'
import { withFirst } from '../../../../shared/chat/first-messages'
import { attachmentsOf } from '../../../../shared/chat/stored-files'
import { translate } from '../../../../shared/texts/translate'
import type { AttachmentStore } from '../attachments/attachment-store'
import { allFilesIn, withCopies } from './copied-files'

/**
 * A new conversation with the messages before `before`, and that message's text and attachments to edit. It gets copies
 * of all its attachments, so that each of the two can be deleted without the other losing any.
 */
export async function branchOf(
  conversation: Conversation,
  before: string,
  store: AttachmentStore,
): Promise<ConversationBranch | null> {
  const position = conversation.messages.findIndex(message => message.id === before)
  if (position < 0) return null
  // Other versions stay where they are.
  const shown = conversation.messages.slice(0, position + 1).map(withoutVersions)
  const messages = await withCopies(shown, allFilesIn, store)
  const edited = messages.pop()
  const { text = '', attachments: atts = [] } = edited?.role === 'user' ? edited : {}
  return { conv: goOnFrom(conversation, messages), text, atts }
}

/**
 * An imported conversation that has gone another way than the one that is here, as a second one. `former`: the messages of
 * that second one which are here already, whose files are its own.
 */
export async function besideItsOrigin(
  conversation: Conversation,
  former: Message[],
  store: AttachmentStore,
): Promise<Conversation> {
  const messages = await withCopies(conversation.messages, allFilesIn, store, former)
  return { ...conversation, messages, title: translate('{0}（分支）', conversation.title), titleLocked: true }
}

/**
 * An imported conversation that may name files of another one here, as branches do that were made elsewhere. It gets copies
 * of those that would go with it. `former`: its messages that are here already, whose files are its own.
 */
export async function withoutSharedFiles(
  conversation: Conversation,
  former: Message[],
  store: AttachmentStore,
): Promise<Conversation> {
  return { ...conversation, messages: await withCopies(conversation.messages, attachmentsOf, store, former) }
}

function goOnFrom(conversation: Conversation, messages: Message[]): Conversation {
  const { title, modelRef, systemPrompt, folders, projectId, noMemory, memoryWasOff, power, research } = conversation
  const { summary, folds, learnedUpTo } = withFirst(conversation, messages)
  const now = Date.now()
  return {
    id: randomUUID().replaceAll('-', '').slice(0, 20),
    title: translate('{0}（分支）', title),
    createdAt: now,
    updatedAt: now,
    messages,
    titleLocked: true,
    titled: true,
    ...{ modelRef, systemPrompt, folders, projectId, noMemory, memoryWasOff, power, research },
    ...{ summary, folds, learnedUpTo },
  }
}
