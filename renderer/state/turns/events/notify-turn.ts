import { ellipsize, oneLine } from '../../../../shared/basics/values'
import type { DesktopNote } from '../../../../shared/channels/application'
import type { Message } from '../../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { ChatEvent, ResumedEvent, TurnEvent } from '../../../../shared/chat/turn-events'
import type { TaskRunStatus } from '../../../../shared/schedule'
import { plainPreview } from '../../../../shared/texts/plain-preview'
import { translate } from '../../../../shared/texts/translate'
import type { BrowserToolMeta } from '../../../../shared/tools/tool-cards'
import { updateConversation, variantAt } from '../../conversations/conversation-cache'
import { loadConversation, openConversation } from '../../conversations/open-conversation'
import { ipcClient } from '../../ipc'
import { getStoreState } from '../../renderer-store'
import { answerText } from '../../request/answer-text'
import { showToast } from '../../toasts'
import { outcomeOf } from './outcome'

/** A call that can't go on without the user: it needs their word, or their hand in the browser. */
export function notifyWaiting(target: ReplyTarget, event: TurnEvent | ResumedEvent): void {
  if (event.type === 'tool_wait') notifyApproval(target, event.approval)
  if (event.type !== 'tool_meta' || event.meta.kind !== 'browser') return
  const { held, ask } = event.meta as BrowserToolMeta
  if (held && ask) notifyApproval(target, { title: ask })
}

export function notifyApproval({ convId }: Pick<ReplyTarget, 'convId'>, { title }: { title: string }): void {
  const conversation = getStoreState().cache[convId]?.title || 'Tavrin'
  notifyUser({
    title: translate('需要你确认 · {0}', conversation),
    body: title || translate('有一步要你允许才能接着做'),
    convId,
  })
}

/** A quick answer is only worth a notice when nobody could see it. */
const longTurnMs = 15_000

const titles: Record<TaskRunStatus, (chat: string) => string> = {
  done: chat => translate('做完了 · {0}', chat),
  running: chat => translate('还在后台做 · {0}', chat),
  stopped: chat => translate('没做完 · {0}', chat),
  failed: chat => translate('出错了 · {0}', chat),
}

export function notifyTurnEnd(target: ReplyTarget, event: Extract<ChatEvent, { type: 'done' | 'error' }>): void {
  const { convId, msgId } = target
  const conversation = getStoreState().cache[convId]
  const variant = variantAt(target)
  if (!conversation || !variant) return
  const before = conversation.messages[conversation.messages.findIndex(({ id }) => id === msgId) - 1]
  const news = before?.role === 'user' ? (before.notice?.items ?? []) : []
  // A monitor may report every minute.
  if (news.length && news.every(({ task, kind }) => task === 'monitor' && kind === 'event')) return
  const timer = before?.role === 'user' ? before.scheduled : undefined
  const outcome = outcomeOf(event, target)
  const said = plainPreview(answerText(variant), news.length ? 100 : 140)
  const labels = news.map(({ label }) => label).join(translate('、'))
  const result = news.length
    ? `${labels} · ${said || translate('有结果了')}`
    : said || (outcome === 'done' ? translate('做完了') : '')
  const note = {
    title: titles[outcome](conversation.title),
    body: event.type === 'error' ? failureText(event.message, before) : result,
    convId,
  }
  const isTask = timer?.kind === 'task' || (news.length > 0 && conversation.scheduled) // it was told as still at work
  if (isTask || timer?.kind === 'cron') notifyEverywhere(note)
  else notifyUser({ ...note, hiddenOnly: news.length === 0 && Date.now() - variant.createdAt <= longTurnMs })
}

/** Who is reminded of something gets to read it here only. A task's chat has its name. */
function failureText(why: string, asked: Message | undefined): string {
  const { scheduled, text = '' } = asked?.role === 'user' ? asked : {}
  if (!scheduled || scheduled.kind === 'task') return translate('没能完成：{0}', why)
  return translate('「{0}」没能完成：{1}', scheduled.title ?? plainPreview(text, 60), why)
}

/**
 * For what the user wants to be told at its time: in this window, too, while something else is open in it. `unanswered`:
 * the chat itself will show nothing of it.
 */
export function notifyEverywhere(note: DesktopNote & { convId: string }, unanswered = false): void {
  notifyUser(note)
  void markUnseen(note.convId)
  const tell = () => tellHere(note, unanswered)
  if (!document.hidden) tell()
  else document.addEventListener('visibilitychange', tell, { once: true }) // the user comes back
}

/** Notices go away; the chat stays marked until it is opened. */
async function markUnseen(convId: string): Promise<void> {
  await loadConversation(convId).catch(() => {}) // its turn tells what is wrong with it
  if (getStoreState().currentId === convId) return
  updateConversation(convId, conversation => ({ ...conversation, unseen: true }), { meta: true, save: 'later' })
}

function tellHere({ convId, title, body }: DesktopNote & { convId: string }, unanswered: boolean): void {
  const { currentId, settingsTab, streaming } = getStoreState()
  const isOpen = currentId === convId && settingsTab === null
  if (isOpen && !streaming[convId] && !unanswered) return
  const action = isOpen ? undefined : { label: translate('打开'), run: () => void openConversation(convId) }
  showToast(translate('{0}：{1}', title, ellipsize(oneLine(body), 300)), 'info', { action, of: convId, life: 15_000 })
}

/** A notice on the desktop, where the user wants them. */
export function notifyUser(note: DesktopNote): void {
  if (getStoreState().settings?.background?.notify === false) return
  ipcClient.notify(note).catch(() => {}) // the window shows the same
}
