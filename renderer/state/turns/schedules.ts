import { describeCron } from '../../../shared/cron/describe'
import type { ConversationCron, ConversationCrons } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'
import type { RendererState } from '../renderer-state'
import { setStoreState } from '../renderer-store'
import { showToast } from '../toasts'

/** Prompts whose time has come, by the conversation that has to be free for them. */
export const firedCrons = new Map<string, ConversationCron[]>()

export async function loadCrons(convId: string): Promise<void> {
  const entry = await ipcClient.cronList(convId).catch(() => null) // the list known so far stays
  if (!entry) return
  forgetFired(convId, cron => wasStopped(cron, entry))
  setStoreState(({ crons }) => ({ crons: { ...crons, [convId]: entry } }))
}

/**
 * By the model, in the very turn that the prompt waits for: it has called the prompt off, or put the next round later.
 * What has come for the last time is not listed either.
 */
function wasStopped(fired: ConversationCron, { crons, loop }: ConversationCrons): boolean {
  const { id, kind, recurring, nextAt, expiresAt = 0 } = fired
  if (kind === 'wakeup') return loop === null || crons.some(cron => cron.kind === 'wakeup' && !cron.fallback)
  return recurring && Math.max(nextAt, Date.now()) < expiresAt && !crons.some(cron => cron.id === id)
}

export async function loadSchedules(): Promise<void> {
  const schedTasks = await ipcClient.scheduleList().catch(() => null) // the list known so far stays
  if (schedTasks) setStoreState(() => ({ schedTasks }))
}

/** The list of scheduled tasks, the editor of one ("new" for another one), or null to close both. */
export function openSchedules(view: { edit?: string } | null = {}): void {
  setStoreState(() => ({ schedulesOpen: view }))
  if (view) void loadSchedules()
}

/** The conversation will go on by itself. */
export function isLoopActive(state: RendererState, convId: string): boolean {
  return Boolean(state.crons[convId]?.loop) && !state.streaming[convId]
}

export async function stopLoop(convId: string): Promise<void> {
  forgetFired(convId, ({ kind }) => kind === 'wakeup')
  await ipcClient.cronStopLoop(convId).catch(() => {}) // the list shows whether it still runs
  await loadCrons(convId)
  showToast(translate('循环停了'))
}

export async function deleteCron(convId: string, cronId: string): Promise<void> {
  forgetFired(convId, ({ id }) => id === cronId)
  await ipcClient.cronDelete(convId, cronId).catch(() => {}) // the list shows whether it is still there
  await loadCrons(convId)
}

/** What the user stops must not come once more after the turn that it waits for. */
function forgetFired(convId: string, isStopped: (cron: ConversationCron) => boolean): void {
  const waiting = firedCrons.get(convId)?.filter(cron => !isStopped(cron))
  if (waiting) firedCrons.set(convId, waiting)
}

export function cronLabel({ kind, recurring, cron }: ConversationCron): string {
  if (kind === 'wakeup') return translate('循环 · 下一轮')
  if (!recurring) return translate('提醒')
  return cron ? describeCron(cron) : translate('定时')
}
