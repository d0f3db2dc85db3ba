import type {
  ConversationCron,
  ConversationCrons,
  LoopStart,
  ScheduledTask,
  ScheduleRun,
  ScheduleRunReport,
  TaskChanges,
} from '../schedule'
import { ask, tell } from './row'

/** Tasks at set times, and the wake-ups and loops of a conversation. */
export const scheduleRequests = {
  /** The page takes schedule news from now on; none is sent before. */
  scheduleReady: ask<[], boolean>('schedule:ready'),
  scheduleList: ask<[], ScheduledTask[]>('schedule:list'),
  scheduleSave: ask<[changes: TaskChanges], { task: ScheduledTask } | { error: string }>('schedule:save'),
  scheduleDelete: ask<[id: string], boolean>('schedule:delete'),
  scheduleRunNow: ask<[id: string], { ok: true } | { error: string }>('schedule:run-now'),
  scheduleRan: ask<[run: ScheduleRunReport], void>('schedule:ran'),
  scheduleRevoke: ask<[grant: { id: string; scope: string }], void>('schedule:revoke'),
  cronList: ask<[convId: string], ConversationCrons>('cron:list'),
  /** What is due runs this time without a turn: none can answer it, or the user has stopped it before it began. */
  cronSkip: ask<[cron: { convId: string; id: string }], void>('cron:skip'),
  cronDelete: ask<[cron: { convId: string; id: string }], boolean>('cron:delete'),
  /** `id`: as on the message that began the loop. */
  cronReword: ask<[loop: { convId: string; id: string; prompt: string }], void>('cron:reword'),
  cronStopLoop: ask<[convId: string], boolean>('cron:stop-loop'),
  cronLoop: ask<[loop: { convId: string; text: string; folders: string[] }], LoopStart>('cron:loop'),
}

export const scheduleNews = {
  /** The time of a prompt has come. It waits in the main process until its turn begins. */
  onCronFire: tell<ConversationCron>('cron:fire'),
  onScheduleRun: tell<ScheduleRun>('schedule:run'),
  /** Without a conversation, the list of tasks changed. */
  onScheduleChanged: tell<{ convId: string | null }>('schedule:changed'),
}
