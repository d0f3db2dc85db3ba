import { dayKey } from '../../../shared/basics/format'
import { lastCronMatch } from '../../../shared/cron/cron'
import { scheduleToCron } from '../../../shared/cron/task-schedule'
import type { ScheduledTask, ScheduleRun, ScheduleRunReport, TaskRunEntry } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import { covers } from '../../../shared/tools/leave'
import type { TaskConsents } from '../../chat'
import { log } from '../../shell'
import { ClockWatch } from '../clock-watch'
import { refusals } from '../refusals'
import { clockSetBackMs, ScheduleFile } from '../schedule-file'
import { taskFireDelay } from '../spread'
import { nextTaskDue } from './next-due'
import { changedTask, doneUpTo, hasSameTimes, storedTask } from './task-record'

const taskHistoryLimit = 40
/** A run that starts later than this stands in for one that was missed. */
const lateAfterMs = 90_000
const catchUpHorizonMs = 7 * 86_400_000
/** A run that never tells its end holds up the next ones only so long. */
const runBlocksMs = 12 * 3_600_000

export interface TaskHooks {
  now(): number
  /** False when no page can take it: the task then stays due. */
  runTask(run: ScheduleRun): boolean
  /** All that is left of a run's work are commands. One may be a server, which never ends: no other run waits for it. */
  onlyRunsCommands(convId: string): boolean
  changed(): void
}

/** Prompts that run by themselves, each time in a conversation of their own. Refusals are texts. */
export class ScheduledTaskStore implements TaskConsents {
  readonly file: ScheduleFile
  private tasks: ScheduledTask[]
  /** The time that each task's next run stands for. It starts a little later, at the task's `nextAt`. */
  private readonly dues = new Map<string, number>()
  private readonly clock: ClockWatch

  constructor(
    path: string,
    private readonly hooks: TaskHooks,
  ) {
    const now = hooks.now()
    this.file = new ScheduleFile(path, { tasks: [] })
    this.tasks = this.file.entries('tasks', record => storedTask(record, now))
    this.clock = new ClockWatch(now)
    this.planAll(now)
    this.write()
  }

  list(): ScheduledTask[] {
    return this.tasks.map(task => ({ ...task, running: this.isRunning(task) }))
  }

  /** How many tasks will start by themselves. */
  get waiting(): number {
    return this.tasks.filter(({ nextAt }) => nextAt !== null).length
  }

  /** Changes the task that `id` names, or makes a new one. */
  save(changes: Record<string, unknown>): ScheduledTask | string {
    const now = this.hooks.now()
    const task = changedTask(this.tasks, changes, now)
    if (typeof task === 'string') return task
    const old = this.get(task.id)
    this.tasks = old ? this.tasks.map(one => (one === old ? task : one)) : [...this.tasks, task]
    // A new name or prompt in the minutes between a task's time and its start does not cost that run.
    if (!old || !hasSameTimes(old, task)) this.plan(task, now)
    if (!this.write() && !old) {
      this.tasks = this.tasks.filter(one => one !== task)
      this.dues.delete(task.id)
      this.write()
      return refusals.notKept()
    }
    this.hooks.changed()
    return task
  }

  remove(id: string): boolean {
    if (!this.get(id)) return false
    this.tasks = this.tasks.filter(task => task.id !== id)
    this.dues.delete(id)
    this.changed()
    return true
  }

  /** Starts a task by hand, also a paused one. Its next time stays. */
  runNow(id: string): true | string {
    const task = this.get(id)
    if (!task) return refusals.noSuchTask()
    if (!this.startRun(task, { due: this.hooks.now(), manual: true })) return translate('现在没有窗口可以运行它')
    this.changed()
    return true
  }

  runDueScheduledTasks(): void {
    const now = this.hooks.now()
    const { isSetBack, isElsewhere } = this.clock.look(now)
    if (isSetBack || isElsewhere) {
      this.planAll(now)
      this.changed()
    }
    const handled = this.tasks.filter(task => task.nextAt !== null && task.nextAt <= now && this.runDue(task, now))
    for (const task of handled) {
      if (task.schedule.kind === 'once') task.enabled = false
      this.plan(task, now)
    }
    if (handled.length > 0) this.changed()
  }

  /** The page tells how a run goes. */
  ran({ taskId, at, convId, status, why }: ScheduleRunReport): void {
    const runs = this.get(taskId)?.history.filter(entry => entry.status !== 'skipped') ?? []
    const entry = runs.find(run => run.at === at) ?? runs.find(run => run.status === 'running')
    if (!entry) return
    delete entry.why // of its first try, perhaps
    Object.assign(entry, { status }, convId && { convId }, why && { why })
    this.changed()
  }

  /** For a new page. A run that the one before had made no conversation for went with it, and must hold up no other. */
  dropLostRuns(): void {
    this.stopRuns(run => !run.convId)
  }

  /** The conversation was deleted, or the user has ended the work for which its run went on: no page will tell of its end. */
  dropRunOf(convId: string): void {
    this.stopRuns(run => run.convId === convId)
  }

  /** Of a run's conversation, the one in which its task was planned; of any other, that itself. */
  plannerOf(convId: string): string {
    return this.tasks.find(({ history }) => history.some(run => run.convId === convId))?.plannedIn ?? convId
  }

  nameOf(id: string): string | undefined {
    return this.get(id)?.name
  }

  allowed(id: string, scope: string): boolean {
    return this.get(id)?.allow?.some(leave => covers(leave, scope)) === true
  }

  /** A payment is asked about every time. */
  allow(id: string, scope: string): void {
    const task = this.get(id)
    if (!task || scope.includes('pay:') || this.allowed(id, scope)) return
    task.allow = [...(task.allow ?? []).filter(leave => !covers(scope, leave)), scope]
    this.changed()
  }

  revoke(id: string, scope: string): void {
    const task = this.get(id)
    if (!task?.allow) return
    task.allow = task.allow.filter(other => other !== scope)
    this.changed()
  }

  private get(id: string): ScheduledTask | undefined {
    return this.tasks.find(task => task.id === id)
  }

  private stopRuns(isLost: (run: TaskRunEntry) => boolean): void {
    const lost = this.tasks.flatMap(({ history }) => history).filter(run => run.status === 'running' && isLost(run))
    for (const run of lost) run.status = 'stopped'
    if (lost.length > 0) this.changed()
  }

  private planAll(now: number): void {
    for (const task of this.tasks) {
      // It ran while the clock was ahead: the times until then are still to come.
      if (task.lastDue !== undefined && task.lastDue > now + clockSetBackMs) Object.assign(task, doneUpTo(now))
      const sameClock = Math.min(now, Date.parse(`${task.lastClock}`) || 0)
      this.plan(task, Math.max(task.lastDue ?? task.createdAt, sameClock))
    }
  }

  /** Sets the task's first run after that time. */
  private plan(task: ScheduledTask, from: number): void {
    const due = nextTaskDue(task, from)
    if (due === null && task.limits?.until) task.enabled = false
    if (due === null) this.dues.delete(task.id)
    else this.dues.set(task.id, due)
    task.nextAt = due === null ? null : due + (task.schedule.kind === 'once' ? 0 : taskFireDelay(task.id))
  }

  /** However many times were missed, it runs once, for the last of them. */
  private runDue(task: ScheduledTask, now: number): boolean {
    const planned = this.dues.get(task.id) ?? now
    const catchUp = now - (task.nextAt ?? now) > lateAfterMs
    const due = catchUp ? lastMissed(task, planned, now) : planned
    if (now - due <= catchUpHorizonMs) return this.startRun(task, { due, catchUp })
    note(task, { at: now, due, status: 'skipped', why: translate('错过的时间超过一周') })
    Object.assign(task, doneUpTo(now)) // else the next start would tell of it again
    return true
  }

  /** True also when it was skipped; false when nobody could take it. */
  private startRun(task: ScheduledTask, run: Pick<TaskRunEntry, 'due' | 'manual' | 'catchUp'>): boolean {
    const at = this.hooks.now()
    const { due, manual, catchUp } = run
    const isBusy = this.isRunning(task)
    if (!isBusy && !this.hooks.runTask({ task, at, ...run })) return false
    if (!manual) Object.assign(task, doneUpTo(due)) // also when it is skipped: the next start must not take it for missed
    if (isBusy) {
      note(task, { at, due, status: 'skipped', why: translate('上一次还没跑完'), manual })
      return true
    }
    note(task, { at, status: 'running', ...run })
    const how = manual ? ' (by hand)' : catchUp ? ` (catch-up for ${new Date(due).toISOString()})` : ''
    log(`schedule: task ${task.id} runs${how}`) // its name may tell of an incognito chat
    return true
  }

  private isRunning({ history }: ScheduledTask): boolean {
    const goesOn = ({ status, at }: TaskRunEntry) => status === 'running' && this.hooks.now() - at < runBlocksMs
    return history.some(run => goesOn(run) && !(run.convId && this.hooks.onlyRunsCommands(run.convId)))
  }

  private changed(): void {
    this.write()
    this.hooks.changed()
  }

  private write(): boolean {
    return this.file.write({ tasks: this.tasks })
  }
}

/** Of all the times that have passed since that one, without those that are left out. */
function lastMissed({ schedule, limits = {} }: ScheduledTask, planned: number, now: number): number {
  const cron = scheduleToCron(schedule)
  if (cron === null) return planned
  const { until = now, except = [] } = limits
  const from = Math.max(planned, now - catchUpHorizonMs)
  let due = lastCronMatch(cron, from, Math.min(until, now))
  while (due !== null && except.includes(dayKey(due))) {
    due = lastCronMatch(cron, from, new Date(due).setHours(0, 0, 0, 0) - 1)
  }
  return due ?? planned
}

/** The oldest entry makes room. The newest run that still goes on stays, however often it had others skipped. */
function note(task: ScheduledTask, entry: TaskRunEntry): void {
  const history = [entry, ...task.history]
  const running = history.find(({ status }) => status === 'running')
  const oldest = history.findLast(one => one !== running)
  task.history = history.length > taskHistoryLimit ? history.filter(one => one !== oldest) : history
}
