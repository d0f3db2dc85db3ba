import { anyOf } from '../basics/any-of'

/** How deep a model thinks before it answers: one scale for all services, lowest first. */
export const effortLevels = ['none', 'low', 'medium', 'high', 'xhigh', 'max'] as const

export type EffortLevel = (typeof effortLevels)[number]

/** What a model takes of the scale, and how its service wants to hear it. See `effortProfileFor`. */
export type EffortProfile = {
  /** In the order of the scale. */
  stops: readonly EffortLevel[]
  /** What the model does when it is told nothing. */
  default: EffortLevel
} & (
  | {
      /** "none": there is nothing to set. "always": nothing either, it always thinks as deep as it can. */
      kind: 'none' | 'always'
    }
  | {
      /** "toggle": thinking on or off. "budget": a number of tokens. "qwen": both, under names of its own. */
      kind: 'toggle' | 'budget' | 'qwen'
    }
  | {
      /** A word for each effort. */
      kind: 'levels'
      values: Partial<Record<EffortLevel, string>>
    }
  | {
      /** The model decides itself how long, guided by the effort. */
      kind: 'adaptive'
      /** How it is told not to think. */
      off?: 'disabled' | 'between_tools'
    }
)

/** An effort as one service wants it: fields for the request body, and what they demand of the rest of it. */
export interface ThinkingFields {
  effort: EffortLevel
  body: {
    reasoning_effort?: string
    thinking?: {
      type: 'enabled' | 'adaptive' | 'disabled' | 'between_tools'
      budget_tokens?: number
      display?: 'summarized'
    }
    output_config?: { effort: string }
    enable_thinking?: boolean
    thinking_budget?: number
  }
  /** `max_tokens` must be at least this, or the thinking leaves no room for an answer. */
  minMaxTokens?: number
  /** The service refuses a temperature beside these fields. */
  dropTemperature?: boolean
}

/** Tokens that a model may think. */
export const thinkingBudgets = { low: 2048, medium: 6144, high: 12_288, xhigh: 24_576, max: 32_000 }

/** What to send for an effort. Undefined when the model doesn't know it, or can't be told anything. */
export function effortRequestFields(profile: EffortProfile, effort: EffortLevel): ThinkingFields | undefined {
  if (!profile.stops.includes(effort)) return undefined
  switch (profile.kind) {
    case 'levels': {
      const value = profile.values[effort]
      return value === undefined ? undefined : { effort, body: { reasoning_effort: value } }
    }
    case 'toggle':
      return { effort, body: { reasoning_effort: effort === 'none' ? 'none' : 'high' } }
    case 'budget':
      if (effort === 'none') return { effort, body: {} }
      return {
        effort,
        body: {
          thinking: { type: 'enabled', budget_tokens: thinkingBudgets[effort] },
          reasoning_effort: simpleEffort(effort),
        },
        minMaxTokens: thinkingBudgets[effort] + 8192,
        dropTemperature: true,
      }
    case 'adaptive':
      if (effort === 'none') return { effort, body: profile.off ? { thinking: { type: profile.off } } : {} }
      return {
        effort,
        body: {
          thinking: { type: 'adaptive', display: 'summarized' },
          output_config: { effort },
          reasoning_effort: simpleEffort(effort),
        },
        minMaxTokens: effort === 'xhigh' || effort === 'max' ? 64_000 : 32_000,
        dropTemperature: true,
      }
    case 'qwen':
      if (effort === 'none') return { effort, body: { enable_thinking: false } }
      if (effort === 'max') return { effort, body: { enable_thinking: true } }
      return { effort, body: { enable_thinking: true, thinking_budget: thinkingBudgets[effort] } }
    default:
      return undefined
  }
}

/** Relays that translate requests for such models understand no more than these. */
function simpleEffort(effort: EffortLevel): string {
  return effort === 'low' || effort === 'medium' ? effort : 'high'
}

/** The stop for a wish, which may come from another model: the nearest one, the lower of two. */
export function pickEffort({ stops, default: standard }: EffortProfile, wanted: EffortLevel = standard): EffortLevel {
  const distance = (stop: EffortLevel) => Math.abs(effortLevels.indexOf(stop) - effortLevels.indexOf(wanted))
  return stops.reduce((best, stop) => (distance(stop) < distance(best) ? stop : best), stops[0] ?? 'none')
}

/** What the service is told, to be shown beside an effort. */
export function effortValue(profile: EffortProfile, effort: EffortLevel): string | undefined {
  if (profile.kind === 'levels') return profile.values[effort]
  if (profile.kind === 'adaptive') return effort === 'none' ? profile.off : effort
  if (profile.kind !== 'budget' && profile.kind !== 'qwen') return undefined
  return effort === 'none' ? undefined : String(thinkingBudgets[effort])
}

const refusals = anyOf(
  /reasoning_effort|reasoning\.effort|budget_tokens|enable_thinking|thinking_budget/,
  /output_config|between_tools|adaptive|thinking\.type|extra (inputs|fields) (are )?not permitted/,
  /(reasoning|thinking|effort)[^.\n]{0,60}(not supported|unsupported|invalid|unknown|not allowed|not permitted)/,
  /(unsupported|invalid|unknown|unrecognized)[^.\n]{0,40}(reasoning|thinking|effort)/,
  /not support[^.\n]{0,20}(reasoning|thinking)/,
  /temperature[^.\n]{0,80}thinking|thinking[^.\n]{0,80}temperature/,
  /max_tokens[^.\n]{0,80}(budget|thinking)/,
)

/** The service refused a request because of its thinking fields. */
export function isEffortRejection(status: number, body: string): boolean {
  return (status === 400 || status === 422) && refusals.test(body)
}
