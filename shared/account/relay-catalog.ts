import type { ApiFormat, TokenPrice } from '../models/providers'

/**
 * What the relay sells: models bought from upstream services, at their cost times one multiplier. The account service
 * keeps it as one record, which is read whole and written whole.
 */

/** The catalogue as it is sent. */
export interface CatalogDraft {
  /** Users pay the cost in yuan times this: 1 to 10. */
  multiplier: number
  upstreams: UpstreamDraft[]
  models: ModelDraft[]
  /** New keys by upstream; an empty one takes the stored key away. Upstreams that are not named keep theirs. */
  keys?: Record<string, string>
}

/** The catalogue as the service answers it. */
export interface RelayCatalog {
  multiplier: number
  upstreams: RelayUpstream[]
  models: RelayModel[]
  /** The catalogue was edited, and no longer is the service's default. */
  custom: boolean
  /** Names of the server's secrets that may hold a key. */
  envKeys: string[]
}

export interface UpstreamDraft {
  id: string
  name: string
  /** The upstream's OpenAI-style address. */
  base: string
  /** Of its price page, and so of its models' costs. */
  currency: 'cny' | 'usd'
  /** Yuan paid for one dollar of its credit. */
  rate?: number
  /** The secret that holds its key. */
  keyEnv?: string
  /** The upstream takes the Messages format too. */
  anthropic?: boolean
}

export interface RelayUpstream extends UpstreamDraft {
  /** "env": a secret. "console": typed in, and told only by its last characters. With any other there is no key. */
  key?: { source?: string; tail?: string }
  /** When it was last asked for its models, and how many it had. */
  checked?: { ok: boolean; at: number; n?: number }
}

export type ModelKind = 'chat' | 'image' | 'video'

/** Costs are in the currency of the upstream. */
export interface ModelDraft {
  id: string
  name: string
  upstream: string
  /** The model's name at the upstream, where that isn't `id`. */
  upstreamModel?: string
  /** Absent: it chats. */
  kind?: ModelKind
  image?: { price: number }
  video?: RelayVideoPrice
  context: number
  vision: boolean
  thinking: boolean
  /** What input read from the cache, and written to it, costs as a share of other input. */
  cachedRatio: number
  cacheWriteRatio?: number
  /** From the shortest input up. */
  tiers: PriceTier[]
  /** On sale. */
  enabled: boolean
}

export interface RelayModel extends ModelDraft {
  /** The upstream no longer lists the model: users don't see it meanwhile. */
  gone?: { since: number }
  /** The model's upstream has a key. */
  available: boolean
  /** What users pay, in yuan: for each tier, or for a picture or video. */
  sell?: TokenPrice[]
  media?: { price?: number; unit?: RelayVideoPrice['unit']; prices?: Record<string, number> }
}

/** The cost of a million tokens, in requests with at most `upTo` tokens of input. */
export interface PriceTier extends TokenPrice {
  upTo: number
}

/** The `upTo` of the last tier. */
export const unlimitedTierBound = 100_000_000

export interface RelayVideoPrice {
  unit: 'second' | 'video'
  /** By resolution. Users can choose no other. */
  prices: Record<string, number>
  durations: number[]
  /** Every whole second of it can be chosen. */
  durationRange?: [shortest: number, longest: number]
  ratios?: string[]
  /** How the upstream takes video jobs. */
  api?: 'auto' | 'openai' | 'relay'
}

/** How the service reaches an upstream. With only the id of a saved one, as it was saved. */
export interface UpstreamTarget {
  id?: string
  base?: string
  keyEnv?: string
  key?: string
}

/** How a request to an upstream went. */
export interface UpstreamOutcome {
  ok: boolean
  status?: number
  /** "timeout", or what went wrong. */
  message?: string
}

/** What is known of a picture or video model. */
export interface MediaFacts {
  kind?: 'image' | 'video'
  durations?: number[]
  resolutions?: string[]
  ratios?: string[]
}

export interface UpstreamModelsAnswer extends UpstreamOutcome {
  models: string[]
  /** `contexts` and `media` are by model, as far as the upstream tells. */
  contexts: Record<string, number>
  media: Record<string, MediaFacts>
}

export interface UpstreamTestAnswer extends UpstreamOutcome {
  api?: ApiFormat
  /** Until the first words, and until the last. */
  firstMs?: number
  ms?: number
  text?: string
  usage?: { input: number; output: number; cached?: number; written?: number }
}

export interface EffortRun extends UpstreamOutcome {
  effort: 'low' | 'max'
  ms: number
  /** Tokens. */
  output?: number
  /** Characters. */
  thought?: number
  /** The upstream refused `reasoning_effort`, and was asked again without it. */
  lean?: boolean
}

export interface EffortTestAnswer {
  runs: EffortRun[]
}
