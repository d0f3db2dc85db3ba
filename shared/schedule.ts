import type { ModelRef } from './models/providers'
import type { PowerMode } from './settings/power'
import type { ApprovalMode } from './settings/settings'

/** A prompt that comes back into its conversation by itself. */
export interface ConversationCron {
  id: string
  convId: string
  /** What the model is given each time it fires. */
  prompt: string
  /** What it is about, in the user's own words: what they read of it. */
  title?: string
  /** Cron expression; absent when only one point in time is meant. */
  cron?: string
  recurring: boolean
  /** The mode of the work that set it. It never runs more freely. */
  wsMode?: ApprovalMode | undefined
  /** "loop" repeats at an interval; "wakeup" is the next round of a loop that sets its own pace. */
  kind: 'cron' | 'reminder' | 'loop' | 'wakeup'
  nextAt: number
  createdAt: number
  /** Recurring ones end by themselves. */
  expiresAt?: number
  /** Why it comes back just then. */
  reason?: string
  /** The program set it because the last round asked for none. */
  fallback?: true
  fired?: number
  lastFired?: number
  /** It is due, and its turn begins as soon as the conversation is free. Only in lists. */
  waits?: true
}

/** A loop whose model decides when the next round comes. At most one a conversation. */
export interface ConversationLoop {
  convId: string
  /** What every round is given. */
  prompt: string
  /** As the user typed it. */
  asked: string
  startedAt: number
}

/** All that a conversation has running on timers. What waits comes first. */
export interface ConversationCrons {
  crons: ConversationCron[]
  loop: ConversationLoop | null
}

/** What became of "/loop": rounds at an interval, rounds at the model's own pace, or neither. */
export type LoopStart =
  | (LoopPrompt & { cron: string; label: string; rounded: boolean; id: string; nextAt: number })
  | (LoopPrompt & { dynamic: true })
  | { error: string }

interface LoopPrompt {
  prompt: string
  source: 'asked' | 'file' | 'builtin'
}

/** When a task runs. A `time` is "HH:MM", a `day` counts from 0 for Sunday. */
export type TaskSchedule =
  | { kind: 'manual' }
  | { kind: 'hourly'; minute: number }
  | { kind: 'daily' | 'weekdays'; time: string }
  | { kind: 'weekly'; time: string; day: number }
  | { kind: 'cron'; cron: string }
  | { kind: 'once'; at: number }

/** Which times of its schedule a task leaves out. They are forgotten when it is switched on again. */
export interface TaskLimits {
  from?: number
  until?: number
  /** Days, as "2025-06-30". */
  except?: string[]
}

/** A prompt that starts a conversation of its own at set times. */
export interface ScheduledTask {
  id: string
  /** Unique among the tasks, whatever the case of its letters. */
  name: string
  prompt: string
  description?: string | null
  /** Opened by each run. */
  folder?: string | null
  /** Null or absent: the default model. */
  model?: ModelRef | null
  /** Absent: the mode of the settings. */
  mode?: ApprovalMode | null
  /** The model made it in that mode. It never runs more freely, nor than the settings say then. */
  modeIsLimit?: boolean | null
  /** The conversation whose model has planned it, or changed it, with nobody asked. What it orders counts there. */
  plannedIn?: string | null
  power?: PowerMode | null
  /** An incognito chat has planned it: its runs are incognito, too. */
  noMemory?: boolean | null
  enabled: boolean
  schedule: TaskSchedule
  createdAt: number
  updatedAt: number
  /** Newest first. */
  history: TaskRunEntry[]
  limits?: TaskLimits
  /** Nothing up to this time is made up. */
  lastDue?: number
  /** What the clock showed then: "2025-06-30T09:00:00". A journey west brings that time again, with nothing missed. */
  lastClock?: string
  /** Kinds of steps that its runs take without asking. */
  allow?: string[]
  nextAt: number | null
  /** A run is going on. Only in lists. */
  running?: boolean
}

/** Without an `id` they make a new task. Null takes a choice away. */
export type TaskChanges = Partial<
  Pick<
    ScheduledTask,
    'id' | 'name' | 'prompt' | 'description' | 'folder' | 'model' | 'mode' | 'power' | 'enabled' | 'schedule' | 'limits'
  >
>

/** One run of a scheduled task, or a time it was skipped. */
export interface TaskRunEntry {
  at: number
  /** The time it stands for. */
  due: number
  status: TaskRunStatus | 'skipped'
  why?: string
  manual?: boolean
  /** Late, in place of a time that was missed. */
  catchUp?: boolean
  convId?: string
}

export type TaskRunStatus = 'running' | 'done' | 'failed' | 'stopped'

/** Tells the page to carry out a scheduled task now. */
export interface ScheduleRun {
  task: ScheduledTask
  at: number
  due?: number
  manual?: boolean
  catchUp?: boolean
}

/** What became of a run. */
export interface ScheduleRunReport {
  taskId: string
  at: number
  convId?: string
  status: TaskRunStatus
  /** Of a run that could not begin: there is no conversation that would tell. */
  why?: string
}

/** The card of a schedule tool. */
export interface ScheduleToolMeta {
  kind: 'schedule'
  op: 'cron' | 'list' | 'delete' | 'wakeup' | 'stop' | 'task' | 'task-update' | 'tasks'
  id?: string
  /** What a prompt on a timer is about. */
  title?: string
  /** Of a task. */
  name?: string
  /** The task's schedule in words. */
  label?: string
  nextAt?: number
  prompt?: string
  recurring?: boolean
  /** The call paused a task. */
  paused?: boolean
  reason?: string
  count?: number
  error?: string
}
