import type { PowerMode } from '../settings/power'

/** What one request to a model used. */
export interface UsageRecord {
  id: string
  /** Time of the request. */
  t: number
  /** Input tokens, those from the cache included. */
  input: number
  /** Output tokens, reasoning included. */
  output: number
  /** Input tokens that came from the service's cache. */
  cached?: number
  /** Output tokens spent on reasoning. */
  reasoning?: number
  /** Input tokens written to the service's cache. */
  cacheWrite?: number
  /** The service reported no counts; these are our estimates. */
  estimated?: boolean
  /** Pictures made. */
  images?: number
  /** Videos made. */
  videos?: number
  /** Seconds of video made. */
  videoSec?: number
  /** Seconds of speech heard or made. */
  audioSec?: number
  /** Searches that the service ran with its own tool. */
  searches?: number
  /** Display name of the service; without one, the host of its address. */
  provider: string
  /** "local" for the offline speech recogniser. */
  providerId?: string
  model: string
  kind: UsageKind
  /** What a chat step served. Absent: its kind says it. */
  feature?: UsageFeature
  /** The task that the request belongs to. */
  taskId?: string
  convId?: string
  /** How long the request took. */
  ms?: number
  /** Stopped before it ended. */
  aborted?: true
}

/** What one model request used. */
export type RequestUsage = Pick<
  UsageRecord,
  | 'input'
  | 'output'
  | 'cached'
  | 'reasoning'
  | 'cacheWrite'
  | 'searches'
  | 'estimated'
  | 'images'
  | 'videos'
  | 'videoSec'
  | 'audioSec'
>

/** A record as its caller hands it in. The book gives it an id and, when it has none, the time. */
export type NewUsageRecord = Omit<UsageRecord, 'id' | 't'> & { t?: number }

/** What a request was for. A "digest" is a page read by the local helper model. */
export type UsageKind = 'chat' | 'title' | 'summary' | 'image' | 'video' | 'transcribe' | 'memory' | 'digest'

/** What the tokens went into. A chat step counts for the tools that its turn called before it. */
export type UsageFeature =
  | UsageKind
  | 'search'
  | 'files'
  | 'commands'
  | 'studio'
  | 'browser'
  | 'computer'
  | 'slides'
  | 'mcp'
  | 'skills'
  | 'agents'
  | 'other'

/** Sums over many records. */
export interface UsageTotals {
  input: number
  output: number
  cached: number
  reasoning: number
  requests: number
  /** The estimated part of input and output. */
  est: number
  /** `images` and all after it are absent until a record brings some. */
  images?: number
  videos?: number
  videoSec?: number
  audioSec?: number
  searches?: number
}

/** One chat turn with all requests made for it. */
export interface UsageTask {
  /** The turn's request id. */
  id: string
  convId: string
  /** What the user asked, on one line, at most 80 characters. */
  title: string
  model: string
  provider: string
  mode: PowerMode
  start: number
  end: number
  /** Requests counted. */
  steps: number
  input: number
  output: number
  cached: number
  reasoning: number
  /** Calls by tool name. */
  tools: Record<string, number>
  /** Pages that the local helper model read. */
  helperPages: number
}

/**
 * The whole book, stored as one file. Days are local dates ("2025-03-09"); a model key is
 * "<provider id, else its name>|<model>".
 */
export interface UsageStats {
  /** The book counts from here. */
  since: number
  /** Date, then model key. */
  days: Record<string, Record<string, UsageTotals>>
  /** All models together by local hour ("2025-03-09 14"), for the last 72 hours. */
  hours: Record<string, UsageTotals>
  /** The latest names behind each model key. */
  models: Record<string, { provider: string; model: string }>
  /** The last 400 records, oldest first. */
  recent: UsageRecord[]
  /** Date, then feature. Files of other versions may hold features unknown here. */
  features: Record<string, Record<string, UsageTotals>>
  /** The last 300 tasks, oldest first. */
  tasks: UsageTask[]
}

export function emptyUsageTotals(): UsageTotals {
  return { input: 0, output: 0, cached: 0, reasoning: 0, requests: 0, est: 0 }
}

const tokenCounts = ['input', 'output', 'cached', 'reasoning'] as const
const mediaCounts = ['images', 'videos', 'videoSec', 'audioSec', 'searches'] as const

/** The totals with one more request, or with those of another bucket. */
export function accumulateUsage(
  totals: UsageTotals = emptyUsageTotals(),
  more: NewUsageRecord | UsageTotals,
): UsageTotals {
  const sum = { ...totals }
  for (const key of tokenCounts) sum[key] += more[key] ?? 0
  for (const key of mediaCounts) if (more[key]) sum[key] = (sum[key] ?? 0) + more[key]
  if ('requests' in more) {
    sum.requests += more.requests
    sum.est += more.est
  } else {
    sum.requests++
    if (more.estimated) sum.est += more.input + more.output
  }
  return sum
}

/** Under which a model stands in the book. */
export function usageModelKey({ providerId, provider, model }: Pick<UsageRecord, 'providerId' | 'provider' | 'model'>) {
  return `${providerId || provider}|${model}`
}
