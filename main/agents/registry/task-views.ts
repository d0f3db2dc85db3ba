/*
 * Turns the program's own records of agents and shell tasks into plain views of one shape, so that
 * both can stand in the same list. What a record lacks is left out of its view altogether, not
 * passed on as null or undefined.
 */
import type { AgentView, ShellTaskView } from '../../../shared/agents'
import type { ShellTask } from '../../workspace'
import type { AgentRun } from './agent-run'

/**
 * A run that ended `done` but `partial` shows as `failed`; only the view says so, the run keeps
 * its own status.
 */
export function toAgentView(run: AgentRun): AgentView {
  const { id, label, type, depth, parent, model, background, status, startedAt, tokens, steps, path } = run
  const { name, endedAt, now, at, teammate, planning, wait, partial } = run
  return {
    ...{ id, label, type, depth, parent, model, background, startedAt, tokens, steps, path },
    status: status === 'done' && partial ? 'failed' : status,
    ...(name && { name }),
    ...(endedAt !== undefined && { endedAt }),
    ...(now && { now }),
    ...(at && { at }),
    ...(teammate && { teammate }),
    ...(planning && { planning }),
    ...(wait && { wait }),
  }
}

/** A command or monitor as it is listed among a conversation's agents. */
export function toShellTaskView(task: ShellTask): ShellTaskView {
  // `code` and `endedAt` are compared with undefined, as a plain truth test would drop a `code` of
  // 0.
  const { id, label, kind, depth, parent, background, status, startedAt, path, endedAt, at, last, code } = task
  return {
    id,
    label,
    type: kind,
    task: kind,
    depth,
    parent,
    model: '',
    background,
    status,
    startedAt,
    tokens: 0,
    steps: 0,
    path,
    command: task.command.slice(0, 300),
    ...(endedAt !== undefined && { endedAt }),
    ...(at && { at }),
    ...(last && { last: last.slice(0, 200) }),
    ...(code !== undefined && { code }),
    ...(kind === 'monitor' && { events: task.events }),
  }
}
