import {
  type Conversation,
  type Message,
  type MessagePart,
  type MessageVariant,
  type SentMessage,
  type ToolPart,
  toolMeta,
} from '../../../shared/chat/conversation'
import type { CommandMeta, FileChangeMeta, RewindEntry } from '../../../shared/workspace'
import { callKey, flattenParts, isUndone } from './message-parts'

/** What tools did in the user's folders after a message. */
export interface FileJournal {
  /** Oldest first. */
  changes: RewindEntry[]
  /** The calls that made them, by their keys, each with the path that it is about. */
  calls: { key: string; path: string }[]
  /** Every file touched, by the path that it had first. */
  files: string[]
  /** Commands run meanwhile. Only what they have overwritten can be taken back. */
  commands: number
}

export function fileChangesAfter({ messages }: Conversation, index: number): FileJournal {
  const work = workIn(messages)
  const after = work.steps.filter(isAfter(work, index))
  const changes = changesBy(after)
  return {
    changes: withUndone(
      changes.map(({ entry }) => entry),
      work.steps,
    ),
    calls: changes.map(({ call, entry: { path } }) => ({ key: callKey(call), path })),
    files: [...lastTouches(changes).keys()],
    commands: after.filter(({ call }) => toolMeta<CommandMeta>(call, 'cmd') && call.status !== 'denied').length,
  }
}

/** What a call has changed, and what is to stay undone when that is taken back. */
export function changesOf(call: ToolPart, conversation: Conversation | undefined): RewindEntry[] {
  const changes = entriesOf({ call, index: 0, at: timeOf(call) })
  if (!conversation) return changes
  const { steps } = workIn(conversation.messages)
  return withUndone(changes, steps, movesIn(steps, true))
}

/** Oldest first, with the edits of the same files that the user has taken back by themselves: older copies still have them. */
function withUndone(changes: RewindEntry[], steps: Step[], moves = movesIn(steps, false)): RewindEntry[] {
  const undone = steps.flatMap(step => {
    const meta = toolMeta<FileChangeMeta>(step.call, 'fs')
    const { op, path, undoneAt } = meta ?? {}
    const isMeant = isUndone(step.call) && undoneAt && op === 'edit' && changes.some(change => change.path === path)
    return isMeant ? madeBy(step).map(entry => ({ ...entry, undoneAt })) : []
  })
  return [...changes, ...undone].map(change => atItsPlace(change, moves)).sort((a, b) => a.at - b.at)
}

interface Move {
  from: string
  to: string
  at: number
}

/**
 * One that the user has taken back is two. `standing`: also the others, which a rewind takes back itself. Those that no list
 * shows are never taken back.
 */
function movesIn(steps: Step[], standing: boolean): Move[] {
  const moves = steps.flatMap((step): Move[] => {
    const { call, at } = step
    const command = toolMeta<CommandMeta>(call, 'cmd')
    const { undone, undoneAt } = toolMeta<FileChangeMeta>(call, 'fs') ?? command ?? {}
    const unlisted = (command?.moved ?? []).map(({ path: from, to }) => ({ from, to, at }))
    const made = madeBy(step).flatMap(({ path: from, to }) => (to ? { from, to, at } : []))
    if (!undone) return standing ? [...unlisted, ...made] : unlisted
    const back = made.toReversed().map(({ from, to }) => ({ from: to, to: from, at: undoneAt ?? at }))
    return undoneAt ? [...unlisted, ...made, ...back] : unlisted
  })
  return moves.sort((a, b) => a.at - b.at)
}

/** What was changed may have been moved since, by itself or with its folder. */
function atItsPlace(change: RewindEntry, moves: Move[]): RewindEntry {
  if (change.op === 'move' || change.op === 'delete') return change
  const { path, real: before = path, at } = change
  const real = moves
    .filter(move => move.at > at)
    .reduce((place, { from, to }) => (isIn(place, from) ? to + place.slice(from.length) : place), before)
  return real === before ? change : { ...change, real }
}

const isIn = (path: string, folder: string) => path.startsWith(folder) && /^(?:$|[\\/])/.test(path.slice(folder.length))

/**
 * The calls whose changes are gone when one is taken back, by their keys: a file that is as it was before lacks all that
 * came later, too. `whole`: the paths of those.
 */
export function goneWith(
  call: ToolPart,
  conversation: Conversation | undefined,
  whole: ReadonlySet<string>,
): Set<string> {
  const key = callKey(call)
  const { steps } = workIn(conversation?.messages ?? [])
  const changes = changesBy(steps)
  const place = changes.findIndex(one => callKey(one.call) === key)
  const later = place < 0 ? [] : changes.slice(place)
  const own = later.filter(one => callKey(one.call) === key).map(({ entry }) => entry)
  const moves = movesIn(steps, true)
  const placeOf = (change: RewindEntry) => atItsPlace(change, moves).real ?? change.path
  const places = new Set(own.filter(({ path }) => whole.has(path)).map(placeOf))
  for (const { to } of own) if (to) places.delete(to) // what was done to it since has gone back with it
  const isGone = ({ entry }: Change) => places.has(placeOf(entry)) && ['write', 'edit', 'delete'].includes(entry.op)
  const left = new Set(later.filter(one => !isGone(one)).map(one => callKey(one.call))) // a command may change several
  return new Set([key, ...later.map(one => callKey(one.call)).filter(other => !left.has(other))])
}

/** A message that the user has sent. */
export interface UserTurn {
  message: SentMessage
  /** The message's place in the conversation. */
  index: number
  /** How many files were touched after it. */
  filesAfter: number
}

/** Oldest first. */
export function userTurns({ messages }: Conversation): UserTurn[] {
  const work = workIn(messages)
  const touches = [...lastTouches(changesBy(work.steps)).values()]
  return messages.flatMap((message, index) => {
    if (message.role !== 'user' || message.notice) return []
    return [{ message, index, filesAfter: touches.filter(isAfter(work, index)).length }]
  })
}

/** A call that changed files or ran a command. */
interface Step {
  call: ToolPart
  /** The place of its message. */
  index: number
  /** Never before what stands above it: the computer's clock may have been set back since. */
  at: number
}

interface Work {
  /** Oldest first. */
  steps: Step[]
  /** By the places of the messages. */
  sentAt: number[]
}

/** All calls of a conversation, also of answers that are not shown: their changes are on the disk all the same. */
function workIn(messages: Message[], since = 0): Work {
  const steps: Step[] = []
  const sentAt: number[] = []
  let latest = since
  for (const [index, message] of messages.entries()) {
    latest = Math.max(latest, message.createdAt)
    sentAt.push(latest)
    if (message.role === 'user') {
      const elsewhere = (message.versions ?? []).flatMap(([, ...after]) => workIn(after, latest).steps)
      steps.push(...elsewhere.map(step => ({ ...step, index })))
      continue
    }
    for (const answer of message.variants) {
      const own = stepsOf(answer, index, latest)
      steps.push(...own)
      const ends = own.flatMap(({ call, at }) => (answer.parts.includes(call) ? at : [])) // an agent's may come later
      latest = Math.max(latest, answer.finishedAt ?? 0, ...ends)
    }
  }
  return { steps: steps.sort((one, other) => one.at - other.at), sentAt }
}

/** Calls are begun in the order in which they stand, though some end before others. */
function stepsOf({ parts }: MessageVariant, index: number, since: number): Step[] {
  const steps: Step[] = []
  let earliest = since
  let lastStart = 0
  for (const part of parts) {
    if (part.type !== 'tool') continue
    if (part.startedAt < lastStart) earliest = Math.max(earliest, ...steps.map(({ at }) => at))
    lastStart = part.startedAt
    for (const call of flattenParts([part]).filter(isWork))
      steps.push({ call, index, at: Math.max(earliest, timeOf(call)) })
  }
  return steps
}

const isWork = (part: MessagePart): part is ToolPart =>
  part.type === 'tool' && (part.meta?.kind === 'fs' || part.meta?.kind === 'cmd')

/** What stands below a message, and what agents of earlier answers did later. */
function isAfter({ sentAt }: Work, place: number) {
  const { [place]: since = Number.POSITIVE_INFINITY } = sentAt
  return ({ index, at }: Step) => (index >= place && place >= 0) || at > since
}

interface Change extends Step {
  entry: RewindEntry
}

function changesBy(steps: Step[]): Change[] {
  return steps.flatMap(step => entriesOf(step).map(entry => ({ ...step, entry })))
}

const entriesOf = (step: Step) => (isUndone(step.call) ? [] : madeBy(step))

/** Also what was taken back since. A command may fail, and have overwritten files all the same. */
function madeBy({ call, at }: Step): RewindEntry[] {
  const { changes = [] } = toolMeta<CommandMeta>(call, 'cmd') ?? {}
  if (changes.length > 0) return changes.map(change => ({ ...change, at }))
  const meta = toolMeta<FileChangeMeta>(call, 'fs')
  const entry = meta && call.status === 'done' ? rewindEntry(meta, at) : undefined
  return entry ? [entry] : []
}

/** The last change of each file, the oldest first. One that was moved is the same file still. */
function lastTouches(changes: Change[]): Map<string, Change> {
  const firstPaths = new Map<string, string>()
  const touches = new Map<string, Change>()
  for (const change of changes) {
    const { path, to } = change.entry
    const file = firstPaths.get(path) ?? path
    touches.set(file, change)
    firstPaths.delete(path)
    if (to) firstPaths.set(to, file)
  }
  return touches
}

function timeOf(part: ToolPart): number {
  const [change] = toolMeta<CommandMeta>(part, 'cmd')?.changes ?? []
  return change?.at ?? toolMeta<FileChangeMeta>(part, 'fs')?.at ?? part.endedAt ?? part.startedAt
}

function rewindEntry(meta: FileChangeMeta, at: number): RewindEntry | undefined {
  const { op, path, to, real, backup, created, after, mark, dir, newFolder } = meta
  if (meta.error || op === 'list' || op === 'read' || op === 'search') return undefined
  if (op === 'mkdir' && !created) return undefined
  return {
    op,
    path,
    ...(to && { to }),
    ...(real && { real }),
    ...(backup && { backup }),
    ...(created && { created }),
    ...(after && { after }),
    ...(mark && { mark }),
    ...(dir && { dir }),
    ...(newFolder && { newFolder }),
    at,
  }
}
