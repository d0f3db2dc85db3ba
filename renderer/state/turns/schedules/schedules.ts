import { type MessageVariant, toolMeta } from '../../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import { describeRepeated } from '../../../../shared/cron/describe'
import type { ConversationCron, ScheduleToolMeta } from '../../../../shared/schedule'
import { translate } from '../../../../shared/texts/translate'
import { variantAt } from '../../conversations/conversation-cache'
import { allAnswers } from '../../conversations/message-parts'
import { ipcClient } from '../../ipc'
import type { RendererState } from '../../renderer-state'
import { getStoreState, setStoreState } from '../../renderer-store'
import { showToast } from '../../toasts'

export async function loadCrons(convId: string): Promise<void> {
  const entry = await ipcClient.cronList(convId).catch(() => null) // the list known so far stays
  if (entry) setStoreState(({ crons }) => ({ crons: { ...crons, [convId]: entry } }))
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
  await ipcClient.cronStopLoop(convId).catch(() => {}) // the list shows whether it still runs
  await loadCrons(convId)
  showToast(translate('循环停了'))
}

/** The user has changed the message that began the loop. */
export async function rewordLoop(convId: string, id: string, prompt: string): Promise<void> {
  await ipcClient.cronReword(convId, id, prompt).catch(() => {}) // the list shows its words
  await loadCrons(convId)
}

/** The message that began the loop is gone. */
export async function endLoop(convId: string, id: string): Promise<void> {
  await (id === 'loop' ? ipcClient.cronStopLoop(convId) : ipcClient.cronDelete(convId, id)).catch(() => {}) // as above
  await loadCrons(convId)
}

export async function deleteCron(convId: string, cronId: string): Promise<void> {
  await ipcClient.cronDelete(convId, cronId).catch(() => {}) // the list shows whether it is still there
  await loadCrons(convId)
}

/** These answers are taken back. Asked again, the model sets their reminders again, and each would come twice. */
export function deleteCronsOf(convId: string, gone: MessageVariant[]): void {
  for (const id of cronsIn(gone)) void deleteCron(convId, id)
}

function cronsIn(answers: MessageVariant[]): string[] {
  return answers.flatMap(({ parts }) =>
    parts.flatMap(part => {
      const meta = part.type === 'tool' ? toolMeta<ScheduleToolMeta>(part, 'schedule') : undefined
      return meta?.op === 'cron' && meta.id ? [meta.id] : []
    }),
  )
}

/** An answer has ended. The reminders that it has set take the place of those of the answers that it replaces. */
export function dropReplacedCrons(target: ReplyTarget): void {
  const { convId, msgId, variantId } = target
  const answer = variantAt(target)
  if (!answer || cronsIn([answer]).length === 0) return
  const messages = getStoreState().cache[convId]?.messages ?? []
  const place = messages.findIndex(({ id }) => id === msgId)
  const asked = messages[place - 1]
  // What was asked later in another version is not asked again.
  const elsewhere = asked?.role === 'user' ? (asked.versions ?? []).flatMap(version => version.slice(1, 2)) : []
  const replaced = allAnswers([...messages.slice(place, place + 1), ...elsewhere])
  deleteCronsOf(
    convId,
    replaced.filter(({ id }) => id !== variantId),
  )
}

/** A prompt that is due gets no turn this time. */
export function skipCron(convId: string, id: string): void {
  ipcClient.cronSkip({ convId, id }).catch(() => {}) // it then comes once more
}

export function cronLabel(timer: ConversationCron): string {
  if (timer.kind === 'wakeup') return translate('循环 · 下一轮')
  if (!timer.recurring) return translate('提醒')
  return timer.cron ? describeRepeated(timer) : translate('定时')
}
