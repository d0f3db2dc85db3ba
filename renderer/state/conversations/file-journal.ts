import { type Conversation, type SentMessage, type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import type { CommandMeta, FileChangeMeta, RewindEntry } from '../../../shared/workspace'
import { allAnswers, callKey, flattenParts } from './message-parts'

/** What tools did in the user's folders after a message. */
export interface FileJournal {
  /** Oldest first. */
  changes: RewindEntry[]
  /** The calls that made them, by their keys, each with the path that it is about. */
  calls: { key: string; path: string }[]
  /** Every file touched, by the path that it had first. */
  files: string[]
  /** Commands run meanwhile. What they did can't be taken back. */
  commands: number
}

export function fileChangesAfter(conversation: Conversation, index: number): FileJournal {
  const since = conversation.messages[index]?.createdAt ?? Infinity
  const calls = workOn(conversation).filter(part => timeOf(part) > since)
  const changes = changesBy(calls)
  const entries = changes.map(({ entry }) => entry).sort((one, other) => one.at - other.at)
  return {
    changes: entries,
    calls: changes.map(({ key, entry: { path } }) => ({ key, path })),
    files: [...lastTouches(entries).keys()],
    commands: calls.filter(part => toolMeta<CommandMeta>(part, 'cmd') && part.status !== 'denied').length,
  }
}

/**
 * The calls whose changes are gone when one is taken back, by their keys: a file that is as it was before lacks all that
 * came later, too.
 */
export function goneWith(call: ToolPart, conversation: Conversation | undefined): Set<string> {
  const { op = 'read', path } = toolMeta<FileChangeMeta>(call, 'fs') ?? {}
  const later = (conversation && contentChanges.includes(op) ? changesBy(workOn(conversation)) : []).filter(
    ({ entry }) => entry.path === path && entry.at > timeOf(call) && [...contentChanges, 'delete'].includes(entry.op),
  )
  return new Set([callKey(call), ...later.map(({ key }) => key)])
}

const contentChanges: FileChangeMeta['op'][] = ['write', 'edit']

/** A message that the user has sent. */
export interface UserTurn {
  message: SentMessage
  /** The message's place in the conversation. */
  index: number
  /** How many files were touched after it. */
  filesAfter: number
}

/** Oldest first. */
export function userTurns(conversation: Conversation): UserTurn[] {
  const entries = changesBy(workOn(conversation)).map(({ entry }) => entry)
  const times = [...lastTouches(entries.sort((one, other) => one.at - other.at)).values()]
  return conversation.messages.flatMap((message, index) => {
    if (message.role !== 'user' || message.notice) return []
    return [{ message, index, filesAfter: times.filter(time => time > message.createdAt).length }]
  })
}

/** All calls of a conversation, also of answers that are not shown: their changes are on the disk all the same. */
function workOn({ messages }: Conversation): ToolPart[] {
  return allAnswers(messages)
    .flatMap(variant => flattenParts(variant.parts))
    .filter((part): part is ToolPart => part.type === 'tool' && (part.meta?.kind === 'fs' || part.meta?.kind === 'cmd'))
}

function changesBy(calls: ToolPart[]): { key: string; entry: RewindEntry }[] {
  return calls.flatMap(part => {
    const meta = toolMeta<FileChangeMeta>(part, 'fs')
    const entry = meta && part.status === 'done' ? rewindEntry(meta, timeOf(part)) : undefined
    return entry ? [{ key: callKey(part), entry }] : []
  })
}

/** When each file was touched last, the oldest change first. One that was moved is the same file still. */
function lastTouches(entries: RewindEntry[]): Map<string, number> {
  const firstPaths = new Map<string, string>()
  const touches = new Map<string, number>()
  for (const { path, to, at } of entries) {
    const file = firstPaths.get(path) ?? path
    touches.set(file, at)
    firstPaths.delete(path)
    if (to) firstPaths.set(to, file)
  }
  return touches
}

function timeOf(part: ToolPart): number {
  return toolMeta<FileChangeMeta>(part, 'fs')?.at ?? part.endedAt ?? part.startedAt
}

function rewindEntry(meta: FileChangeMeta, at: number): RewindEntry | undefined {
  const { op, path, to, backup, created, after, mark, dir } = meta
  if (meta.undone || meta.error || op === 'list' || op === 'read' || op === 'search') return undefined
  if (op === 'mkdir' && !created) return undefined
  return {
    op,
    path,
    ...(to && { to }),
    ...(backup && { backup }),
    ...(created && { created }),
    ...(after && { after }),
    ...(mark && { mark }),
    ...(dir && { dir }),
    at,
  }
}
