/** The run of a scheduled task that a conversation stands for. This page may have been loaded since it began. */
import type { Conversation, Message, SentMessage } from '../../../../shared/chat/conversation'
import type { ScheduleRunReport, TaskRunStatus } from '../../../../shared/schedule'
import { narrowest, type Terms, termsOfTask } from '../../../../shared/tools/leave'
import { ipcClient } from '../../ipc'
import { getStoreState } from '../../renderer-store'

export function reportRun(report: ScheduleRunReport): void {
  ipcClient.scheduleRan(report).catch(() => {}) // the task's history then shows the run as it was
}

/** A run has ended as its last answer has, also one that is asked for anew, until the user writes in its conversation. */
export async function reportScheduledRun(convId: string, status: TaskRunStatus): Promise<void> {
  const isTheirs = hasOwnWords(getStoreState().cache[convId]?.messages ?? [])
  const { task, run } = await runOf(convId)
  if (!task || !run || (isTheirs && run.status !== 'running')) return
  reportRun({ taskId: task.id, at: run.at, convId, status })
}

function hasOwnWords(messages: readonly Message[]): boolean {
  return messages.some(one => one.role === 'user' && !one.notice && (!one.scheduled || one.scheduled.kind === 'loop'))
}

/** The terms on which a conversation goes on by itself. What limited work has put on a timer keeps that limit. */
export async function goOnWithRun(conversation: Conversation): Promise<Terms> {
  const terms = await termsOfRun(conversation)
  const asked = conversation.messages.findLast((one): one is SentMessage => one.role === 'user' && !one.notice)
  const limit = asked?.scheduled?.wsMode
  return limit && !terms.taskId ? narrowest(terms, { wsMode: limit }) : terms
}

/**
 * A run that goes on by itself, after a restart or with news of its agents, may do what its task may: no more, and no
 * less. From the user's first own word on it is a conversation like any other.
 */
async function termsOfRun({ id: convId, messages }: Conversation): Promise<Terms> {
  const { task, run } = hasOwnWords(messages) ? {} : await runOf(convId)
  if (!task || !run) return {}
  const onTimer = messages.some(one => one.role === 'user' && one.scheduled && one.scheduled.kind !== 'task')
  // Words that the run's model has put on a timer don't inherit the task's rights, and don't escape its limits either.
  if (onTimer) return { wsMode: task.mode ?? undefined }
  const isBack = run.status === 'stopped' && getStoreState().streaming[convId] // unless it was stopped again meanwhile
  if (isBack) reportRun({ taskId: task.id, at: run.at, convId, status: 'running' })
  return termsOfTask(task)
}

async function runOf(convId: string) {
  const taskId = getStoreState().convs.find(({ id }) => id === convId)?.scheduled?.taskId
  const tasks = taskId ? await ipcClient.scheduleList().catch(() => []) : [] // as if the task had been deleted
  const task = tasks.find(({ id }) => id === taskId)
  return { task, run: task?.history.find(entry => entry.convId === convId) }
}
