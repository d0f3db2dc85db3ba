/** Tasks as they come from outside: from their file, from the editor, from the model. */

import { dayKey, formatClock } from '../../../shared/basics/format'
import { lowerCaseId } from '../../../shared/basics/random-id'
import { asText, isRecord, listOf } from '../../../shared/basics/values'
import { parseCron } from '../../../shared/cron/cron'
import { describeTask } from '../../../shared/cron/describe'
import { parseScheduleArg } from '../../../shared/cron/task-schedule'
import type { ScheduledTask, TaskLimits, TaskRunEntry } from '../../../shared/schedule'
import { refusals } from '../refusals'
import { nextTaskDue } from './next-due'

const longestPrompt = 8000

const oneOf =
  (...values: string[]) =>
  (value: unknown) =>
    values.includes(value as string)

/** What a task may have or lack, and what each field must be. Anything else takes the field away. */
const optionalFields = {
  description: (value: unknown) => typeof value === 'string',
  folder: (value: unknown) => typeof value === 'string',
  model: (value: unknown) => isRecord(value) && typeof value.providerId === 'string' && typeof value.model === 'string',
  mode: oneOf('ask', 'auto', 'full'),
  modeIsLimit: (value: unknown) => typeof value === 'boolean',
  plannedIn: (value: unknown) => typeof value === 'string',
  power: oneOf('save', 'full'),
  noMemory: (value: unknown) => value === true,
}

function optionsIn(fields: Record<string, unknown>): Partial<ScheduledTask> {
  const given = Object.entries(optionalFields).filter(([name]) => fields[name] !== undefined)
  return Object.fromEntries(given.map(([name, fits]) => [name, fits(fields[name]) ? fields[name] : null]))
}

function limitsIn(given: unknown): TaskLimits | undefined {
  if (!isRecord(given)) return undefined
  const { from, until, except } = given
  return {
    ...(typeof from === 'number' && { from }),
    ...(typeof until === 'number' && { until }),
    ...(Array.isArray(except) && { except: except.filter(day => typeof day === 'string').slice(-50) }),
  }
}

/**
 * A stored task as a new start finds it: a run that was going on has been cut short. Undefined when it can't be
 * understood. One of a later version's mode isn't either: it would run with the rights of another.
 */
export function storedTask(record: Record<string, unknown>, now: number): ScheduledTask | undefined {
  const { id, name, createdAt, lastDue } = record
  const schedule = parseScheduleArg(record.schedule)
  if (typeof id !== 'string' || typeof name !== 'string' || !id || !name || typeof schedule === 'string')
    return undefined
  if (record.mode != null && !optionalFields.mode(record.mode)) return undefined
  const history = listOf(record.history).filter(entry => isRecord(entry) && Number.isFinite(entry.at)) as TaskRunEntry[]
  return {
    ...(record as unknown as ScheduledTask),
    ...optionsIn(record),
    schedule,
    prompt: asText(record.prompt),
    enabled: record.enabled === true,
    createdAt: typeof createdAt === 'number' ? createdAt : now,
    lastDue: typeof lastDue === 'number' ? lastDue : undefined,
    limits: limitsIn(record.limits),
    history: history.map(entry => (entry.status === 'running' ? { ...entry, status: 'stopped' } : entry)),
    ...(record.allow !== undefined && { allow: listOf(record.allow).filter(scope => typeof scope === 'string') }),
  }
}

/** The task with these changes, or a new one when they name none; or why not. */
export function changedTask(
  tasks: readonly ScheduledTask[],
  changes: Record<string, unknown>,
  now: number,
): ScheduledTask | string {
  const old = tasks.find(task => task.id === changes.id)
  if (changes.id !== undefined && !old) return refusals.noSuchTask()
  const name = asText(changes.name ?? old?.name)
    .trim()
    .slice(0, 60)
  const prompt = asText(changes.prompt ?? old?.prompt).trim()
  if (!name) return refusals.noName()
  if (!prompt) return refusals.noTask()
  // Cut, it would run without its last steps, and nobody would know.
  if (prompt.length > longestPrompt && prompt !== old?.prompt) return refusals.tooLong(prompt.length, longestPrompt)
  if (tasks.some(task => task !== old && task.name.toLowerCase() === name.toLowerCase())) {
    return refusals.nameTaken(name)
  }
  const schedule = parseScheduleArg(changes.schedule ?? old?.schedule ?? { kind: 'manual' })
  if (typeof schedule === 'string') return schedule
  if (schedule.kind === 'cron' && !parseCron(schedule.cron)) {
    return refusals.notCron(schedule.cron)
  }

  const task = old ?? { id: lowerCaseId(10), createdAt: now, enabled: true, history: [], nextAt: null }
  // Its run has switched it off, not the user: with a new time it is on again.
  const time = old?.schedule.kind === 'once' && old.schedule.at
  const isOver = task.history.some(({ due }) => due === time)
  const isOn = task.enabled || (isOver && !neverRuns({ schedule }, now))
  const enabled = typeof changes.enabled === 'boolean' ? changes.enabled : isOn
  const changed = { ...task, ...optionsIn(changes), ...{ name, prompt, schedule, enabled, updatedAt: now } }
  if (old && changed.mode !== old.mode) delete changed.modeIsLimit // the user has chosen another
  const isResumed = enabled && old?.enabled === false
  const before: TaskLimits = (!isResumed && old?.limits) || {}
  const limits = { ...before, ...limitsIn(changes.limits) }
  if (limits.except?.length) limits.except = [...new Set([...(before.except ?? []), ...limits.except])]
  if (Object.keys(limits).length > 0) changed.limits = limits
  else delete changed.limits
  if (old && hasSameTimes(old, changed)) return changed
  // Where earlier limits leave no time, it is only switched off: switched on again, it has none.
  const never = (enabled || !old) && neverRuns({ schedule, limits: limitsIn(changes.limits) }, now)
  // Times before the change are never made up.
  return never || { ...changed, ...doneUpTo(Math.max(old?.lastDue ?? 0, now)) }
}

export function doneUpTo(time: number): Required<Pick<ScheduledTask, 'lastDue' | 'lastClock'>> {
  return { lastDue: time, lastClock: `${dayKey(time)}T${formatClock(time)}` }
}

function neverRuns({ schedule, limits }: Pick<ScheduledTask, 'schedule' | 'limits'>, now: number): string | false {
  if (schedule.kind === 'manual') return false
  if (schedule.kind === 'once') return schedule.at <= now && refusals.passed(now)
  const next = nextTaskDue({ enabled: true, schedule, limits }, now)
  return next === null && refusals.neverMatches(describeTask({ schedule, limits }, now))
}

/** The editor sends the schedule along with every change. */
export function hasSameTimes(a: ScheduledTask, b: ScheduledTask): boolean {
  const timesOf = ({ enabled, schedule, limits }: ScheduledTask) => JSON.stringify([enabled, schedule, limits])
  return timesOf(a) === timesOf(b)
}
