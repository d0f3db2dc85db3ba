import { ask, tell } from './row'

/** Tasks at set times, and the wake-ups and loops of a conversation. */
export const scheduleRequests = {
  /** The page takes schedule news from now on; none is sent before. */
  scheduleReady: ask<[], boolean>('schedule:ready'),
  scheduleList: ask('schedule:list', []),
  scheduleSave: ask('schedule:save'),
  scheduleDelete: ask<[id: string], boolean>('schedule:delete'),
  scheduleRunNow: ask<[id: string], { ok: true } | { error: string }>('schedule:run-now'),
  scheduleRan: ask<
    [run: { taskId: string; at: number; convId?: string; status: 'running' | 'done' | 'failed' | 'stopped' }],
    void
  >('schedule:ran'),
  scheduleRevoke: ask<[grant: { id: string; scope: string }], void>('schedule:revoke'),
  cronList: ask<[convId: string]>('cron:list', null),
  cronDelete: ask<[cron: { convId: string; id: string }], boolean>('cron:delete'),
  cronStopLoop: ask<[convId: string], boolean>('cron:stop-loop'),
  cronLoop: ask<[loop: { convId: string; text: string; folders: string[] }]>('cron:loop'),
}

export const scheduleNews = {
  onCronFire: tell('cron:fire'),
  onScheduleRun: tell('schedule:run'),
  /** Without a conversation, the list of tasks changed. */
  onScheduleChanged: tell<{ convId: string | null }>('schedule:changed'),
}
