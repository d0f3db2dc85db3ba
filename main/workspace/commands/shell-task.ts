import type { AgentNote } from '../../../shared/agents'
import { lastCharacters, oneLine } from '../../../shared/basics/values'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { within } from '../../../shared/pacing/within'
import type { CommandMeta } from '../../../shared/workspace'
import type { TokenLedger } from '../../chat'
import type { OverwrittenFiles } from '../undo/overwritten-files'
import { pieceOf, roundSeconds, shortOutput } from './command-output'
import { newTaskId } from './task-id'

/** A command line to run, after its checks and the user's approval. */
export interface ShellRequest {
  command: string
  cwd: string
  /** After this the command goes on in the background. */
  timeoutSec: number
  /** Do not wait at all. */
  background: boolean
  description?: string
  /** With their copies. */
  overwritten?: OverwrittenFiles
}

/** What a command or monitor needs to know of the tool call that starts it. */
export interface ShellContext {
  /** The open folders. */
  roots: readonly string[]
  /** The request's id when there is no conversation. */
  convId: string
  /** The running sub-agent; null for the main assistant. */
  parent: string | null
  /** Nesting depth of the caller. */
  depth: number
  /** Who is told of its end: a sub-agent's id, or "main". */
  replyTo: string
  ledger: TokenLedger
  /** The message that shows the call. */
  at?: ReplyTarget
  /** Tool calls from the main turn down to this one. */
  path: string[]
  /** New card data, also after the call has ended. */
  update(meta: CommandMeta): void
  /** Live output for the card. */
  progress(text: string): void
  /** Aborted with the turn. */
  signal: AbortSignal
}

/** A command or monitor of one conversation, in the foreground or the background. */
export interface ShellTask {
  id: string
  convId: string
  kind: 'command' | 'monitor'
  label: string
  /** Of a monitor on a socket, its address. */
  command: string
  /** Of a command. */
  cwd?: string
  /** The sub-agent that started it; null for the main assistant. */
  parent: string | null
  /** One more than its starter's. */
  depth: number
  /** Who is told of its end: a sub-agent's id, or "main". */
  replyTo: string
  /** Of the task that it belongs to. */
  ledger: TokenLedger
  background: boolean
  /** A foreground command in its first seconds, not listed yet. */
  quiet: boolean
  status: 'running' | 'done' | 'failed' | 'stopped'
  startedAt: number
  endedAt?: number
  /** Exit code, or a socket's close code; null when killed. */
  code?: number | null
  /** Notifications a monitor has sent. */
  events: number
  /** How many of the characters ever written the model has read. */
  read: number
  /** Last line of output or of the latest event. */
  last: string
  at?: ReplyTarget
  /** Tool calls from the main turn down to the one that started it. */
  path: string[]
  /** All it has written, without terminal escapes. Of very much the middle is missing. */
  output(): string
  /** How many characters that were, with those that are missing. */
  written(): number
  stop(): void
  ended: Promise<void>
  /** Sends it to the background; present only while a foreground command is waited for. */
  detach?(): void
  stoppedBy?: Stopper
}

/** Who stopped a task. Only what the user has stopped is news to the model. */
export type Stopper = 'user' | 'model' | 'program'

/** Keeps the commands and monitors of all conversations, and shows them to the user. */
export interface TaskRegistry {
  addShell(task: ShellTask): void
  removeShell(task: ShellTask): void
  /** Those of the conversation that go on in the background of these folders. */
  commandsIn(convId: string, folders: readonly string[]): ShellTask[]
  /** Something about the conversation's tasks is new. */
  changed(convId: string): void
  /** Brings news of a task to whoever is to be told. */
  deliver(task: ShellTask, note: Omit<AgentNote, 'id'>): void
}

type Work = Pick<ShellTask, 'kind' | 'label' | 'command' | 'cwd' | 'output' | 'written' | 'stop' | 'ended'>

/** A task that begins now. */
export function newShellTask(context: ShellContext, work: Work): ShellTask {
  const { convId, parent, depth, replyTo, ledger, at, path } = context
  return {
    id: newTaskId(work.kind === 'monitor' ? 'm' : 'b'),
    convId,
    parent,
    depth: depth + 1,
    replyTo,
    ledger,
    ...(at && { at }),
    path,
    ...work,
    label: oneLine(work.label).slice(0, 120),
    background: false,
    quiet: false,
    status: 'running',
    startedAt: Date.now(),
    events: 0,
    read: 0,
    last: '',
  }
}

interface ReadingOrder {
  block: boolean
  timeoutMs: number
  /** Where in all of the output to begin; absent for what is new. */
  offset?: number | undefined
  signal: AbortSignal
}

/** What a command or monitor has written since the model last looked, or from `offset` on, and how it stands. */
export async function readTaskOutput(
  task: ShellTask,
  { block, timeoutMs, offset, signal }: ReadingOrder,
): Promise<string> {
  if (block && task.status === 'running') await within(timeoutMs, task.ended, () => {}, signal)
  const isMonitor = task.kind === 'monitor'
  const name = `${isMonitor ? 'Monitor' : 'Command'} ${task.id} "${task.label}"`
  const text = offset === undefined ? newOutputOf(task) : outputFrom(offset, task)
  return `${name}: ${stateOf(task)}${isMonitor ? `, ${task.events} event(s)` : ''}.\n${text}`
}

function stateOf({ status, startedAt, stoppedBy, code }: ShellTask): string {
  if (status === 'running') return `still running (${roundSeconds(Date.now() - startedAt)} s so far)`
  if (status === 'stopped') return `stopped${stoppedBy === 'user' ? ' by the user' : ''}`
  return `ended with exit code ${code}`
}

function newOutputOf(task: ShellTask): string {
  const output = task.output()
  const unread = task.written() - task.read
  task.read += unread
  const from = Math.max(0, output.length - unread)
  if (unread > 0) return `New output since you last looked:\n${shortOutput(output, task.id, { from })}`
  return output ? `No new output. Its last lines:\n${lastCharacters(output, 2000)}` : 'No output yet.'
}

function outputFrom(offset: number, task: ShellTask): string {
  const output = task.output()
  return `Its output from character ${offset} of ${output.length}:\n${pieceOf(output, task.id, offset)}`
}
