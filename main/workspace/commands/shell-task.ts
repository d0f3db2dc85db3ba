import type { AgentNote } from '../../../shared/agents'
import { oneLine } from '../../../shared/values'
import type { ShellContext, ShellTask } from '../../../shared/workspace'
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
