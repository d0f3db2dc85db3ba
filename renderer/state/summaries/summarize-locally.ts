import type { ModelChoice } from '../../../shared/models/providers'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { ipcClient } from '../ipc'
import { type SummaryJob, summarise } from './summarise'
import { messageAsSummaryText } from './summary-prompt'

/** Left free in the window for the instructions and the summary itself. */
const reserved = 3000

/** Has a small model on this computer write the summary, a few messages at a time. Nothing when that would take too long. */
export async function summarizeLocally(
  helper: ModelChoice,
  { convId, previous, messages, reader }: Omit<SummaryJob, 'timeoutMs'>,
): Promise<string | undefined> {
  const { baseURL, preset } = helper.provider
  const status = await ipcClient.localStatus({ baseURL, preset, model: helper.model.id })
  const budget = (status?.ctx ?? 8192) - reserved
  const costs = messages.map(message => estimateTokens(messageAsSummaryText(message)) + 4)
  const rounds = costs.reduce((sum, cost) => sum + cost, 0) / Math.max(1000, budget - 1900)
  if (!status?.reachable || budget < 4000 || rounds > 8) return undefined
  const job = { convId, previous, messages, reader, timeoutMs: 300_000, maxTokens: 2600, room: budget - 400 }
  return (await summarise(helper, job))?.text
}
