import type { AgentNote } from '../../../shared/agents'
import { within } from '../../../shared/pacing/within'
import { lastCharacters, oneLine } from '../../../shared/values'
import type { ShellContext, ShellTask } from '../../../shared/workspace'
import { elideOutput, roundSeconds } from './command-output'
import { newTaskId } from './task-id'

/** Keeps the commands and monitors of all conversations, and shows them to the user. */
export interface TaskRegistry {
  addShell(task: ShellTask): void
  removeShell(task: ShellTask): void
  /** Something about the conversation's tasks is new. */
  changed(convId: string): void
  /** Brings news of a task to whoever is to be told. */
  deliver(task: ShellTask, note: Omit<AgentNote, 'id'>): void
}

type Work = Pick<ShellTask, 'kind' | 'label' | 'command' | 'output' | 'written' | 'stop' | 'ended'>

/** A task that begins now. */
export function newShellTask(context: ShellContext, work: Work): ShellTask {
  const { convId, parent, depth, replyTo, at, path } = context
  return {
    id: newTaskId(work.kind === 'monitor' ? 'm' : 'b'),
    convId,
    parent,
    depth: depth + 1,
    replyTo,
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

/** What a command or monitor has written since the model last looked, and how it stands. */
export async function readTaskOutput(
  task: ShellTask,
  { block, timeoutMs, signal }: { block: boolean; timeoutMs: number; signal: AbortSignal },
): Promise<string> {
  if (block && task.status === 'running') await within(timeoutMs, task.ended, () => {}, signal)
  const isMonitor = task.kind === 'monitor'
  const name = `${isMonitor ? 'Monitor' : 'Command'} ${task.id} "${task.label}"`
  return `${name}: ${stateOf(task)}${isMonitor ? `, ${task.events} event(s)` : ''}.\n${newOutputOf(task)}`
}

function stateOf({ status, startedAt, stoppedByUser, code }: ShellTask): string {
  if (status === 'running') return `still running (${roundSeconds(Date.now() - startedAt)} s so far)`
  if (status === 'stopped') return `stopped${stoppedByUser ? ' by the user' : ''}`
  return `ended with exit code ${code}`
}

function newOutputOf(task: ShellTask): string {
  const output = task.output()
  const unread = task.written() - task.read
  task.read += unread
  if (unread > 0) return `New output since you last looked:\n${elideOutput(lastCharacters(output, unread))}`
  return output ? `No new output. Its last lines:\n${lastCharacters(output, 2000)}` : 'No output yet.'
}
