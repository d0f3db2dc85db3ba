import { dayKey, formatClock } from '../../../shared/format'
import type { ScheduleToolMeta } from '../../../shared/schedule'
import type { ApprovalMode } from '../../../shared/settings'
import type { Schedules } from '../setup'

export interface ScheduleCall extends Pick<Schedules, 'crons' | 'tasks' | 'now'> {
  args: Record<string, unknown>
  convId: string
  /** The conversation's open folders. */
  roots: readonly string[]
  /** The widest mode that the caller may give to what it plans. Absent: that of the settings, also when it changes. */
  wsMode?: ApprovalMode | undefined
}

/** What the model reads and what the card shows; or the text of a refusal. */
export type ScheduleAnswer = ({ text: string } & Partial<Omit<ScheduleToolMeta, 'kind' | 'error'>>) | string

/** "2025-03-15 14:30:00": the form in which the model gives times too. */
export function localTime(time: number): string {
  return `${dayKey(time)} ${formatClock(time)}`
}
