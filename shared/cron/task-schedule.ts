import { asText, fieldsOf, numberBetween } from '../basics/values'
import type { TaskSchedule } from '../schedule'
import { lastCronMatch } from './cron'

/** Null for what has no rhythm: a task that runs once, or by hand. */
export function scheduleToCron(schedule: TaskSchedule): string | null {
  if (schedule.kind === 'manual' || schedule.kind === 'once') return null
  if (schedule.kind === 'cron') return schedule.cron
  if (schedule.kind === 'hourly') return `${schedule.minute} * * * *`
  const { hour, minute } = parseTimeOfDay(schedule.time)
  const days = schedule.kind === 'weekly' ? schedule.day : schedule.kind === 'weekdays' ? '1-5' : '*'
  return `${minute} ${hour} * * ${days}`
}

const timeOfDay = /^(\d{1,2}):(\d{2})$/

function parseTimeOfDay(text: string): { hour: number; minute: number } {
  const [, hour = 9, minute = 0] = timeOfDay.exec(text) ?? []
  return { hour: Math.min(23, Number(hour)), minute: Math.min(59, Number(minute)) }
}

const noMoment = 'Error: a "once" schedule needs at ("YYYY-MM-DD HH:MM", local time).'

/** A schedule as a model, the editor or a file gives it, with its numbers held within their limits; or what is wrong. */
export function parseScheduleArg(given: unknown): TaskSchedule | string {
  const { kind, minute, day, ...fields } = fieldsOf(given)
  const time = timeOfDay.exec(asText(fields.time).trim())?.[0] ?? '09:00'
  switch (kind) {
    case 'manual':
      return { kind }
    case 'hourly':
      return { kind, minute: numberBetween(minute, 0, 0, 59) }
    case 'daily':
    case 'weekdays':
      return { kind, time }
    case 'weekly':
      return { kind, time, day: numberBetween(day, 0, 0, 6) }
    case 'cron': {
      const cron = asText(fields.cron).trim()
      return cron ? { kind, cron } : 'Error: a "cron" schedule needs cron.'
    }
    case 'once': {
      const at = parseTaskTime(fields.at)
      return at === null ? noMoment : { kind, at }
    }
    default:
      return 'Error: schedule.kind must be manual, hourly, daily, weekdays, weekly, cron or once.'
  }
}

/** A model that planned can say what it meant: in its place nothing is guessed, as it is for a file. */
export function unclearSchedule(given: unknown): string | undefined {
  const { kind, time, day, at } = fieldsOf(given)
  // A day alone would begin in Greenwich, where it may still be the day before here.
  if (kind === 'once' && /^\s*\d+-[\d-]+\s*$/.test(asText(at))) return noMoment
  if (kind === 'weekly' && !/^[0-6]$/.test(String(day)))
    return 'Error: a "weekly" schedule needs day (0 = Sunday to 6).'
  const isTime = /^([01]?\d|2[0-3]):[0-5]\d$/.test(asText(time).trim()) // 24:00 would become 23:00
  return time && !isTime ? 'Error: schedule.time must be "HH:MM", from 00:00 to 23:59.' : undefined
}

/** Milliseconds, or a text. "2025-03-15 14:30" is local time, whatever follows it. */
export function parseTaskTime(given: unknown): number | null {
  const text = asText(given).trim()
  const [, year, month, day, hour, minute] = /^(\d{4})-(\d\d?)-(\d\d?)[ T](\d\d?):(\d\d)/.exec(text)?.map(Number) ?? []
  const date = year && month ? new Date(year, month - 1, day, hour, minute) : new Date(isMoment(given) ? given : text)
  return Number.isNaN(date.getTime()) ? null : date.getTime()
}

const isMoment = (value: unknown): value is number => typeof value === 'number' && value > 0

/** The time that a run is planned for. It starts up to three minutes later, so that not all start at once. */
export function plannedTime(schedule: TaskSchedule, startsAt: number): number {
  const cron = scheduleToCron(schedule)
  return (cron === null ? null : lastCronMatch(cron, startsAt - 240_000, startsAt)) ?? startsAt
}
