import type { Conversation, RunningSummary } from '../../../shared/chat/conversation'
import { activeHelperModel } from '../../../shared/models/local-models'
import type { ModelChoice } from '../../../shared/models/providers'
import { isSure, type ResolvedPower, resolvePowerProfile } from '../../../shared/settings/power'
import type { Settings } from '../../../shared/settings/settings'
import { contextOf } from '../conversations/choices'
import { updateConversation } from '../conversations/conversation-cache'
import { modelBeside } from '../models/work-beside'
import { without } from '../records'
import { getStoreState, setStoreState } from '../renderer-store'
import {
  applyFolds,
  type HistoryMessage,
  isCompactMode,
  lastCovered,
  messageTokenCost,
  standingSummary,
} from '../request/history'
import { canSummarise, type Summary, type SummaryJob, summarise } from './summarise'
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
  const previous = standingSummary(messages, conversation.summary)
  const range = pickCompactionRange(messages, previous, settings, thresholdOf(power, conversation))
  const attempts = attemptsOf(`${convId} ${choice.model.id}`)
  if (!range || attempts.rest-- > 0) return
  setStoreState(state => ({ compacting: { ...state.compacting, [convId]: true } }))
  try {
    const older = messages.slice(range.from, range.to + 1)
    const helper = activeHelperModel(settings, choice.provider, power.mode)
    let standing = conversation.summary
    const keep = (summary: Summary & { local?: true }, covered: number) => {
      // One that the user has removed or had written meanwhile stands.
      if (getStoreState().cache[convId]?.summary !== standing) return false
      const stored = storeSummary(convId, summary, range.from + covered - 1, older[covered - 1])
      if (!stored) return false
      standing = stored
      attempts.failed = 0
      return true
    }
    const job = { convId, previous: previous?.text, messages: older, keep, reader: choice }
    const summary = await extendSummary(job, choice, helper)
    if (summary) keep(summary, older.length)
    else attempts.failed++
  } catch (error) {
    console.error('summarising the conversation failed', error)
    attempts.failed++
  } finally {
    attempts.rest = attempts.failed < 3 ? 0 : 2 ** attempts.failed
    setStoreState(state => ({ compacting: without(state.compacting, convId) }))
  }
}

/** In a row, by one model, and after how many more answers it is asked again. */
interface Attempts {
  failed: number
  rest: number
}

/** A model that never writes the summary would be paid for reading the chat once more after each answer. */
const allAttempts = new Map<string, Attempts>()

function attemptsOf(key: string): Attempts {
  const attempts = allAttempts.get(key) ?? { failed: 0, rest: 0 }
  allAttempts.set(key, attempts)
  return attempts
}

/** Instructions and tools take their share of the window, too. */
function thresholdOf({ compactAt, window }: ResolvedPower, { messages }: Conversation): number {
  const parts = contextOf(messages)?.parts
  if (!parts || !isSure(window)) return compactAt
  return Math.min(compactAt, Math.max(1000, window.tokens * 0.8 - parts.system - parts.tools))
}

/** Which messages to summarise next, as positions in the folded list; nothing as long as the rest is short. */
function pickCompactionRange(
  messages: HistoryMessage[],
  summary: Conversation['summary'],
  settings: Pick<Settings, 'context'>,
  threshold: number,
): { from: number; to: number } | undefined {
  const from = lastCovered(messages, summary) + 1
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

/** Of a very long chat each part is kept: when the next one fails, it needs not be paid for again. */
async function extendSummary(
  job: Omit<SummaryJob, 'timeoutMs'>,
  choice: ModelChoice,
  helper: ModelChoice | undefined,
): Promise<(Summary & { local?: true }) | undefined> {
  if (helper) {
    try {
      const text = await summarizeLocally(helper, job)
      if (text) return { text, model: helper.model.id, local: true }
    } catch (error) {
      console.error('summarising on this computer failed; the conversation’s model does it', error)
    }
  }
  return summarise(choice, { ...job, timeoutMs: 240_000 })
}

/** Drops a summary whose last message is no longer where it was. */
function storeSummary(
  convId: string,
  summary: Summary & { local?: true },
  to: number,
  last: HistoryMessage | undefined,
): RunningSummary | undefined {
  const conversation = getStoreState().cache[convId]
  const messages = conversation ? applyFolds(conversation.messages, conversation.folds) : []
  if (!conversation || !last || messages[to]?.id !== last.id) return undefined
  const count = conversation.messages.findIndex(({ id }) => id === last.id) + 1
  const stored = { upTo: last.id, ...summary, count, at: Date.now(), before: conversation.summary }
  updateConversation(convId, current => ({ ...current, summary: stored }), { save: 'now' })
  return stored
}
