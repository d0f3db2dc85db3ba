/** The run of a scheduled task that a conversation stands for. This page may have been loaded since it began. */
import type { Conversation } from '../../../shared/conversation'
import type { ScheduleRunReport } from '../../../shared/schedule'
import type { ApprovalMode } from '../../../shared/settings'
import { ipcClient } from '../ipc'
import { getStoreState } from '../renderer-store'
import type { RequestOptions } from '../request/chat-request'

export function reportRun(report: ScheduleRunReport): void {
  ipcClient.scheduleRan(report).catch(() => {}) // the task's history then shows the run as it was
}

const runStatus = { done: 'done', aborted: 'stopped', error: 'failed' } as const

export async function reportScheduledRun(convId: string, end: keyof typeof runStatus): Promise<void> {
  const { task, run } = await runOf(convId)
  if (task && run?.status === 'running') reportRun({ taskId: task.id, at: run.at, convId, status: runStatus[end] })
}

/**
 * A run that goes on by itself, after a restart or with news of its agents, may do what its task may: no more, and no
 * less. From the user's first own word on it is a conversation like any other.
 */
export async function goOnWithRun({ id: convId, messages }: Conversation): Promise<RequestOptions> {
  const ownWords = messages.some(
    one => one.role === 'user' && !one.notice && (!one.scheduled || one.scheduled.kind === 'loop'),
  )
  const { task, run } = ownWords ? {} : await runOf(convId)
  if (!task || !run) return {}
  const onTimer = messages.some(one => one.role === 'user' && one.scheduled && one.scheduled.kind !== 'task')
  if (onTimer) return stricterTerms(task.mode)
  const isBack = run.status === 'stopped' && getStoreState().streaming[convId] // unless it was stopped again meanwhile
  if (isBack) reportRun({ taskId: task.id, at: run.at, convId, status: 'running' })
  return { wsMode: task.mode ?? undefined, taskId: task.id }
}

const strictestFirst: ApprovalMode[] = ['ask', 'auto', 'full']

/** Words that the run's model has put on a timer don't inherit the task's rights, and don't escape its limits either. */
function stricterTerms(mode: ApprovalMode | null | undefined): RequestOptions {
  const usual = getStoreState().settings?.workspace.mode ?? 'ask'
  return mode && strictestFirst.indexOf(mode) < strictestFirst.indexOf(usual) ? { wsMode: mode } : {}
}

async function runOf(convId: string) {
  const taskId = getStoreState().convs.find(({ id }) => id === convId)?.scheduled?.taskId
  const tasks = taskId ? await ipcClient.scheduleList().catch(() => []) : [] // as if the task had been deleted
  const task = tasks.find(({ id }) => id === taskId)
  return { task, run: task?.history.find(entry => entry.convId === convId) }
}
