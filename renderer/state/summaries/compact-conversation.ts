import type { Conversation, RunningSummary } from '../../../shared/conversation'
import { activeHelperModel } from '../../../shared/models/local-models'
import { resolvePowerProfile } from '../../../shared/power'
import type { ModelChoice } from '../../../shared/providers'
import type { Settings } from '../../../shared/settings'
import { updateConversation } from '../conversations/conversation-cache'
import { modelBeside } from '../models/work-beside'
import { without } from '../records'
import { getStoreState, setStoreState } from '../renderer-store'
import { applyFolds, type HistoryMessage, isCompactMode, messageTokenCost, summaryPosition } from '../request/history'
import { canSummarise, type Summary, summarise } from './summarise'
import { summarizeLocally } from './summarize-locally'

/** Takes older messages into the running summary once the rest has grown long. The user isn't bothered with it. */
export async function compactConversation(convId: string): Promise<void> {
  const { settings, cache, compacting, summarizing, streaming } = getStoreState()
  const conversation = cache[convId]
  const choice = settings && modelBeside(settings, conversation)
  if (!settings || !conversation || !canSummarise(choice)) return
  if (compacting[convId] || summarizing[convId] || streaming[convId]) return
  const power = resolvePowerProfile(settings, conversation.power, choice.provider, choice.model)
  const messages = applyFolds(conversation.messages, conversation.folds)
  const range = pickCompactionRange(messages, conversation.summary, settings, power.compactAt)
  if (!range) return
  setStoreState(state => ({ compacting: { ...state.compacting, [convId]: true } }))
  try {
    const older = messages.slice(range.from, range.to + 1)
    const helper = activeHelperModel(settings, choice.provider, power.mode)
    const previous = summaryPosition(messages, conversation.summary) < 0 ? undefined : conversation.summary
    const summary = await extendSummary(convId, previous?.text, older, choice, helper)
    // One that the user has removed or had written meanwhile stands.
    if (!summary || getStoreState().cache[convId]?.summary !== conversation.summary) return
    storeSummary(convId, { ...summary, count: (previous?.count ?? 0) + older.length }, range.to, older)
  } catch (error) {
    console.error('summarising the conversation failed', error)
  } finally {
    setStoreState(state => ({ compacting: without(state.compacting, convId) }))
  }
}

/** Which messages to summarise next, as positions in the folded list; nothing as long as the rest is short. */
function pickCompactionRange(
  messages: HistoryMessage[],
  summary: Conversation['summary'],
  settings: Pick<Settings, 'context'>,
  threshold: number,
): { from: number; to: number } | undefined {
  const from = summaryPosition(messages, summary) + 1
  const total = messages.slice(from).reduce((cost, message) => cost + messageTokenCost(message), 0)
  if (!isCompactMode(settings) || total < threshold) return undefined
  // The newest messages stay as they are: a few at least, and more as far as they are short.
  let tail = messages.length
  let cost = 0
  for (const message of messages.slice(from).reverse()) {
    cost += messageTokenCost(message)
    if (messages.length - tail >= 4 && cost > threshold * 0.35) break
    tail--
  }
  while (tail < messages.length && messages[tail]?.role !== 'user') tail++
  return tail - from < 2 ? undefined : { from, to: tail - 1 }
}

async function extendSummary(
  convId: string,
  previous: string | undefined,
  older: HistoryMessage[],
  choice: ModelChoice,
  helper: ModelChoice | undefined,
): Promise<(Summary & { local?: true }) | undefined> {
  if (helper) {
    try {
      const text = await summarizeLocally(helper, previous, older, convId)
      if (text) return { text, model: helper.model.id, local: true }
    } catch (error) {
      console.error('summarising on this computer failed; the conversation’s model does it', error)
    }
  }
  return summarise(choice, { convId, previous, messages: older, timeoutMs: 240_000 })
}

/** Drops a summary whose last message is no longer where it was. */
function storeSummary(
  convId: string,
  summary: Omit<RunningSummary, 'upTo' | 'at'>,
  to: number,
  older: HistoryMessage[],
): void {
  const upTo = older.at(-1)?.id
  const conversation = getStoreState().cache[convId]
  if (!conversation || !upTo || applyFolds(conversation.messages, conversation.folds)[to]?.id !== upTo) return
  updateConversation(convId, current => ({ ...current, summary: { upTo, ...summary, at: Date.now() } }), {
    save: 'now',
  })
}
