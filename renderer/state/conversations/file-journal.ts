import {
  type Conversation,
  type Message,
  type MessagePart,
  type MessageVariant,
  type SentMessage,
  type ToolPart,
  toolMeta,
} from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { CommandMeta, FileChangeMeta, PutBackResult, RewindEntry } from '../../../shared/workspace'
import { isIn, type Move, wayOf } from './file-moves'
import { callKey, flattenParts, isUndone } from './message-parts'

/** What tools did in the user's folders after a message. */
export interface FileJournal {
  /** Oldest first. */
  changes: RewindEntry[]
  /** Names them, as `changeKey`, each with the path that it is about. */
  keys: { key: string; path: string }[]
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
    keys: changes.map(({ call, entry }) => ({ key: changeKey(call, entry), path: entry.path })),
    files: [...lastTouches(changes).keys()],
    commands: after.filter(({ call }) => toolMeta<CommandMeta>(call, 'cmd') && call.status !== 'denied').length,
  }
}

/** What a call has changed, how that was moved since, and what is to stay undone when it is taken back. */
export function changesOf(call: ToolPart, conversation: Conversation | undefined): RewindEntry[] {
  const changes = entriesOf({ call, index: 0, at: timeOf(call) })
  if (!conversation) return changes
  const { steps } = workIn(conversation.messages)
  const moves = movesIn(steps, true)
  const since = new Set(
    changes.flatMap(change => wayFrom(change, changes, moves).moves.flatMap(({ entry }) => entry ?? [])),
  )
  return withUndone([...changes, ...[...since].map(move => ({ ...move, stays: true as const }))], steps)
}

/**
 * What a call has changed that waits until later moves and deletions are taken back: it was moved on, went with its folder, or
 * another file lies in its place or with it.
 */
export function heldByMoves(call: ToolPart, conversation: Conversation | undefined): PutBackResult['skipped'] {
  const moves = movesIn(workIn(conversation?.messages ?? []).steps, true)
  const changes = entriesOf({ call, index: 0, at: timeOf(call) })
  const isHeld = (change: RewindEntry) => {
    const { path, to, at } = change
    const { place, gone } = wayFrom(change, changes, moves)
    const places = to ? [path, to] : gone ? [place] : []
    const isThere = (move: Move, i: number) => {
      const other = move.at > at && move.entry && move.to ? wayOf(move.to, move.at, moves.slice(i + 1)) : undefined
      return other && !other.gone && places.some(one => isIn(other.place, one))
    }
    const wentWithFolder = gone && !gone.to && gone.from !== place
    return (to && place !== to) || wentWithFolder || moves.some(isThere)
  }
  return changes.filter(isHeld).map(({ path }) => ({ path, why: translate('要先撤销之后的移动或删除') }))
}

/** What has become of the file of a change since. One that the same call has moved is followed from there. */
function wayFrom({ path, real = path, to, at }: RewindEntry, changes: RewindEntry[], moves: Move[]) {
  const later = moves.filter(move => move.at > at)
  if (to) return wayOf(to, at, later)
  return wayOf(real, at, changes.some(move => move.to && move.path === path) ? [] : moves)
}

/** Oldest first, with the edits that the user has taken back by themselves: older copies still have them. */
function withUndone(changes: RewindEntry[], steps: Step[]): RewindEntry[] {
  const moves = movesIn(steps, false)
  const isMeant = ({ op, undoneAt }: RewindEntry) => undoneAt && op === 'edit' && changes.length > 0
  const undone = steps.flatMap(madeBy).filter(isMeant)
  return [...changes, ...undone].map(change => atItsPlace(change, moves)).sort((a, b) => a.at - b.at)
}

/** What was changed may have been moved, and moved back. */
function atItsPlace(change: RewindEntry, moves: Move[]): RewindEntry {
  const { path, real: before = path, at } = change
  const { place: real } = wayOf(before, at, moves)
  return real === before ? change : { ...change, real }
}

/** Moves that were taken back, each with its way back. `standing`: also those that were not, and deletions. */
function movesIn(steps: Step[], standing: boolean): Move[] {
  const moves = steps.flatMap(step => {
    const made = madeBy(step)
    const isDeleted = ({ op, path, after, created }: RewindEntry) =>
      op === 'delete' || (op === 'write' && !after && !created && !made.some(move => move.to && move.path === path))
    const there = made.flatMap((entry): Move[] => {
      const { path, to, at, undoneAt } = entry
      if (undoneAt) return to ? [{ from: path, to, at }] : []
      return standing && !isUndone(step.call) && (to || isDeleted(entry)) ? [{ from: path, to, at, entry }] : []
    })
    const back = made.toReversed().flatMap(({ path, to, undoneAt }): Move[] => {
      return to && undoneAt ? [{ from: to, to: path, at: undoneAt }] : []
    })
    return [...there, ...back]
  })
  return moves.sort((a, b) => a.at - b.at)
}

/**
 * The changes that are gone when a call is taken back, as `changeKey`: a file that is as it was before lacks all that came
 * later, too. `whole`: the paths of those. `left`: the call's own that could not be taken back.
 */
export function goneWith(
  call: ToolPart,
  conversation: Conversation | undefined,
  { whole, left }: Record<'whole' | 'left', ReadonlySet<string>>,
): Set<string> {
  const key = callKey(call)
  const { steps } = workIn(conversation?.messages ?? [])
  const changes = changesBy(steps)
  const first = changes.findIndex(one => callKey(one.call) === key)
  const later = first < 0 ? [] : changes.slice(first)
  const moves = movesIn(steps, true)
  const fileOf = ({ path, real = path, at }: RewindEntry) => {
    const { place, gone } = wayOf(real, at, moves)
    return `${gone?.at ?? ''}\n${place}`
  }
  const own = later.flatMap(one => (callKey(one.call) === key ? one.entry : []))
  const restored = own.filter(({ path }) => whole.has(path))
  // What has come there since has gone, too, but not what has gone back from there with all that was done to it.
  const files = new Set(restored.map(one => `\n${one.to ? one.path : wayFrom(one, own, moves).place}`))
  for (const { to } of own) if (to) files.delete(`\n${to}`)
  for (const one of restored) if (!one.to) files.add(fileOf(one))
  const isGone = ({ call: other, entry }: Change) =>
    callKey(other) === key
      ? !left.has(entry.path)
      : ['write', 'edit', 'delete'].includes(entry.op) && [...files].some(file => isIn(fileOf(entry), file))
  return new Set(later.filter(isGone).map(one => changeKey(one.call, one.entry)))
}

/** Names a change: a command may have made several, of which some are taken back. */
export const changeKey = (call: ToolPart, { path, to = '' }: Pick<RewindEntry, 'path' | 'to'>) =>
  [callKey(call), path, to].join('\n')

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

const entriesOf = (step: Step) => (isUndone(step.call) ? [] : madeBy(step).filter(({ undoneAt }) => !undoneAt))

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
    if (!change.entry.unlisted) touches.set(file, change)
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
  const { op, path, to, real, backup, created, after, mark, dir, newFolder, undone, undoneAt } = meta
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
    ...(undone && undoneAt && { undoneAt }),
    at,
  }
}
