import { readFile } from 'node:fs/promises'
import { allMessages, type Message, withoutVersions } from '../../../../shared/chat/conversation'
import {
  attachmentsIn,
  attachmentsNamedByUser,
  attachmentsOf,
  renameAttachments,
} from '../../../../shared/chat/stored-files'
import { isFile } from '../../disk/look'
import type { AttachmentStore } from '../attachments/attachment-store'

/** Also those that only a text on a card names, such as a workflow's report. */
export const allFilesIn = (messages: Message[]) => [
  ...attachmentsIn(JSON.stringify(messages)),
  ...attachmentsOf(messages),
]

/**
 * Messages with copies of what `filesIn` finds in them. `former`: those of the same conversation that are here already, whose
 * files are its own.
 */
export async function withCopies(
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
