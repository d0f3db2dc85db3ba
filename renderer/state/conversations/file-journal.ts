import { type Conversation, type SentMessage, type ToolPart, toolMeta } from '../../../shared/conversation'
import type { CommandMeta, FileChangeMeta, RewindEntry } from '../../../shared/workspace'
import { flattenParts } from './message-parts'

/** What tools did in the user's folders after a message. */
export interface FileJournal {
  /** Oldest first. */
  changes: RewindEntry[]
  /** The calls that made them. */
  ids: string[]
  /** Every path touched. */
  files: string[]
  /** Lines. */
  added: number
  removed: number
  /** Commands run meanwhile. What they did can't be taken back. */
  commands: number
}

export function fileChangesAfter(conversation: Conversation, index: number): FileJournal {
  return journalOf(workOn(conversation), conversation.messages[index]?.createdAt ?? Infinity)
}

/** For every message of the user what came after it. */
export function fileChangesOfTurns(
  conversation: Conversation,
): { message: SentMessage; index: number; since: FileJournal }[] {
  const work = workOn(conversation)
  return userTurns(conversation).map(turn => ({ ...turn, since: journalOf(work, turn.message.createdAt) }))
}

/** Also what variants did that are not shown: their changes are on the disk all the same. */
function workOn({ messages }: Conversation): ToolPart[] {
  return messages
    .flatMap(message => (message.role === 'assistant' ? message.variants : []))
    .flatMap(variant => flattenParts(variant.parts))
    .filter((part): part is ToolPart => part.type === 'tool' && (part.meta?.kind === 'fs' || part.meta?.kind === 'cmd'))
}

function journalOf(work: ToolPart[], since: number): FileJournal {
  const calls = work.filter(part => timeOf(part) > since)
  const changes = calls.flatMap(part => {
    const meta = toolMeta<FileChangeMeta>(part, 'fs')
    const entry = meta && part.status === 'done' ? rewindEntry(meta, timeOf(part)) : undefined
    return meta && entry ? [{ id: part.id, meta, entry }] : []
  })
  const entries = changes.map(({ entry }) => entry).sort((one, other) => one.at - other.at)
  return {
    changes: entries,
    ids: changes.map(({ id }) => id),
    files: [...new Set(entries.flatMap(({ path, to }) => (to ? [path, to] : [path])))],
    added: changes.reduce((sum, { meta }) => sum + (meta.added ?? 0), 0),
    removed: changes.reduce((sum, { meta }) => sum + (meta.removed ?? 0), 0),
    commands: calls.filter(part => toolMeta<CommandMeta>(part, 'cmd') && part.status !== 'denied').length,
  }
}

function timeOf(part: ToolPart): number {
  return toolMeta<FileChangeMeta>(part, 'fs')?.at ?? part.endedAt ?? part.startedAt
}

function rewindEntry(meta: FileChangeMeta, at: number): RewindEntry | undefined {
  const { op, path, to, backup, created, after, dir } = meta
  if (meta.undone || meta.error || op === 'list' || op === 'read' || op === 'search') return undefined
  if (op === 'mkdir' && !created) return undefined
  return {
    op,
    path,
    ...(to && { to }),
    ...(backup && { backup }),
    ...(created && { created }),
    ...(after && { after }),
    ...(dir && { dir }),
    at,
  }
}

/** What the user has sent, oldest first, with the place of each message. */
function userTurns({ messages }: Conversation): { message: SentMessage; index: number }[] {
  return messages.flatMap((message, index) => (message.role === 'user' && !message.notice ? [{ message, index }] : []))
}
