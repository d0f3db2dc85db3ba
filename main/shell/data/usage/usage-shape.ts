import { shape } from '../../../../shared/basics/shape'
import type { UsageRecord, UsageStats, UsageTask, UsageTotals } from '../../../../shared/chat/usage'

const { text, number, list, table, record, or } = shape
const count = or(number, 0)
const words = or(text, '')

const tokens = { input: count, output: count, cached: count, reasoning: count }
const media = { images: number, videos: number, videoSec: number, audioSec: number, searches: number }
const names = { provider: words, model: words }

const totals = record<UsageTotals>({ ...tokens, requests: count, est: count }, media)
const request = record<UsageRecord>(
  { t: number, input: count, output: count, kind: or(text, 'chat'), ...names },
  { cached: number, reasoning: number, ms: number, feature: text, ...media },
)
const task = record<UsageTask>({
  id: text,
  title: words,
  start: number,
  end: number,
  steps: count,
  helperPages: count,
  tools: or(table(number), {}),
  ...names,
  ...tokens,
})

/** Older versions knew no features and no tasks. */
export const bookShape = record<UsageStats>({
  since: stored => number(stored) ?? Date.now(),
  days: table(table(totals)),
  hours: or(table(totals), {}),
  models: or(table(record({ provider: text, model: text })), {}),
  recent: or(list(request), []),
  features: or(table(table(totals)), {}),
  tasks: or(list(task), []),
})
