/*
 * Reports on a background command or monitor in one text: waits for its end if asked to, then
 * joins a line on its state with what it has written since the last look. How far the output has
 * been read is kept on the task itself, so each call moves that mark on for the next one.
 */
import { within } from '../../../shared/pacing/within'
import { lastCharacters } from '../../../shared/values'
import type { ShellTask } from '../../../shared/workspace'
import { elideOutput, roundSeconds } from './command-output'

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
  // Both are running totals of characters: with 500 written and 300 read, the last 200 are new.
  const unread = task.written() - task.read
  task.read += unread
  if (unread > 0) return `New output since you last looked:\n${elideOutput(lastCharacters(output, unread))}`
  return output ? `No new output. Its last lines:\n${lastCharacters(output, 2000)}` : 'No output yet.'
}
