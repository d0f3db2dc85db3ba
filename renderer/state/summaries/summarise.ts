import { clamp } from '../../../shared/basics/values'
import { modelFacts } from '../../../shared/models/model-facts'
import { isChatModel } from '../../../shared/models/model-kinds'
import { needsApiKey } from '../../../shared/models/provider-presets'
import type { ModelChoice } from '../../../shared/models/providers'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { ipcClient } from '../ipc'
import { modelCall } from '../models/light-model'
import type { HistoryMessage } from '../request/history'
import { buildSummaryPrompt, messageAsSummaryText } from './summary-prompt'

export interface Summary {
  text: string
  /** That wrote it. */
  model: string
}

export interface SummaryJob {
  convId: string
  messages: HistoryMessage[]
  /** The summary so far, to be extended. */
  previous?: string
  /** What the user wants kept. */
  note?: string
  timeoutMs: number
  /** Goes on with the summary. Absent: the model that writes it. */
  reader?: ModelChoice
  maxTokens?: number
  /** Tokens of messages and summary that the model reads at once. Absent: by its window. */
  room?: number
  /** Takes the summary so far, with how many messages it covers, before the next part is asked for. False ends it all. */
  keep?(summary: Summary, covered: number): boolean
}

export function canSummarise(choice: ModelChoice | null | undefined): choice is ModelChoice {
  if (!choice) return false
  const { provider, model } = choice
  return isChatModel(model) && !needsApiKey(provider)
}

/** In tokens: far more than is asked for. Left to themselves, some services end an answer after a few hundred. */
const longestSummary = 8192

/**
 * A few messages at a time where the model can't read all at once: a long chat that was imported, or led with another
 * model, would never be summarised. Nothing when it answered with next to nothing.
 */
export async function summarise(choice: ModelChoice, job: SummaryJob): Promise<Summary | undefined> {
  const { messages, previous, room = roomOf(choice) } = job
  const costs = messages.map(message => estimateTokens(messageAsSummaryText(message)) + 4)
  let text = previous
  let from = 0
  do {
    const size = partSize(messages, costs, from, room - estimateTokens(text ?? ''))
    text = await summarisePart(choice, { ...job, previous: text, messages: messages.slice(from, from + size) })
    if (!text) return undefined
    from += size
    if (from < messages.length && job.keep?.({ text, model: choice.model.id }, from) === false) return undefined
  } while (from < messages.length)
  return { text, model: choice.model.id }
}

/** Estimates may be a third too low, and the summary needs its place. */
function roomOf(choice: ModelChoice): number {
  return Math.max(2000, windowOf(choice) * 0.65 - 3000)
}

function windowOf({ provider, model }: ModelChoice): number {
  return modelFacts(model, provider).window.tokens
}

async function summarisePart(
  choice: ModelChoice,
  { convId, previous, messages, note, timeoutMs, reader = choice, ...job }: SummaryJob,
): Promise<string | undefined> {
  const { maxTokens = Math.min(longestSummary, Math.round(windowOf(choice) / 4)) } = job
  const asked = buildSummaryPrompt(previous, messages, note, windowOf(reader))
  const answer = await ipcClient.chatComplete({
    ...modelCall(choice),
    messages: asked,
    kind: 'summary',
    whole: true,
    convId,
    timeoutMs,
    maxTokens,
  })
  const text = answer.trim()
  // "I can't help with that" and "We are busy" also come as answers, and would stand for all that was said.
  const fewest = clamp(String(asked.at(-1)?.content).length / 100, 20, 100)
  return text.length < fewest ? undefined : text
}

/** How many messages go together. A question is not parted from its answer. */
function partSize(messages: HistoryMessage[], costs: number[], from: number, room: number): number {
  let size = 1
  let cost = costs[from] ?? 0
  while (from + size < messages.length) {
    cost += costs[from + size] ?? 0
    if (cost > room) break
    size++
  }
  const endsOnQuestion = from + size < messages.length && messages[from + size - 1]?.role === 'user'
  return endsOnQuestion && size > 1 ? size - 1 : size
}
