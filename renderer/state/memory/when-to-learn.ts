import { activeVariant, type Conversation, spokenIn } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { loadConversation } from '../conversations/open-conversation'
import { openSettings } from '../panels'
import { getStoreState } from '../renderer-store'
import { showToast } from '../toasts'
import { learnFromConversation, saidIn, unlearnedMessages } from './learn'
import { explicitLearnIds, isLearningPending, learningDueBus, quietMs, scheduleLearning } from './learn-timers'
import { scheduleMemoryTidy } from './tidy-memory'

/** Orders. "Do you remember …" asks for something, and "I forget" tells of the user. */
const explicitMemoryPattern =
  /记住|记一下|记下来|别忘|不要忘|忘掉|(?<!我)忘记|忘了吧|别再记|不用记|(?<!\b(do you|don't you|i)( still| really)? )\b(remember|forget)\b/i
const whenAskedMs = 1500

const catchUp = { afterMs: 15_000, withinMs: 3 * 86_400_000, most: 4, apartMs: 20_000, tidyAfterMs: 60_000 }

/** Once, when the page has loaded. */
export function startLearning(): void {
  learningDueBus.on(({ convId, explicit }) => void learnWhenDue(convId, explicit))
  setTimeout(() => void catchUpLearning(), catchUp.afterMs)
}

/** Who asked for it believes that it is remembered: a failure is told. */
async function learnWhenDue(convId: string, explicit: boolean): Promise<void> {
  const { error, refused } = await learnFromConversation(convId, explicit)
  const why = error ?? refused?.join(translate('；'))
  if (!explicit || !why || isLearningPending(convId)) return // it may only wait until the model is free
  const action = error
    ? { label: translate('再试一次'), run: () => void learnWhenDue(convId, true) }
    : { label: translate('查看全部记忆'), run: () => openSettings('memory') }
  showToast(translate('没能更新记忆：{0}', why), 'error', { life: 9000, action })
}

/**
 * Learns at once when the user asked for it and the model has not seen to it; else when the conversation has fallen
 * quiet. That also holds after an answer that was stopped or failed: its question has put off what waited.
 */
export function learnAfterTurn(convId: string, isAnswered: boolean): void {
  const { cache, settings } = getStoreState()
  const conversation = cache[convId]
  if (!conversation || conversation.noMemory || !settings?.memory.enabled) return
  const isAsked =
    explicitLearnIds.has(convId) || lastWords(conversation).some(words => explicitMemoryPattern.test(words))
  if (isAsked && !answerEditedMemory(conversation)) scheduleLearning(convId, isAnswered ? whenAskedMs : quietMs(), true)
  else if (settings.memory.auto) scheduleLearning(convId, quietMs())
}

/** What the user has said last, also while the model worked. */
function lastWords({ messages }: Conversation): string[] {
  const last = messages.slice(messages.findLastIndex(({ role }) => role === 'user'))
  const typed = last.filter(message => message.role === 'assistant' || !message.scheduled)
  return typed.flatMap(spokenIn).flatMap(one => (one.role === 'user' ? one.text : []))
}

function answerEditedMemory({ messages }: Conversation): boolean {
  const last = messages.at(-1)
  const parts = last?.role === 'assistant' ? (activeVariant(last)?.parts ?? []) : []
  return parts.some(part => part.type === 'tool' && part.name === 'memory_edit' && part.status === 'done')
}

/** Learns from what was said shortly before the program last ended. The oldest comes first: what a later one puts right stays so. */
async function catchUpLearning(): Promise<void> {
  const { settings, convs } = getStoreState()
  if (!settings?.memory.enabled || !settings.memory.auto) return
  const recent = convs.filter(({ updatedAt }) => Date.now() - updatedAt < catchUp.withinMs).slice(0, catchUp.most)
  let delay = 0
  for (const { id } of recent.reverse()) {
    await loadConversation(id).catch(error => console.error('learning failed', error))
    const { cache, streaming } = getStoreState()
    const conversation = cache[id]
    if (!conversation || conversation.noMemory || streaming[id] || isLearningPending(id)) continue
    if (!saidIn(unlearnedMessages(conversation, settings)).some(({ role }) => role === 'user')) continue
    delay += catchUp.apartMs
    scheduleLearning(id, delay)
  }
  scheduleMemoryTidy(delay + catchUp.tidyAfterMs)
}
