import { localTime } from '../../../shared/basics/format'
import type { ScheduleToolMeta } from '../../../shared/schedule'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { WriteApproval } from '../../../shared/tools/tool'
import type { TokenLedger } from '../../chat'
import type { Schedules } from '../setup'
import type { Listener } from './private-tasks'

export interface ScheduleCall extends Pick<Schedules, 'crons' | 'tasks' | 'now'>, Listener {
  args: Record<string, unknown>
  convId: string
  ledger: Pick<TokenLedger, 'fromReminder'>
  /** The conversation's open folders. */
  roots: readonly string[]
  /** The caller's mode. What it plans never runs more freely. */
  mode: ApprovalMode
  /** The caller itself is kept to its mode: it does not work for the user who sits there. */
  isLimited: boolean
}

/** What the model reads and what the card shows; or the text of a refusal. */
export type ScheduleAnswer = ({ text: string } & Partial<Omit<ScheduleToolMeta, 'kind' | 'error'>>) | string

/** The question before something runs by itself: when, and what it will be told. */
export function approvalOfPlan(name: string | undefined, times: string, words: string, detail = ''): WriteApproval {
  const title = name ? translate('{0}：{1}', name, times) : times
  return { risk: 'write', once: true, title, ...(detail && { detail }), words }
}

/** What a model is told of a time it has set, so that it notices one that it didn't mean: how far off it is, and the next two. */
export function comingTimes(nextAt: number, now: number, after: (time: number) => number | null): string {
  const second = after(nextAt)
  const third = second && after(second)
  const later = [second, third].flatMap(time => (time ? localTime(time) : []))
  return `in ${distance(nextAt - now)}${later.length > 0 ? `; then ${later.join(', ')}` : ''}`
}

function distance(milliseconds: number): string {
  const minutes = Math.round(milliseconds / 60_000)
  if (minutes < 120) return `${minutes} min`
  return minutes < 48 * 60 ? `${Math.round(minutes / 60)} hours` : `${Math.round(minutes / 1440)} days`
}
