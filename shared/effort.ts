/** How deep a model thinks before it answers: one scale for all services, lowest first. */
export const effortLevels = ['none', 'low', 'medium', 'high', 'xhigh', 'max'] as const

export type EffortLevel = (typeof effortLevels)[number]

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
