import { ellipsize, withoutMiddle } from '../../../shared/basics/values'
import {
  activeVariant,
  allMessages,
  type Conversation,
  type Message,
  spokenIn,
  toolMeta,
} from '../../../shared/chat/conversation'
import { partForMemory, saidToMemory } from '../../../shared/chat/part-for-memory'
import { isPrivate } from '../../../shared/chat/private-chat'
import type { LearnJob, LearnResult, MemoryChange } from '../../../shared/memory'
import type { Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { MemoryToolMeta } from '../../../shared/tools/tool-cards'
import { updateConversation } from '../conversations/conversation-cache'
import { loadConversation } from '../conversations/open-conversation'
import { refreshMemoryView } from '../conversations/tool-marks'
import { cleanIpcError, ipcClient } from '../ipc'
import { modelCall } from '../models/light-model'
import { without } from '../records'
import { getStoreState, setStoreState } from '../renderer-store'
import { answerText } from '../request/answer-text'
import { withoutWithdrawn } from '../request/history'
import { showToast } from '../toasts'
import { explicitLearnIds, scheduleLearning } from './learn-timers'
import { learningFallbacks, memoryModelFor } from './memory-model'
import { scheduleMemoryTidy } from './tidy-memory'

export interface Learned {
  /** How many. */
  changes: number
  /** Why it could not be tried, or the last failure of a model. */
  error?: string
  /** Why memory did not take what the model wanted to change. */
  refused?: string[]
}

const nothing: Learned = { changes: 0 }
/** Learning never competes with an answer for the model. */
const whileAnsweringMs = 20_000
const whileLearningMs = 5000
/** Of each end of a message, more than the model is shown. Megabytes more would only hold up the main process. */
const sentOfEnd = 2000

export function learnNow(convId: string): Promise<Learned> {
  return learnFromConversation(convId, true)
}

/** Learns from the newest conversations, one after the other. What a later one puts right stays so. */
export async function learnFromRecent(count: number, progress: (done: number, of: number) => void): Promise<Learned> {
  const recent = getStoreState().convs.slice(0, count).reverse()
  let total = nothing
  for (const [done, { id }] of recent.entries()) {
    progress(done, recent.length)
    const { changes, error = total.error } = await learnFromConversation(id, true, true)
    total = { changes: total.changes + changes, error }
  }
  progress(recent.length, recent.length)
  return total
}

/** `explicit`: the user asked for it. `quiet`: no toast tells what changed. Never rejects. */
export async function learnFromConversation(convId: string, explicit: boolean, quiet = false): Promise<Learned> {
  await loadConversation(convId).catch(error => console.error('learning failed', error))
  const { settings, streaming, learning, cache } = getStoreState()
  const conversation = cache[convId]
  if (!settings?.memory.enabled || !(settings.memory.auto || explicit) || streaming[convId]) return nothing
  if (!conversation || conversation.noMemory) return nothing
  const messages = unlearnedMessages(conversation, settings)
  const last = messages.at(-1)
  const said = saidIn(messages)
  if (!last || !said.some(({ role }) => role === 'user')) return nothing
  const isAnswering = Object.keys(streaming).length > 0
  if (isAnswering || learning[convId]) {
    scheduleLearning(convId, isAnswering ? whileAnsweringMs : whileLearningMs, explicit)
    return { changes: 0, error: translate('模型正忙，等它忙完会自动学习') }
  }
  const model = memoryModelFor(settings, conversation)
  if (!model) {
    const isLocal = isPrivate(settings, conversation)
    const why = isLocal ? '这个对话只由本机的模型学习，现在没有可用的' : '请先添加一个模型服务'
    return { changes: 0, error: translate(why) }
  }
  const job: LearnJob = {
    ...{ convId, explicit, saidAt: last.createdAt },
    convTitle: partForMemory(conversation, settings.memory.wasOn).title,
    messages: said.map(one => ({ ...one, text: withoutMiddle(one.text, sentOfEnd, '\n…\n', sentOfEnd) })),
    model: modelCall(model),
    fallbacks: learningFallbacks(settings, model, conversation).map(modelCall),
  }
  return runLearning(job, last.id, quiet)
}

/**
 * Without news from background work and prompts on timers, which a model may have written, without an exchange whose
 * change to memory the user took back, which learning would make again, and without what was said while memory was off.
 */
export function unlearnedMessages({ messages, learnedUpTo }: Conversation, { memory }: Settings): Message[] {
  // After an edit, the last one may stand in an earlier version: then the edited message is new, and not those before it.
  const last = messages.findIndex(message => allMessages([message]).some(({ id }) => id === learnedUpTo))
  const unlearned = messages.slice(messages[last]?.id === learnedUpTo ? last + 1 : Math.max(0, last))
  const said = new Map(saidToMemory(messages, memory.wasOn).map(message => [message.id, message]))
  return withoutWithdrawn(unlearned)
    .filter((message, at, all) => !isTakenBack(message) && !isTakenBack(all[at + 1]))
    .flatMap(({ id }) => said.get(id) ?? [])
    .filter(message =>
      message.role === 'user' ? !message.notice && !message.scheduled : activeVariant(message)?.status !== 'streaming',
    )
}

function isTakenBack(answer: Message | undefined): boolean {
  const parts = answer?.role === 'assistant' ? (activeVariant(answer)?.parts ?? []) : []
  return parts.some(part => part.type === 'tool' && toolMeta<MemoryToolMeta>(part, 'memory')?.undone)
}

export function saidIn(messages: Message[]): LearnJob['messages'] {
  return messages
    .flatMap(spokenIn)
    .map(one => (one.role === 'user' ? one : { role: one.role, text: answerText(one), at: one.at }))
    .filter(({ text }) => text.trim())
}

/** Unless a model's answer was used, the same messages come again next time. */
async function runLearning(job: LearnJob, learnedUpTo: string, quiet: boolean): Promise<Learned> {
  const { convId } = job
  setStoreState(({ learning }) => ({ learning: { ...learning, [convId]: true } }))
  try {
    const { changes, skipped, failed, refused } = await inTurn(job)
    explicitLearnIds.delete(convId)
    if (skipped === 'refused') return nothing
    if (skipped === 'full') scheduleMemoryTidy()
    if (skipped === 'unreadable' || skipped === 'full') return { changes: 0, error: failed?.at(-1)?.error }
    await loadConversation(convId).catch(error => console.error('learning failed', error))
    updateConversation(convId, conversation => ({ ...conversation, learnedUpTo }), { save: 'now' })
    if (changes.length > 0) {
      refreshMemoryView()
      if (!quiet) showToast(learnedMemoryToast(changes))
      scheduleMemoryTidy()
    }
    return { changes: changes.length, ...(refused && { refused }) }
  } catch (error) {
    console.error('learning from the conversation failed', error)
    return { changes: 0, error: cleanIpcError(error) }
  } finally {
    setStoreState(({ learning, learnRev }) => ({ learning: without(learning, convId), learnRev: learnRev + 1 }))
  }
}

let learnQueue: Promise<unknown> = Promise.resolve()

/** One job after the other, so that each sees what those before it have remembered. */
function inTurn(job: LearnJob): Promise<LearnResult> {
  const result = learnQueue.then(() => ipcClient.memoryLearn(job))
  learnQueue = result.catch(() => {}) // its own caller hears of it
  return result
}

function learnedMemoryToast(changes: MemoryChange[]): string {
  const shown = (line: string) => ellipsize(line.replace(/^[-*]\s*/, ''), 37)
  const added = changes.flatMap(change => change.added.map(shown))
  const removed = changes.flatMap(change => change.removed.map(shown))
  if (removed.length === 0 && [1, 2].includes(added.length))
    return translate('已记住：{0}', added.join(translate('；')))
  if (removed.length === 1 && added.length === 0) return translate('已从记忆中删除：{0}', removed.join())
  return translate('记忆已更新（{0} 处）', added.length + removed.length)
}
