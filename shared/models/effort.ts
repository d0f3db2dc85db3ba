import { anyOf } from '../basics/any-of'

/** How deep a model thinks before it answers: one scale for all services, lowest first. */
export const effortLevels = ['none', 'low', 'medium', 'high', 'xhigh', 'max'] as const

export type EffortLevel = (typeof effortLevels)[number]

/** What a model takes of the scale. See `effortProfileFor`. */
export interface EffortProfile {
  /** "none": there is nothing to set. "always": nothing either, it always thinks as deep as it can. "toggle": on or off. */
  kind: 'none' | 'always' | 'toggle' | 'levels'
  /** In the order of the scale. */
  stops: readonly EffortLevel[]
  /** What the model does when it is told nothing. */
  default: EffortLevel
  /** What its service is told, for each stop. */
  fields: Partial<Record<EffortLevel, Omit<ThinkingFields, 'effort'>>>
}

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
    reasoning?: { effort: string }
    /** In Ollama's own language. */
    think?: boolean | string
  }
  /** `max_tokens` must be at least this, or the thinking leaves no room for an answer. */
  minMaxTokens?: number
  /** The service refuses a temperature beside these fields. */
  dropTemperature?: boolean
}

/** Tokens that a model may think. */
export const thinkingBudgets = { low: 2048, medium: 6144, high: 12_288, xhigh: 24_576, max: 32_000 }

/** Tokens to leave for the thinking of a model that is told to think little, or not to think at all. */
export const roomToThink = 8192

/** For what needs no thought: what to send so that the model thinks as little as it can. */
export function leastThinking({ stops, default: usual, fields }: EffortProfile): ThinkingFields | undefined {
  const effort = stops[0]
  const body = effort && fields[effort]?.body
  if (!body || usual === 'none') return undefined
  const { thinking, ...others } = body
  // These models think just as well without it, and it asks to be shown the thoughts.
  return { effort, body: thinking?.type === 'adaptive' ? others : body }
}

/** What to send for an effort. Undefined when the model doesn't know it, or can't be told anything. */
export function effortRequestFields({ fields }: EffortProfile, effort: EffortLevel): ThinkingFields | undefined {
  return fields[effort] && { effort, ...fields[effort] }
}

/** The stop for a wish, which may come from another model: the nearest one, the lower of two. */
export function pickEffort({ stops, default: standard }: EffortProfile, wanted: EffortLevel = standard): EffortLevel {
  const distance = (stop: EffortLevel) => Math.abs(effortLevels.indexOf(stop) - effortLevels.indexOf(wanted))
  return stops.reduce((best, stop) => (distance(stop) < distance(best) ? stop : best), stops[0] ?? 'none')
}

const refusals = anyOf(
  /reasoning_effort|reasoning\.effort|budget_tokens|enable_thinking|thinking_budget/,
  /output_config|between_tools|adaptive|thinking\.type|extra (inputs|fields) (are )?not permitted/,
  /(reasoning|thinking|effort)[^.\n]{0,60}(not supported|unsupported|invalid|unknown|not allowed|not permitted)/,
  /(unsupported|invalid|unknown|unrecognized)[^.\n]{0,40}(reasoning|thinking|effort)/,
  /not support[^.\n]{0,20}(reasoning|thinking)/,
  /temperature[^.\n]{0,80}thinking|thinking[^.\n]{0,80}temperature/,
  /max_tokens[^.\n]{0,80}(budget|thinking)/,
  // They name what they take: "Supported levels: high, low, max".
  /(supported|use)\b[^.\n]{0,30}\blow\b/,
)

/** The service refused a request because of its thinking fields. */
export function isEffortRejection(status: number, body: string): boolean {
  return (status === 400 || status === 422) && refusals.test(body)
}
