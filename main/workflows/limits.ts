import { availableParallelism } from 'node:os'
import { clamp, numberBetween } from '../../shared/basics/values'
import type { AgentSettings } from '../../shared/settings/settings'

/** How many agents a run of each size should stay below. */
export const workflowSizeAgents: Partial<Record<NonNullable<AgentSettings['workflowSize']>, number>> = {
  small: 5,
  medium: 10,
  large: 50,
}

/** How many agents of one run work at once. */
export function workflowConcurrency({ workflowConcurrency: chosen }: AgentSettings = {}): number {
  const usual = clamp(availableParallelism(), 2, 16)
  return numberBetween(chosen || usual, usual, 1, 256)
}
