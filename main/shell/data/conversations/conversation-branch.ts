import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { ConversationBranch } from '../../../../shared/channels/conversations'
import { allMessages, type Conversation, type Message, withoutVersions } from '../../../../shared/chat/conversation'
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

/** Also those that only a text on a card names, such as a workflow's report. */
const allFilesIn = (messages: Message[]) => [...attachmentsIn(JSON.stringify(messages)), ...attachmentsOf(messages)]

async function withCopies(
  given: Message[],
  filesIn: (messages: Message[]) => string[],
  store: AttachmentStore,
  former: Message[] = [],
): Promise<Message[]> {
  const messages = withNames(given, formerNames(given, former))
  const notToCopy = new Set([...attachmentsNamedByUser(messages), ...attachmentsOf(former)])
  return withNames(messages, await copiesOf(new Set(filesIn(messages).filter(name => !notToCopy.has(name))), store))
}

/** Where the messages that are here have copies: what these are copies of may be gone since. */
function formerNames(messages: Message[], former: Message[]): Map<string, string> {
  const here = new Map(filesByOwner(former))
  const names = filesByOwner(messages).flatMap(([id, theirs]) => {
    const ours = here.get(id) ?? []
    return theirs.length === ours.length ? theirs.map((name, i): [string, string] => [name, ours[i] ?? name]) : []
  })
  return new Map(names.filter(([theirs, ours]) => theirs !== ours))
}

/** By the ids of sent messages and of variants: these stay as they are when further versions and variants are added. */
function filesByOwner(messages: Message[]): [id: string, files: string[]][] {
  return allMessages(messages).flatMap((one): [string, string[]][] =>
    one.role === 'user'
      ? [[one.id, attachmentsOf([withoutVersions(one)])]]
      : one.variants.map(variant => [variant.id, attachmentsOf([{ ...one, variants: [variant] }])]),
  )
}

function withNames(messages: Message[], names: Map<string, string>): Message[] {
  if (names.size === 0) return messages
  const nameOf = (name: string) => names.get(name) ?? name // one that is gone stays named as it is
  return JSON.parse(JSON.stringify(messages), (key, value) => {
    if (typeof value !== 'string') return value
    return key === 'file' || key === 'mask' ? nameOf(value) : renameAttachments(value, nameOf)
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
