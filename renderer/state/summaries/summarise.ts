import { isChatModel } from '../../../shared/models/model-kinds'
import { needsApiKey } from '../../../shared/models/provider-presets'
import type { ModelChoice } from '../../../shared/providers'
import { ipcClient } from '../ipc'
import { modelCall } from '../models/light-model'
import type { HistoryMessage } from '../request/history'
import { buildSummaryPrompt } from './summary-prompt'

export interface Summary {
  text: string
  /** That wrote it. */
  model: string
}

interface SummaryJob {
  convId: string
  messages: HistoryMessage[]
  /** The summary so far, to be extended. */
  previous?: string
  /** What the user wants kept. */
  note?: string
  timeoutMs: number
  maxTokens?: number
}

export function canSummarise(choice: ModelChoice | null | undefined): choice is ModelChoice {
  if (!choice) return false
  const { provider, model } = choice
  return isChatModel(model) && !needsApiKey(provider)
}

/** Nothing when the model answered with next to nothing. */
export async function summarise(
  choice: ModelChoice,
  { convId, previous, messages, note, timeoutMs, maxTokens }: SummaryJob,
): Promise<Summary | undefined> {
  const answer = await ipcClient.chatComplete({
    ...modelCall(choice),
    messages: buildSummaryPrompt(previous, messages, note),
    kind: 'summary',
    convId,
    timeoutMs,
    ...(maxTokens && { maxTokens }),
  })
  const text = answer.trim()
  return text.length < 20 ? undefined : { text, model: choice.model.id }
}
