import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { ConversationBranch } from '../../../../shared/channels/conversations'
import { type Conversation, type Message, withoutVersions } from '../../../../shared/chat/conversation'
import { withFirst } from '../../../../shared/chat/first-messages'
import {
  attachmentsIn,
  attachmentsNamedByUser,
  attachmentsOf,
  renameAttachments,
} from '../../../../shared/chat/stored-files'
import { translate } from '../../../../shared/texts/translate'
import { isFile } from '../../disk/look'
import type { AttachmentStore } from '../attachments/attachment-store'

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
  const messages = await withOwnFiles(shown, store)
  const edited = messages.pop()
  const { text = '', attachments: atts = [] } = edited?.role === 'user' ? edited : {}
  return { conv: goOnFrom(conversation, messages), text, atts }
}

/** An imported conversation that has gone another way than the one that is here, as a second one. */
export async function besideItsOrigin(conversation: Conversation, store: AttachmentStore): Promise<Conversation> {
  const messages = await withOwnFiles(conversation.messages, store)
  return { ...conversation, messages, title: translate('{0}（分支）', conversation.title), titleLocked: true }
}

/**
 * An imported conversation that may name files of another one here, as branches of earlier versions did. It gets copies of
 * those that would go with it. `former`: its messages that are here already, whose files are its own.
 */
export async function withoutSharedFiles(
  conversation: Conversation,
  former: Message[],
  store: AttachmentStore,
): Promise<Conversation> {
  const own = new Set(attachmentsOf(former))
  const others = attachmentsOf(conversation.messages).filter(name => !own.has(name))
  return { ...conversation, messages: await withCopies(conversation.messages, others, store) }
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

/** Also of files that only a text on a card names, such as a workflow's report. */
function withOwnFiles(messages: Message[], store: AttachmentStore): Promise<Message[]> {
  return withCopies(messages, [...attachmentsIn(JSON.stringify(messages)), ...attachmentsOf(messages)], store)
}

async function withCopies(messages: Message[], files: string[], store: AttachmentStore): Promise<Message[]> {
  const notTheirs = attachmentsNamedByUser(messages)
  const copies = await copiesOf(new Set(files.filter(name => !notTheirs.has(name))), store)
  if (copies.size === 0) return messages
  const copyOf = (name: string) => copies.get(name) ?? name // one that is gone stays named as it is
  return JSON.parse(JSON.stringify(messages), (key, value) => {
    if (typeof value !== 'string') return value
    return key === 'file' || key === 'mask' ? copyOf(value) : renameAttachments(value, copyOf)
  })
}

/** All or none: a file that the two shared would go with the first of them that is deleted. */
async function copiesOf(names: Set<string>, store: AttachmentStore): Promise<Map<string, string>> {
  const copies = new Map<string, string>()
  try {
    for (const name of names) {
      if (isFile(store.attachmentPath(name) ?? '')) copies.set(name, await store.copyAttachment(name))
    }
    // A deck's file names its template.
    for (const copy of copies.values()) {
      const text = copy.endsWith('.json') ? await readFile(store.attachmentPath(copy) ?? '', 'utf8') : ''
      const renamed = renameAttachments(text, name => copies.get(name) ?? name)
      if (renamed !== text) await store.replaceAttachment(copy, renamed)
    }
    return copies
  } catch (error) {
    for (const copy of copies.values()) store.deleteAttachment(copy)
    throw error
  }
}
