import { lookUp } from '../../../shared/basics/look-up'
import type { ResumableTask } from '../../../shared/channels/chat'
import type { MessagePart, MessageVariant, ResumePart } from '../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { resolveModelChoice } from '../../../shared/models/model-choice'
import { isChatModel } from '../../../shared/models/model-kinds'
import type { ModelChoice } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { updateVariant, variantAt } from '../conversations/conversation-cache'
import { flattenParts, isUndone } from '../conversations/message-parts'
import { loadConversation } from '../conversations/open-conversation'
import { tellOfUndone } from '../conversations/tool-marks'
import { ipcClient } from '../ipc'
import { modelUnasked } from '../models/work-beside'
import { fillComposer } from '../panels'
import { without } from '../records'
import { getStoreState, setStoreState } from '../renderer-store'
import { showToast } from '../toasts'
import { syncAgentsState } from './background/sync-agents'
import { faultOf, startTurn } from './start/start-turn'

const dayMs = 24 * 60 * 60 * 1000

/** After a start: goes on by itself with what was cut off lately, and offers the rest on its card. */
export async function resumeInterruptedTasks(): Promise<void> {
  const tasks = (await ipcClient.tasksResumable().catch(() => [])).filter(isLeft)
  setStoreState(({ resumable }) => ({
    resumable: { ...resumable, ...Object.fromEntries(tasks.map(task => [task.target.variantId, task])) },
  }))
  for (const { target } of tasks.filter(resumesByItself)) {
    if (!(await resumeTask(target, { unasked: true }))) continue
    const title = getStoreState().cache[target.convId]?.title ?? ''
    showToast(translate('接着上次没做完的任务：{0}', title))
  }
}

/** An answer that ended while this page was loaded leaves nothing but a failure: what was said into it has been sent on. */
function isLeft({ target, left }: ResumableTask): boolean {
  const answer = variantAt(target)
  return !answer || answer.interrupted === true || left === 'failure'
}

/**
 * Whether a task goes on by itself: not what the user quit on purpose, what had failed or what the program hung in, and
 * not again and again what may itself have made the program crash.
 */
function resumesByItself({ left, resumed, updatedAt }: ResumableTask): boolean {
  if (left === 'quit' || left === 'failure' || left === 'hang' || Date.now() - updatedAt > dayMs) return false
  return resumed < (left ? 3 : 1)
}

/** Goes on with an answer that was cut off. False when that is no longer possible, or the user has to want it. */
export async function resumeTask(target: ReplyTarget, { unasked = false } = {}): Promise<boolean> {
  const { convId, variantId } = target
  const task = lookUp(getStoreState().resumable, variantId)
  if (!task || getStoreState().streaming[convId]) return false
  await loadConversation(convId)
  await syncAgentsState(convId) // while the answer is written, cards of work that ended with the program are left alone
  // Asked again: a second click, or a message sent in the meantime, may have come first.
  if (!variantAt(target) || !lookUp(getStoreState().resumable, variantId) || getStoreState().streaming[convId])
    return false
  const { interrupted, status } = variantAt(target) ?? {}
  if (!interrupted && status !== 'error') {
    forgetResumable(variantId) // its end was written, but not yet noted, when the program was killed
    return false
  }
  if (!interrupted && unasked) return false // it had failed
  const choice = choiceOf(convId, unasked)
  if (!choice && unasked) return false
  const fault = faultIn(choice)
  if (fault) {
    showToast(fault, 'error')
    return false
  }
  setStoreState(({ resumable }) => ({ resumable: without(resumable, variantId) }))
  ipcClient.tasksTaken(task.requestId).catch(() => {}) // it only counts how often
  updateVariant(
    target,
    variant => ({
      ...without(variant, 'interrupted', 'error', 'errorKind', 'errorDetail', 'finishedAt', 'capped', 'unmet'),
      // By now, it may be another.
      ...(choice && { model: choice.model.id, providerName: choice.provider.name }),
      status: 'streaming',
      parts: takenUp(variant, { type: 'resume', at: Date.now(), ...(status === 'error' && { failed: true }) }, task),
    }),
    'now',
  )
  // Its messages may be older than that.
  const calls = flattenParts(variantAt(target)?.parts ?? []).filter(part => part.type === 'tool')
  tellOfUndone(convId, calls.filter(isUndone))
  void startTurn(target, { resume: task.requestId, goesOn: true, ...(choice && { choice }) })
  return true
}

/** Words that the model writes again stay until it does: it may not be reached. Those that were withdrawn go at once. */
function takenUp(variant: MessageVariant, resume: ResumePart, { said }: ResumableTask): MessagePart[] {
  const { parts, errorKind } = variant
  const last = parts.findLastIndex(part => !isUnfinished(part, variant))
  const before = parts[last]
  const keeps = before?.type === 'resume' ? (before.keeps ?? last) : last + 1
  if (errorKind === 'filter') return [...parts.slice(0, keeps), resume]
  if (said) return [...parts, resume]
  const shown = before?.type === 'resume' && last === parts.length - 1 ? parts.slice(0, last) : parts
  return [...shown, keeps < shown.length ? { ...resume, keeps } : resume]
}

/** It came with the last request. Of a failed one no call has run: its cards have ended with the answer. */
function isUnfinished(part: MessagePart, { status, finishedAt }: MessageVariant): boolean {
  if (part.type === 'tool') return status === 'error' && part.status === 'error' && part.endedAt === finishedAt
  return part.type === 'text' || part.type === 'reasoning'
}

function choiceOf(convId: string, unasked: boolean): ModelChoice | undefined {
  const { settings, cache } = getStoreState()
  const conversation = cache[convId]
  if (!settings || !conversation) return undefined
  return unasked ? modelUnasked(settings, conversation) : resolveModelChoice(settings, conversation.modelRef)
}

/** Why a model can't go on. One that makes pictures would draw what the task was about. */
function faultIn(choice: ModelChoice | undefined): string | undefined {
  if (choice && !isChatModel(choice.model)) return translate('这个对话现在的模型只会做图片或视频，换一个再接着做')
  return faultOf(choice)
}

/** Nobody goes on with it. What the user had still said into it returns to the message box. */
export function forgetResumable(variantId: string): void {
  const task = lookUp(getStoreState().resumable, variantId)
  if (!task) return
  const { unread, target } = task
  if (unread) fillComposer({ convId: target.convId, text: unread, atts: [], replace: false })
  setStoreState(({ resumable }) => ({ resumable: without(resumable, variantId) }))
  ipcClient.tasksSetAside(task.requestId).catch(() => {}) // it would only be offered once more
}

export function forgetResumableOf(convId: string): void {
  for (const [variantId, task] of Object.entries(getStoreState().resumable)) {
    if (task.target.convId === convId) forgetResumable(variantId)
  }
}
